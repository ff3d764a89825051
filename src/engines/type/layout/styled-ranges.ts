import { deepEqual } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { Mixed } from '../../../core/document/paint-types';
import type {
  CharAttrs,
  ParaAttrs,
  ResolvedStyle,
  RunOverrides,
  TextPaints,
  TextRun,
} from '../../../core/document/text-types';
import type { StyledRange } from './layout-types';

export const CHAR_KEYS = Object.keys(CHAR_DEFAULTS) as (keyof CharAttrs)[];
export const PARA_KEYS = Object.keys(PARA_DEFAULTS) as (keyof ParaAttrs)[];
/** Paint fields of the node that runs can override. */
export const NODE_STYLE_KEYS: (keyof TextPaints)[] = ['fill', 'stroke', 'strokeWidth'];
/** All fields of a run. */
export const RUN_KEYS: (keyof ResolvedStyle)[] = [...CHAR_KEYS, ...NODE_STYLE_KEYS];

/** Represents different values in a range. */
export const MIXED: Mixed = 'mixed';

export type MixedStyle = { [K in keyof ResolvedStyle]: ResolvedStyle[K] | Mixed };

/** Whether two attribute values are equal. Null equals undefined, and objects are compared by content. */
export const valuesEqual = (a: unknown, b: unknown): boolean => deepEqual(a ?? null, b ?? null);

/**
 * Returns the node's character style without its runs. Nodes with the same attributes share the record, so
 * that cached measurements remain valid when the text is edited.
 */
export function baseStyle(node: TextNode): ResolvedStyle {
  const known = baseStyles.get(node);
  if (known) return known;
  const char = node.char ?? NO_ATTRS;
  const fill = node.fill ?? null;
  const stroke = node.stroke ?? null;
  const strokeWidth = node.strokeWidth ?? 0;
  let shared = stylesOfAttrs.get(char);
  if (!shared || shared.length > SHARED_LIMIT) stylesOfAttrs.set(char, (shared = []));
  let style = shared.find(s => s.fill === fill && s.stroke === stroke && s.strokeWidth === strokeWidth);
  if (!style) shared.push((style = { ...CHAR_DEFAULTS, ...char, fill, stroke, strokeWidth }));
  baseStyles.set(node, style);
  return style;
}

/** Returns the ranges with one style that cover the text. An empty text has one empty range. */
export function styledRanges(node: TextNode): StyledRange[] {
  const known = rangesOfNode.get(node);
  if (known) return known;
  const base = baseStyle(node);
  const ranges: StyledRange[] = [];
  let start = 0;
  for (const run of effectiveRuns(node)) {
    ranges.push({ start, end: start + run.len, style: withOverrides(base, overridesOf(run)) });
    start += run.len;
  }
  rangesOfNode.set(node, ranges);
  return ranges;
}

/** Returns the style of a character. The offset is limited to the text. */
export function styleAt(node: TextNode, offset: number): ResolvedStyle {
  const ranges = styledRanges(node);
  const at = clampToCharacter(node, offset);
  let low = 0;
  let high = ranges.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (ranges[middle].start <= at) low = middle;
    else high = middle - 1;
  }
  return ranges[low]?.style ?? baseStyle(node);
}

/**
 * Returns the character whose style continues when text is typed over [start, end): the first one in the
 * range. If that is empty, the one before, or at the start of a paragraph the one after.
 */
export function continuedCharacter(text: string, start: number, end = start): number {
  const begins = start === 0 || text[start - 1] === '\n';
  return end > start || (begins && start < text.length) ? start : Math.max(0, start - 1);
}

/** Spacing attributes. Typed letters don't take these from a space, which may have its own to fill a line. */
const SPACING = ['tracking', 'horizontalScale'] as const;

/** Returns the last letter before an offset in its paragraph, or else the first one. */
function nearestLetter(text: string, offset: number): number {
  const isSpace = (at: number) => /[^\S\n]/.test(text[at] ?? '');
  const isLetter = (at: number) => at >= 0 && at < text.length && text[at] !== '\n';
  let at = offset;
  while (isSpace(at)) at--;
  if (isLetter(at)) return at;
  for (at = offset; isSpace(at); ) at++;
  return isLetter(at) ? at : offset;
}

