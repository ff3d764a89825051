import type { HyphenationSettings, ParaAttrs } from '../../../core/document/text-types';
import {
  breakAllowed,
  breaksAfter,
  FIT_TOLERANCE,
  hyphenatableWord,
  type LineBreak,
  naturalWidth,
} from './break-rules';
import { isLetter, isSpaceChar, isWordSpace, LINE_BREAK, SOFT_HYPHEN, trimEnd } from './characters';
import { isBurasagariChar } from './east-asian';
import { hyphenationPoints } from './hyphenate';
import { type CharMetrics, COVERED } from './layout-types';
import { hyphenWidth, spaceWidth } from './measure-text';
import { hyphenationSettings, justificationSettings } from './settings';

/** The line breaks of a whole paragraph, by the start of each line. */
export type BreakMap = Map<number, LineBreak>;

/**
 * The every-line composer. Optimizes all line breaks from `start` to the end of the paragraph, so that the
 * sum of the lines' demerits is minimal. The first line is `firstWidth` wide, the others `otherWidth`.
 * `hyphens` is the number of hyphenated lines directly above. Returns null if there is no solution.
 */
export function breakParagraphOptimal(
  chars: CharMetrics,
  attrs: ParaAttrs,
  start: number,
  end: number,
  firstWidth: number,
  otherWidth: number,
  hyphens = 0,
): BreakMap | null {
  if (end - start < 2) return null;
  const table = breakTable(chars, attrs, end);
  const key = `${start} ${firstWidth} ${otherWidth} ${hyphens}`;
  let map = table.composed.get(key);
  if (map === undefined) {
    if (table.composed.size >= REMEMBERED) table.composed.clear();
    map = chooseBreaks(chars, attrs, table, start, firstWidth, otherWidth, hyphens);
    table.composed.set(key, map);
  }
  return map;
}

/** Whether a line also fits an interval of another width. */
export function breakFits(
  chars: CharMetrics,
  attrs: ParaAttrs,
  start: number,
  { end, hyph }: LineBreak,
  width: number,
  shrink: number,
): boolean {
  let natural = naturalWidth(chars, start, end) + (hyph ? hyphenWidth(chars, end - 1) : 0);
  if (shrink) {
    for (let i = start; i < end; i++) if (chars.text[i] === ' ') natural -= chars.adv[i] * shrink;
  }
  if (attrs.hangingPunctuation || attrs.opticalMargin) natural -= chars.adv[start];
  return natural <= width + 0.5;
}

/** Maximum cached results per paragraph, for different widths. */
const REMEMBERED = 64;

/** All possible breaks in a paragraph, with running totals for each of its units. */
interface BreakTable {
  /** Totals before each unit: the pen position, the width of word spaces, and the width of other glyphs. */
  pen: Float64Array;
  spaces: Float64Array;
  glyphs: Float64Array;
  /** Break positions in ascending order. The last one is the end of the paragraph. */
  at: Int32Array;
  /** The same positions, moved back before white space. */
  content: Int32Array;
  /** `FORCED`, `IN_WORD`, `SOFT`, or 0. */
  kind: Uint8Array;
  /** For a break inside a word, the start of that word. */
  word: Int32Array;
  /** Width of the hyphen that the break adds. */
  hyphen: Float64Array;
  composed: Map<string, BreakMap | null>;
}

const FORCED = 1;
const IN_WORD = 2;
const SOFT = 3;

const tables = new WeakMap<CharMetrics, BreakTable>();

function breakTable(chars: CharMetrics, attrs: ParaAttrs, end: number): BreakTable {
  const known = tables.get(chars);
  if (known) return known;
  const { text, adv, gw, kern, manual } = chars;
  const pen = new Float64Array(end + 1);
  const spaces = new Float64Array(end + 1);
  const glyphs = new Float64Array(end + 1);
  for (let i = 0; i < end; i++) {
    const space = isWordSpace(text[i]);
    pen[i + 1] = pen[i] + adv[i] + (i ? kern[i] + manual[i] : 0);
    spaces[i + 1] = spaces[i] + (space ? adv[i] : 0);
    glyphs[i + 1] = glyphs[i] + (space ? 0 : gw[i]);
  }
  const candidates = findBreaks(chars, end, attrs.hyphenate ? hyphenationSettings(attrs) : null);
  const table: BreakTable = {
    pen,
    spaces,
    glyphs,
    at: Int32Array.from(candidates, c => c.at),
    content: Int32Array.from(candidates, c => trimEnd(text, 0, c.at)),
    kind: Uint8Array.from(candidates, c => c.kind),
    word: Int32Array.from(candidates, c => c.word),
    hyphen: new Float64Array(candidates.length),
    composed: new Map(),
  };
  let style = chars.sty[0];
  let size = 0;
  let width = 0;
  candidates.forEach(({ at, kind }, c) => {
    if (kind !== IN_WORD && kind !== SOFT) return;
    if (chars.sty[at - 1] !== style || chars.size[at - 1] !== size) {
      style = chars.sty[at - 1];
      size = chars.size[at - 1];
      width = hyphenWidth(chars, at - 1);
    }
    table.hyphen[c] = width;
  });
  tables.set(chars, table);
  return table;
}

