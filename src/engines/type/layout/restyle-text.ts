import { deepEqual } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import type {
  ParagraphOverrides,
  ResolvedStyle,
  RunOverrides,
  TextNodeFields,
  TextPaints,
  TextRun,
} from '../../../core/document/text-types';
import type { StyledRange } from './layout-types';
import { normalizeParas, paragraphIndexAt, paragraphRanges } from './paragraphs';
import {
  baseStyle,
  CHAR_KEYS,
  effectiveRuns,
  NODE_STYLE_KEYS,
  RUN_KEYS,
  styledRanges,
  typedOverrides,
  valuesEqual,
} from './styled-ranges';

/** New values for fields of a text node. Fields set to undefined are removed. */
export type TextPatch = Partial<
  Pick<TextNodeFields, 'text' | 'runs' | 'paras' | 'para' | 'char'> & TextPaints
>;

/**
 * Returns the runs after applying `patch` to the characters [start, end). Undefined restores the node's own
 * value.
 */
export function styleCharRange(
  node: TextNode,
  start: number,
  end: number,
  patch: RunOverrides,
): TextRun[] | undefined {
  const [from, to] = clampRange(node, start, end);
  if (from === to) return node.runs;
  let offset = 0;
  const runs = splitRuns(effectiveRuns(node), [from, to]).map(piece => {
    const at = offset;
    offset += piece.len;
    return at >= from && at < to ? { ...piece, ...patch } : piece;
  });
  return normalizeRuns(runs, node);
}

/** Whether a patch changes anything. */
export function changesText(node: TextNode, patch: TextPatch): boolean {
  return Object.entries(patch).some(([key, value]) => !deepEqual(node[key as keyof TextPatch], value));
}

/** Returns a patch that applies `patch` to the whole text and removes these overrides from its runs. */
export function applyStyleToText(node: TextNode, patch: RunOverrides): TextPatch {
  const result: Record<string, unknown> = {};
  const char: Record<string, unknown> = { ...node.char };
  for (const [key, value] of Object.entries(patch)) {
    if (CHAR_KEYS.includes(key as never)) char[key] = value;
    else if (NODE_STYLE_KEYS.includes(key as never)) result[key] = value;
  }
  result.char = char;
  const runs = node.runs
    ? dropRunKeys({ ...node, ...result } as TextNode, Object.keys(patch) as (keyof ResolvedStyle)[])
    : undefined;
  return { ...result, runs };
}

/** Returns the changes to a style. Called for every different style in a range. */
export type Restyle = (style: ResolvedStyle, offset: number) => RunOverrides;

/** Returns the runs after changing every style in [start, end) separately. */
export function restyleCharRange(node: TextNode, start: number, end: number, change: Restyle) {
  let { runs } = node;
  for (const range of styledParts(node, start, end))
    runs = styleCharRange({ ...node, runs }, range.start, range.end, change(range.style, range.start));
  return runs;
}

/** Returns a patch that changes every style of the whole text separately. */
export function restyleText(node: TextNode, change: Restyle): TextPatch {
  if (!node.text) return applyStyleToText(node, change(styledRanges(node)[0].style, 0));
  const base = applyStyleToText({ ...node, runs: undefined }, change(baseStyle(node), 0));
  const runs = styledParts(node, 0, node.text.length).map(({ start, end, style }) => ({
    ...style,
    ...change(style, start),
    len: end - start,
  }));
  return { ...base, runs: normalizeRuns(runs, { ...node, ...base } as TextNode) };
}

/** Returns ranges with one style within one paragraph. */
function styledParts(node: TextNode, start: number, end: number): StyledRange[] {
  const cuts = node.paras ? paragraphRanges(node.text).map(paragraph => paragraph.start) : [];
  return styledRanges(node).flatMap(range => {
    const from = Math.max(start, range.start);
    const to = Math.min(end, range.end);
    const edges = [from, ...cuts.filter(cut => cut > from && cut < to), to];
    return from < to ? edges.slice(1).map((edge, i) => ({ ...range, start: edges[i], end: edge })) : [];
  });
}

/** Returns the runs without certain keys. */
export function dropRunKeys(node: TextNode, keys: readonly (keyof ResolvedStyle)[]): TextRun[] | undefined {
  if (!node.runs) return undefined;
  const dropped = Object.fromEntries(keys.map(key => [key, undefined]));
  return normalizeRuns(
    node.runs.map(run => ({ ...run, ...dropped })),
    node,
  );
}

/**
 * Normalizes runs for storage: only values that differ from the node's own, no empty runs, and no equal
 * neighbors. Returns undefined if nothing differs.
 */
export function normalizeRuns(runs: readonly TextRun[], node: TextNode): TextRun[] | undefined {
  const base = baseStyle(node);
  const result: TextRun[] = [];
  for (const run of runs) {
    if (!(run.len > 0)) continue;
    const clean = withoutBaseValues(run, base);
    const last = result[result.length - 1];
    if (last && sameOverrides(last, clean))
      result[result.length - 1] = { ...last, len: last.len + clean.len };
    else result.push(clean);
  }
  return result.some(run => Object.keys(run).length > 1) ? result : undefined;
}

