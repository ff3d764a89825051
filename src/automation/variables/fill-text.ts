import { changedMembers } from '../../base/changed-members';
import { deepEqual } from '../../base/equal';
import type { TextNode } from '../../core/document/node';
import type { TextPaints, TextRun } from '../../core/document/text-types';
import { normalizeRuns, replaceText, type TextPatch } from '../../engines/type/layout/restyle-text';
import { effectiveRuns, styledRanges } from '../../engines/type/layout/styled-ranges';
import type { TextRange } from '../../type/editing/type-session';
import {
  type RangeReplacement,
  replaceLetters,
  replaceRanges,
} from '../../typography/proofing/texts/replace-ranges';
import { TEXT_LOOKS, type TextDesign } from './variable-types';

/** Words in capitals, as allergens are in every language. */
const CAPITALS = /(?<![\p{L}\p{M}\p{N}])((?:\p{Lu}\p{M}*){2,})(?![\p{L}\p{M}\p{N}])/u;
/**
 * What texts are compared by: lines, columns, what stands in brackets or behind a colon or dash, between commas, words in
 * capitals, and words.
 */
const PARTS = [/(\n)/, /(\t)/, /([()[\]:;|–—])/, /(,)/, CAPITALS, /([\p{L}\p{M}\p{N}]+)/u];

/**
 * Has a text say something else in its own look: line by line where there are as many as before, and in these by ever smaller
 * parts. Letters that stay keep theirs, as the index of a formula does, and new ones look like those whose place they take.
 * A text with several looks remembers how it was designed: were each data set's words styled by those before, the looks would
 * wander off, and some be lost.
 */
export function filledText(
  node: TextNode,
  text: string,
): (TextPatch & Partial<Pick<TextNode, 'design'>>) | null {
  if (node.text === text) return null;
  const design = designOf(node);
  const hasLooks = design.runs || design.paras;
  return {
    ...looksOf(withWords(design, text)),
    design: hasLooks ? { ...looksOf(design), filled: text } : undefined,
  };
}

function withWords(design: TextNode, text: string): TextNode {
  const node = withLinesOf(design, text);
  return {
    ...node,
    ...replaceRanges(node, changesIn(node, { start: 0, end: node.text.length }, text, PARTS)),
  };
}

/**
 * A list or table of as many lines as the text that is to fill it: its last line comes again, or the last ones go. Sentences in
 * another language may have other lines; these are told by their words in capitals.
 */
function withLinesOf(design: TextNode, text: string): TextNode {
  const { length } = design.text;
  const lines = design.text.split('\n');
  const more = text.split('\n').length - lines.length;
  const [before, now] = [design.text, text].map(each => each.split(CAPITALS).length);
  const isList = design.text.includes('\t') || (lines.length > 1 && (before === 1 || before !== now));
  if (!text || !more || !isList) return design;
  if (more < 0) return { ...design, ...replaceText(design, lines.slice(0, more).join('\n').length, length) };
  const last = lines.at(-1)!;
  const looks = styledRanges(design)
    .filter(({ end }) => end > length - last.length)
    .map(({ start, end, style }) => ({ ...style, len: end - Math.max(start, length - last.length) }));
  const line = [{ ...looks.at(-1), len: 1 }, ...looks];
  const runs = [...effectiveRuns(design), ...new Array<TextRun[]>(more).fill(line).flat()];
  const node = { ...design, ...replaceText(design, length, length, `\n${last}`.repeat(more)) };
  return { ...node, runs: normalizeRuns(runs, node) };
}

/** Also what is absent, so that it isn't taken from elsewhere. */
const looksOf = (design: TextDesign): TextDesign =>
  Object.fromEntries(TEXT_LOOKS.map(name => [name, design[name]])) as unknown as TextDesign;

/**
 * The text as it was designed, with what the whole of it has been given since. Words that were restyled by hand are a new design,
 * and those that were only typed anew are not.
 */
function designOf(node: TextNode): TextNode {
  if (!node.design) return node;
  const design: TextNode = { ...node, ...looksOf(node.design) };
  const filled = withWords(design, node.design.filled);
  const { runs, paras } = node;
  const isTyped = node.text !== node.design.filled && !runs && !paras;
  if (!isTyped && !deepEqual([filled.runs, filled.paras], [runs, paras])) return node;
  // A text that is emptied takes the look of its first letter, and what is typed then has it, too.
  const before = [filled, withWords(design, '')];
  const char = {
    ...design.char,
    ...changedSince(
      before.map(each => each.char),
      node.char,
    ),
  };
  return { ...design, ...changedSince(before.map(paintsOf), paintsOf(node)), char };
}

/** What `now` says otherwise than all of the others. */
function changedSince<T extends object>(before: readonly T[], now: T): Partial<T> {
  const [changed, ...others] = before.map(each => changedMembers(each, now));
  const isNew = ([name]: [string, unknown]) => others.every(each => name in each);
  return Object.fromEntries(Object.entries(changed).filter(isNew)) as Partial<T>;
}

const paintsOf = ({ fill, stroke, strokeWidth }: TextNode): TextPaints => ({ fill, stroke, strokeWidth });

function changesIn(
  node: TextNode,
  range: TextRange,
  text: string,
  [part, ...smaller]: readonly RegExp[],
): RangeReplacement[] {
  const old = node.text.slice(range.start, range.end);
  if (old === text) return [];
  if (!part) return aroundKept(node, range, text);
  const [before, now] = [old, text].map(each => each.split(part));
  if (before.length !== now.length) return changesIn(node, range, text, smaller);
  let end = range.start;
  return before.flatMap((each, i) => {
    const start = end;
    end += each.length;
    return changesIn(node, { start, end }, now[i], smaller);
  });
}

/**
 * Replaces what stands around stretches with a look of their own that come once before and now: the charge of an ion stays
 * raised in a sentence with more words.
 */
function aroundKept(node: TextNode, { start, end }: TextRange, text: string): RangeReplacement[] {
  const changes: RangeReplacement[] = [];
  let [from, at, runStart] = [start, 0, 0];
  const replaceUntil = (to: number, until: number): void => {
    if (node.text.slice(from, to) !== text.slice(at, until))
      changes.push(replaceLetters(node, { start: from, end: to }, text.slice(at, until)));
  };
  for (const { len, ...look } of node.runs ?? []) {
    const [first, last] = [runStart, (runStart += len)];
    if (first < from || last > end || !Object.keys(look).length) continue;
    const kept = node.text.slice(first, last);
    const place = onlyPlace(text, kept);
    if (place < at || onlyPlace(node.text.slice(start, end), kept) < 0) continue;
    replaceUntil(first, place);
    [from, at] = [last, place + len];
  }
  replaceUntil(end, text.length);
  return changes;
}

/** Where a text has a word or number that comes once in it, else -1. */
function onlyPlace(text: string, part: string): number {
  if (!/[\p{L}\p{N}]/u.test(part)) return -1;
  const isWithin = (a = '', b = '') => [/\p{L}/u, /\p{N}/u].some(kind => kind.test(a) && kind.test(b));
  const places: number[] = [];
  for (let i = text.indexOf(part); i >= 0; i = text.indexOf(part, i + 1))
    if (!isWithin(text[i - 1], part[0]) && !isWithin(part.at(-1), text[i + part.length])) places.push(i);
  return places.length === 1 ? places[0] : -1;
}