function findBreaks(chars: CharMetrics, end: number, hyphenation: HyphenationSettings | null) {
  const { text } = chars;
  const found: { at: number; kind: number; word: number }[] = [];
  for (let i = 0; i < end; i++) {
    const c = text[i];
    if (hyphenation && isLetter(c) && !(i && isLetter(text[i - 1]))) {
      const word = hyphenatableWord(chars, i, end);
      const points = word ? hyphenationPoints(word, hyphenation, chars.sty[i].language) : [];
      for (const point of points) {
        if (chars.glyph?.[i + point] !== COVERED) found.push({ at: i + point, kind: IN_WORD, word: i });
      }
    }
    const at = i + 1;
    if (at === end) break;
    if (c === LINE_BREAK) found.push({ at, kind: FORCED, word: 0 });
    else if (isSpaceChar(c) ? isSpaceChar(text[at]) : !breaksAfter(text, i, end)) continue;
    else if (breakAllowed(chars, at, end)) found.push({ at, kind: c === SOFT_HYPHEN ? SOFT : 0, word: 0 });
  }
  found.sort((a, b) => a.at - b.at);
  found.push({ at: end, kind: 0, word: 0 });
  return found;
}

/** Finds the sequence of lines with the lowest total demerits, with the algorithm of Knuth and Plass. */
function chooseBreaks(
  chars: CharMetrics,
  attrs: ParaAttrs,
  table: BreakTable,
  start: number,
  firstWidth: number,
  otherWidth: number,
  hyphens: number,
): BreakMap | null {
  const { pen, spaces, glyphs, at, content, kind, word, hyphen } = table;
  const { text, kern, manual, adv } = chars;
  const justification = justificationSettings(attrs);
  const settings = hyphenationSettings(attrs);
  const justified = attrs.align.startsWith('justify');
  const desired = justification.wordDesired || 100;
  const shrinkRatio = justified ? Math.max(0, 1 - justification.wordMin / desired) : 0;
  const stretchRatio = Math.max(0, justification.wordMax / desired - 1);
  const letterUnit = chars.sty[start] ? spaceWidth(chars.sty[start], chars.size[start]) : 3;
  const letterStretch = (letterUnit * (justification.letterMax - justification.letterDesired)) / 100;
  const glyphDesired = justification.glyphDesired || 100;
  const glyphStretch = (justification.glyphMax - glyphDesired) / glyphDesired;
  const hangs = attrs.burasagari !== 'none';

  const last = at.length - 1;
  let firstCandidate = 0;
  while (at[firstCandidate] <= start) firstCandidate++;
  // If line widths vary, breaks are optimized again for every line. With a long rest, only the next lines are
  // considered.
  const far = start > 0 && at[last] - start > LONG_REST;
  const reach = far ? pen[start] + firstWidth + LINES_AHEAD * otherWidth : Number.POSITIVE_INFINITY;
  let bound = last;
  if (far) for (bound = firstCandidate; bound < last && pen[at[bound]] < reach + 2 * otherWidth; ) bound++;
  // Each position is stored separately for every number of hyphenated lines above it, since their limit
  // affects the following lines.
  const limit = settings.limit <= MOST_HYPHENS ? settings.limit : 0;
  const counts = limit > 0 ? limit + 1 : 1;
  const total = new Float64Array((bound + 1) * counts).fill(Number.POSITIVE_INFINITY);
  const from = new Int32Array(total.length).fill(-1);
  const startTotal = new Float64Array(counts).fill(Number.POSITIVE_INFINITY);
  startTotal[Math.min(hyphens, counts - 1)] = 0;

  for (let h = firstCandidate - 1; h < bound && !(pen[at[h]] > reach); h++) {
    const isFirst = h < firstCandidate;
    const reached = isFirst ? startTotal : total.subarray(h * counts, (h + 1) * counts);
    if (!reached.some(Number.isFinite)) continue;
    const lineStart = isFirst ? start : at[h];
    const afterHyphen = !isFirst && kind[h] === IN_WORD;
    const width = isFirst ? firstWidth : otherWidth;
    const room = width + FIT_TOLERANCE;
    // Kerning before the first unit of a line doesn't count.
    const origin = pen[lineStart] + (lineStart ? kern[lineStart] + manual[lineStart] : 0);

    for (let c = Math.max(h + 1, firstCandidate); c <= bound; c++) {
      if (at[c] <= lineStart) continue;
      const stop = Math.max(lineStart, content[c]);
      let natural = stop > lineStart ? pen[stop] - origin : 0;
      if (hangs && stop > lineStart && isBurasagariChar(text[stop - 1])) natural -= adv[stop - 1];
      const spaceAdvance = spaces[stop] - spaces[lineStart];
      const shrink = spaceAdvance * shrinkRatio;
      if (natural - shrink > room) break;
      const inWord = kind[c] === IN_WORD;
      const slack = width - natural - hyphen[c];
      const fits = slack + shrink >= -FIT_TOLERANCE;
      if (fits && !(inWord && !justified && settings.zone > 0 && isFullBeforeWord(c))) {
        let badness = 0;
        if (justified && (c < last || attrs.align === 'justify-all')) {
          const gaps = Math.max(0, stop - lineStart - 1);
          const glyphWidth = glyphs[stop] - glyphs[lineStart];
          const stretch = spaceAdvance * stretchRatio + gaps * letterStretch + glyphWidth * glyphStretch;
          badness = justifiedBadness(slack, stretch, shrink, letterUnit);
        } else if (c < last) badness = 100 * ((3 * slack) / Math.max(1, width)) ** 2;
        else if (slack < 0 && shrink > 0) badness = 100 * Math.min(10, -slack / shrink) ** 3;
        const demerits = (10 + badness) * (10 + badness) + (inWord ? (afterHyphen ? 13_000 : 3_000) : 0);
        for (let count = 0; count < counts; count++) {
          if (inWord && limit > 0 && count >= limit) break;
          const state = c * counts + (inWord && limit > 0 ? count + 1 : 0);
          if (reached[count] + demerits >= total[state]) continue;
          total[state] = reached[count] + demerits;
          from[state] = isFirst ? -1 : h * counts + count;
        }
      }
      if (kind[c] === FORCED) break;
    }

    /** Whether the line is full enough without a part of the word at this break. */
    function isFullBeforeWord(c: number): boolean {
      if (word[c] <= lineStart) return false;
      const stop = Math.max(lineStart, trimEnd(text, lineStart, word[c]));
      return width - (stop > lineStart ? pen[stop] - origin : 0) < settings.zone;
    }
  }

  let goal = last * counts;
  if (far) {
    goal = bound * counts;
    for (let state = goal; pen[at[Math.floor(state / counts)]] > reach; state--) {
      if (total[state] < total[goal]) goal = state;
    }
  }
  if (total[goal] === Number.POSITIVE_INFINITY) return null;
  const breaks: BreakMap = new Map();
  for (let state = goal; state >= 0; state = from[state]) {
    const c = Math.floor(state / counts);
    const lineStart = from[state] < 0 ? start : at[Math.floor(from[state] / counts)];
    breaks.set(lineStart, { end: at[c], hyph: kind[c] === IN_WORD });
  }
  return breaks;
}

/** Units after which the rest of a paragraph counts as long, and the number of lines to consider then. */
const LONG_REST = 3000;
const LINES_AHEAD = 12;

/** Higher limits on consecutive hyphens count as no limit. */
const MOST_HYPHENS = 25;

/**
 * Returns how far a justified line is from its natural spacing. 100 means that it uses all of the allowed
 * stretch or shrink. The value isn't limited, since a line with large gaps would otherwise cost no more than
 * a loose one. A line that can't stretch counts as having a single word space.
 */
function justifiedBadness(slack: number, stretch: number, shrink: number, space: number): number {
  let ratio = 0;
  if (slack < 0) ratio = shrink > 0 ? -slack / shrink : 10;
  else if (stretch > 0) ratio = slack / stretch;
  else if (slack > 1) ratio = Math.max(10, (3 * slack) / (space || 1));
  return 100 * ratio * ratio * ratio;
}