/**
 * Returns a patch that replaces [start, end) with `insert`. New characters get `overrides`, or else the style
 * of those that they replace or follow. New paragraphs get the attributes of the one in which they start.
 */
export function replaceText(
  node: TextNode,
  start: number,
  end: number,
  insert = '',
  overrides?: RunOverrides,
): TextPatch {
  const old = node.text;
  const [from, to] = clampRange(node, start, end);
  const text = old.slice(0, from) + insert + old.slice(to);
  const styled = node.runs !== undefined || overrides !== undefined;
  if (!text && styled) {
    const kept = overrides ?? typedOverrides(node, from, to);
    return { ...applyStyleToText({ ...node, runs: undefined }, kept), text, paras: undefined };
  }
  // A new line at the end of a paragraph continues its style, even if another paragraph follows.
  const beginsLine = insert.endsWith('\n') && old[to] === '\n' && old[from - 1] !== '\n';
  const further = beginsLine || emptiesLine(old, from, to, insert) ? 1 : 0;
  const look = overrides ?? typedOverrides(node, from, to);
  const runs = styled ? replaceRuns(node, from, to + further, insert.length + further, look) : undefined;
  return { text, runs, paras: replaceParas(node, from, to, insert, text) };
}

/** Whether a paragraph becomes empty. Its line feed then keeps the style for new text. */
function emptiesLine(old: string, from: number, to: number, insert: string): boolean {
  const isWhole = (from === 0 || old[from - 1] === '\n') && old[to] === '\n';
  return isWhole && to > from && !insert && old[to - 1] !== '\n';
}

function replaceRuns(node: TextNode, from: number, to: number, length: number, overrides: RunOverrides) {
  const pieces = splitRuns(effectiveRuns(node), [from, to]);
  const result: TextRun[] = [];
  const inserted: TextRun = { ...overrides, len: length };
  let offset = 0;
  let placed = false;
  for (const piece of pieces) {
    if (offset >= to && !placed) {
      result.push(inserted);
      placed = true;
    }
    if (offset < from || offset >= to) result.push(piece);
    offset += piece.len;
  }
  if (!placed) result.push(inserted);
  return normalizeRuns(result, node);
}

function replaceParas(
  node: TextNode,
  from: number,
  to: number,
  insert: string,
  text: string,
): ParagraphOverrides | undefined {
  const { paras } = node;
  if (!paras) return undefined;
  const old = node.text;
  // If a line feed replaces another one, the following paragraph keeps its attributes.
  const same = insert.includes('\n') && old.slice(from, to).includes('\n') ? 1 : 0;
  const first = paragraphIndexAt(old, from);
  const last = paragraphIndexAt(old, to) - same;
  // A paragraph stays unchanged if only text before it is deleted.
  const begins = from === 0 || old[from - 1] === '\n';
  const own = paras[begins && !insert ? last : first] ?? null;
  const added = new Array<typeof own>(countLineFeeds(insert) - same).fill(own);
  const list = [...paras.slice(0, first), own, ...added, ...paras.slice(last + 1)];
  return normalizeParas(list, node, countLineFeeds(text) + 1);
}

function splitRuns(runs: readonly TextRun[], cuts: readonly number[]): TextRun[] {
  const sorted = [...new Set(cuts)].sort((a, b) => a - b);
  const pieces: TextRun[] = [];
  let start = 0;
  for (const run of runs) {
    const end = start + run.len;
    const inner = sorted.filter(cut => cut > start && cut < end);
    if (!inner.length) pieces.push(run);
    else {
      const edges = [start, ...inner, end];
      for (let i = 1; i < edges.length; i++) pieces.push({ ...run, len: edges[i] - edges[i - 1] });
    }
    start = end;
  }
  return pieces;
}

function withoutBaseValues(run: TextRun, base: ResolvedStyle): TextRun {
  const clean: Record<string, unknown> = { len: run.len };
  for (const key of Object.keys(run) as (keyof TextRun)[]) {
    if (key === 'len' || !RUN_KEYS.includes(key) || run[key] === undefined) continue;
    if (!valuesEqual(run[key], base[key])) clean[key] = run[key];
  }
  return clean as unknown as TextRun;
}

function sameOverrides(a: TextRun, b: TextRun): boolean {
  const keys = Object.keys(a) as (keyof TextRun)[];
  if (keys.length !== Object.keys(b).length) return false;
  return keys.every(key => key === 'len' || (key in b && valuesEqual(a[key], b[key])));
}

function clampRange(node: TextNode, start: number, end: number): [number, number] {
  const length = node.text.length;
  const from = Math.max(0, Math.min(start, length));
  return [from, Math.max(from, Math.min(end, length))];
}

function countLineFeeds(text: string): number {
  let count = 0;
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) count++;
  return count;
}
