import { isEqual } from '../../../base/equal';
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

/** New values for some fields of a text node; a field that is there but undefined is to be removed. */
export type TextPatch = Partial<
  Pick<TextNodeFields, 'text' | 'runs' | 'paras' | 'para' | 'char'> & TextPaints
>;

/**
 * The new `runs` after the characters [start, end) took the values of `patch`; an undefined value gives
 * them the node's own value back.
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

/** Whether a patch says anything that the text doesn't say already. */
export function changesText(node: TextNode, patch: TextPatch): boolean {
  return Object.entries(patch).some(([key, value]) => !isEqual(node[key as keyof TextPatch], value));
}

/** The patch that gives the whole object the values of `patch`, whatever its runs said. */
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

/** What a character style becomes; several styles each get their own answer. */
export type Restyle = (style: ResolvedStyle, offset: number) => RunOverrides;

/** The new `runs` after every style within [start, end) has changed by itself. */
export function restyleCharRange(node: TextNode, start: number, end: number, change: Restyle) {
  let { runs } = node;
  for (const range of styledParts(node, start, end))
    runs = styleCharRange({ ...node, runs }, range.start, range.end, change(range.style, range.start));
  return runs;
}

/** The patch after every style of the whole object has changed by itself. */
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

/** The stretches of one style in one paragraph. */
function styledParts(node: TextNode, start: number, end: number): StyledRange[] {
  const cuts = node.paras ? paragraphRanges(node.text).map(paragraph => paragraph.start) : [];
  return styledRanges(node).flatMap(range => {
    const from = Math.max(start, range.start);
    const to = Math.min(end, range.end);
    const edges = [from, ...cuts.filter(cut => cut > from && cut < to), to];
    return from < to ? edges.slice(1).map((edge, i) => ({ ...range, start: edges[i], end: edge })) : [];
  });
}

/** The new `runs` without some keys. */
export function dropRunKeys(node: TextNode, keys: readonly (keyof ResolvedStyle)[]): TextRun[] | undefined {
  if (!node.runs) return undefined;
  const dropped = Object.fromEntries(keys.map(key => [key, undefined]));
  return normalizeRuns(
    node.runs.map(run => ({ ...run, ...dropped })),
    node,
  );
}

/**
 * Runs as they are stored: only values that differ from the node's own, no empty run, no equal
 * neighbours; undefined when nothing differs at all.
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
 * The patch that puts `insert` in the place of [start, end). New characters look like `overrides`, else like those that
 * they replace or continue; new paragraphs like the one in which they began.
 */
export function replaceText(
  node: TextNode,
  start: number,
  end: number,
  insert = '',
  overrides?: RunOverrides,
): TextPatch {
  const old = node.text ?? '';
  const [from, to] = clampRange(node, start, end);
  const text = old.slice(0, from) + insert + old.slice(to);
  const styled = node.runs !== undefined || overrides !== undefined;
  if (!text && styled) {
    const kept = overrides ?? typedOverrides(node, from, to);
    return { ...applyStyleToText({ ...node, runs: undefined }, kept), text, paras: undefined };
  }
  // The line that is begun at the end of a paragraph goes on in its look, also where another paragraph follows.
  const beginsLine = insert.endsWith('\n') && old[to] === '\n' && old[from - 1] !== '\n';
  const further = beginsLine || emptiesLine(old, from, to, insert) ? 1 : 0;
  const look = overrides ?? typedOverrides(node, from, to);
  const runs = styled ? replaceRuns(node, from, to + further, insert.length + further, look) : undefined;
  return { text, runs, paras: replaceParas(node, from, to, insert, text) };
}

/** Whether a paragraph loses all its characters. The line feed at its end then keeps their look for what is typed next. */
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
  const old = node.text ?? '';
  // A line feed in the place of one goes on to end its paragraph, and what follows stays what it was.
  const same = insert.includes('\n') && old.slice(from, to).includes('\n') ? 1 : 0;
  const first = paragraphIndexAt(old, from);
  const last = paragraphIndexAt(old, to) - same;
  // A paragraph that loses nothing but those before it stays as it is.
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
  const length = (node.text ?? '').length;
  const from = Math.max(0, Math.min(start, length));
  return [from, Math.max(from, Math.min(end, length))];
}

function countLineFeeds(text: string): number {
  let count = 0;
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) count++;
  return count;
}