/** Returns the style of text that is typed at an offset. */
export function typedStyle(node: TextNode, offset: number): ResolvedStyle {
  return withOverrides(baseStyle(node), typedOverrides(node, offset));
}

/**
 * Returns the styles in [start, end), or that of typed text if the range is empty. Ignores a final line feed
 * after other text.
 */
export function stylesInRange(node: TextNode, start: number, end: number): ResolvedStyle[] {
  const to = end > start + 1 && node.text[end - 1] === '\n' ? end - 1 : end;
  const inside = end > start ? styledRanges(node).filter(r => r.end > start && r.start < to) : [];
  return inside.length ? inside.map(({ style }) => style) : [typedStyle(node, start)];
}

/** Returns the style of [start, end), with `MIXED` where it differs. */
export function styleOverRange(node: TextNode, start: number, end: number): MixedStyle {
  const [first, ...others] = stylesInRange(node, start, end);
  const combined: MixedStyle = { ...first };
  const open = new Set(RUN_KEYS);
  for (const style of others) {
    for (const key of open) {
      if (valuesEqual(combined[key], style[key])) continue;
      (combined as Record<string, unknown>)[key] = MIXED;
      open.delete(key);
    }
  }
  return combined;
}

/** Returns the overrides of the run at an offset, without its length. */
export function runOverridesAt(node: TextNode, offset: number): RunOverrides {
  const at = clampToCharacter(node, offset);
  const runs = effectiveRuns(node);
  let end = 0;
  for (const run of runs) {
    end += run.len;
    if (at < end) return overridesOf(run);
  }
  return overridesOf(runs[runs.length - 1]);
}

/**
 * Returns the overrides for text typed over [start, end). Doesn't include an alternate glyph, which only
 * applies to one character.
 */
export function typedOverrides(node: TextNode, start: number, end = start): RunOverrides {
  const at = continuedCharacter(node.text, start, end);
  const { altGlyph: _, ...overrides } = runOverridesAt(node, at);
  const letter = runOverridesAt(node, nearestLetter(node.text, at));
  for (const key of SPACING)
    if (letter[key] === undefined) delete overrides[key];
    else overrides[key] = letter[key];
  return overrides;
}

/**
 * Returns the runs, cut or extended to the length of the text. An empty text keeps the overrides of its last
 * run.
 */
export function effectiveRuns(node: TextNode): TextRun[] {
  const length = node.text.length;
  const runs = node.runs ?? [];
  if (!runs.length) return [{ len: length }];
  const result: TextRun[] = [];
  let covered = 0;
  for (const run of runs) {
    if (!(run.len > 0) || covered >= length) continue;
    const len = Math.min(run.len, length - covered);
    result.push(len === run.len ? run : { ...run, len });
    covered += len;
  }
  if (covered < length) result.push({ len: length - covered });
  if (!result.length) result.push({ ...runs[runs.length - 1], len: 0 });
  return result;
}

function overridesOf(run: TextRun): RunOverrides {
  const { len: _, ...overrides } = run;
  return overrides;
}

const NO_ATTRS: Partial<CharAttrs> = {};
/** Maximum cached styles per attribute record. */
const SHARED_LIMIT = 500;
const baseStyles = new WeakMap<TextNode, ResolvedStyle>();
const stylesOfAttrs = new WeakMap<object, ResolvedStyle[]>();
const rangesOfNode = new WeakMap<TextNode, StyledRange[]>();
const stylesOfBase = new WeakMap<ResolvedStyle, Map<string, ResolvedStyle>>();

/** Returns a style with changes. Equal results share a record. */
function withOverrides(base: ResolvedStyle, overrides: RunOverrides): ResolvedStyle {
  const key = JSON.stringify(overrides);
  if (key === '{}') return base;
  let shared = stylesOfBase.get(base);
  if (!shared || shared.size > SHARED_LIMIT) stylesOfBase.set(base, (shared = new Map()));
  let style = shared.get(key);
  if (!style) {
    // Overrides may equal the node's own values. They don't make a new style, which would split the text in
    // exported files.
    const isSaid = Object.entries(overrides).every(([name, value]) =>
      valuesEqual(base[name as keyof CharAttrs], value),
    );
    shared.set(key, (style = isSaid ? base : { ...base, ...overrides }));
  }
  return style;
}

function clampToCharacter(node: TextNode, offset: number): number {
  return Math.max(0, Math.min(offset, node.text.length - 1));
}
