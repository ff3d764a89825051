import bidiFactory, { type Bidi } from 'bidi-js';
import { SOFT_HYPHEN } from './characters';
import type { CharMetrics, TextLine } from './layout-types';

/** Bidirectional text. Odd levels run from right to left, and higher levels are nested more deeply. */

/** Right-to-left letters, and marks that request this direction. */
const FROM_RIGHT =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;

let bidi: Bidi | undefined;

/** Returns the level of each UTF-16 unit in a paragraph, or null if all text runs from left to right. */
export function bidiLevels(text: string, joined: Uint8Array | null): Uint8Array | null {
  if (!FROM_RIGHT.test(text)) return null;
  bidi ??= bidiFactory();
  const direction = runsFromRight(text) ? 'rtl' : 'ltr';
  const { levels } = bidi.getEmbeddingLevels(text.replace(OF_TWO_UNITS, inOneUnit), direction);
  for (let i = 1; i < text.length; i++) if (joined?.[i] || text[i] === SOFT_HYPHEN) levels[i] = levels[i - 1];
  return levels;
}

/** Whether a paragraph runs from right to left. Its first letter decides. */
export function runsFromRight(text: string): boolean {
  const first = FIRST_LETTER.exec(text)?.[0];
  return first !== undefined && FROM_RIGHT.test(first);
}

const FIRST_LETTER = /[\p{L}\u200e\u200f]/u;

const OF_TWO_UNITS = /[\u{10000}-\u{10ffff}]/gu;

/**
 * Replaces a surrogate pair with two characters of the same direction, since the algorithm looks at single
 * units.
 */
function inOneUnit(c: string): string {
  if (FROM_RIGHT.test(c)) return '\u05d0\u05d0';
  return /\p{L}/u.test(c) ? 'aa' : '**';
}

/**
 * Returns the visual order of a line whose `xs` are in text order. The content has the same width in both.
 * White space at its end follows the paragraph's direction, and a hyphen that of the last letter.
 */
export function lineOrder(
  { levels, text }: CharMetrics,
  { start, contentEnd, end, xs }: Pick<TextLine, 'start' | 'contentEnd' | 'end' | 'xs'>,
  hyphenWide = 0,
): Pick<TextLine, 'lefts' | 'rtl'> | null {
  if (!levels) return null;
  const rtl = runsFromRight(text);
  const content = [...levels.subarray(start, contentEnd)];
  if (!rtl && !content.some(Boolean)) return null;
  const width = (i: number) => xs[i + 1] - xs[i];
  const lefts = xs.slice(0, end - start);
  const hyphen = hyphenWide ? content.push(content.at(-1)!) - 1 : -1;
  let pen = rtl ? xs[0] - hyphenWide : xs[0];
  for (const i of seenOrder(content)) {
    if (i !== hyphen) lefts[i] = pen;
    pen += i === hyphen ? hyphenWide : width(i);
  }
  if (rtl) {
    pen = xs[0];
    for (let i = contentEnd - start; i < end - start; i++) lefts[i] = pen -= width(i);
  }
  return { lefts, rtl };
}

/**
 * Returns the left edge of a unit's glyph. In right-to-left text, the space before the next unit is on its
 * left.
 */
export function glyphStart({ levels, adv, gw }: CharMetrics, line: TextLine, i: number): number {
  const { start, xs, lefts, gscale, stretched } = line;
  const k = i - start;
  if (!lefts) return xs[k];
  const width = adv[i] + (i < stretched ? 0 : gw[i] * (gscale - 1));
  return lefts[k] + (levels![i] % 2 ? xs[k + 1] - xs[k] - width : 0);
}

/** Returns the intervals of a line that the units [start, end) cover, from left to right. */
export function coveredStretches(
  { start: first, xs, lefts }: Pick<TextLine, 'start' | 'xs' | 'lefts'>,
  start: number,
  end: number,
): [from: number, to: number][] {
  if (!lefts) return [[xs[start - first], xs[end - first]]];
  const units = Array.from({ length: end - start }, (_, k): [number, number] => {
    const i = start + k - first;
    return [lefts[i], lefts[i] + xs[i + 1] - xs[i]];
  });
  const stretches: [number, number][] = [];
  for (const [from, to] of units.sort(([a], [b]) => a - b)) {
    const last = stretches.at(-1);
    if (last && from <= last[1] + 1e-6) last[1] = Math.max(last[1], to);
    else stretches.push([from, to]);
  }
  return stretches;
}

/** Splits a separate text in a right-to-left paragraph into parts of one direction, in visual order. */
export function partsFromRight(text: string): { text: string; rtl: boolean }[] {
  bidi ??= bidiFactory();
  const { levels } = bidi.getEmbeddingLevels(text, 'rtl');
  const parts: { text: string; rtl: boolean }[] = [];
  for (const i of seenOrder(levels)) {
    const rtl = levels[i] % 2 === 1;
    const last = parts.at(-1);
    if (last?.rtl === rtl) last.text = rtl ? text[i] + last.text : last.text + text[i];
    else parts.push({ text: text[i], rtl });
  }
  return parts;
}

/** Returns the visual order of levels. Reverses each run, from the highest level down. */
function seenOrder(levels: readonly number[] | Uint8Array): number[] {
  const order = Array.from(levels, (_, i) => i);
  for (let level = Math.max(0, ...levels); level > 0; level--) {
    for (let i = 0, from = 0; i < levels.length; from = ++i) {
      while (levels[i] >= level) i++;
      for (let k = i - 1; from < k; from++, k--) [order[from], order[k]] = [order[k], order[from]];
    }
  }
  return order;
}
