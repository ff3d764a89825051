import { changedMembers } from '../../base/changed-members';
import { deepEqual } from '../../base/equal';
import { fnv1aHex } from '../../base/hash';
import type { TextNode } from '../../core/document/node';
import type { TextPaints } from '../../core/document/text-types';
import { normalizeRuns, type TextPatch } from '../../engines/type/layout/restyle-text';
import { effectiveRuns } from '../../engines/type/layout/styled-ranges';
import { rewordText } from '../../engines/type/rewording/reword-text';
import { writtenWords } from '../../engines/type/rewording/written-words';
import { filledBefore } from './filled-before';
import { type CorrectedLooks, TEXT_LOOKS, type TextDesign } from './variable-types';

/**
 * Has a text say something else in its own look. A text with several looks remembers how it was designed, and each data set goes
 * by that: were its words styled by those before, the looks would wander off, and some be lost. `others` are texts of further data
 * sets.
 */
export function filledText(
  node: TextNode,
  text: string,
  others: readonly string[] = [],
): (TextPatch & Partial<Pick<TextNode, 'design'>>) | null {
  if (node.text === text) return null;
  const { design, corrected } = designOf(node, others);
  const hasLooks = design.runs || design.paras;
  const looks = looksOf(withWords(design, text, others, corrected));
  const filled = { ...looksOf(design), filled: text, shown: traceOf(looks) };
  return {
    ...looks,
    design: hasLooks ? { ...filled, ...(corrected.length && { corrected }) } : undefined,
  };
}

/** Where somebody has corrected the looks of a text, those that are written just like it follow. */
function withWords(
  node: TextNode,
  text: string,
  others: readonly string[],
  corrected: readonly CorrectedLooks[] = [],
): TextNode {
  if (text === node.text) return node;
  const own = corrected.find(each => each.text === text);
  if (own) return { ...node, ...own };
  const form = corrected.length ? formOf(text) : '';
  const like = corrected.find(each => formOf(each.text) === form && formOf(node.text) !== form);
  return { ...node, ...rewordText({ ...node, ...like }, text, others) };
}

/** How the words of a text are written, one after the other. */
const formOf = (text: string): string =>
  JSON.stringify(writtenWords(text).map(cells => cells.map(words => words.map(({ kind }) => kind))));

/** By this a later version, which may fill texts better, knows those that nobody has restyled since. */
const traceOf = ({ runs, paras }: Pick<TextNode, 'runs' | 'paras'>): string =>
  fnv1aHex(JSON.stringify([runs ?? null, paras ?? null]));

/** Also what is absent, so that it isn't taken from elsewhere. */
const looksOf = (design: TextDesign): TextDesign =>
  Object.fromEntries(TEXT_LOOKS.map(name => [name, design[name]])) as unknown as TextDesign;

interface Designed {
  design: TextNode;
  corrected: readonly CorrectedLooks[];
}

/**
 * The text as it was designed, with what the whole of it has been given since. Words that look otherwise than the design says were
 * restyled by hand: where the design would follow from them, they are what it means here, else a new one. Those that were typed
 * where none had a look are neither.
 */
function designOf(node: TextNode, others: readonly string[]): Designed {
  if (!node.design) return { design: node, corrected: [] };
  const design: TextNode = { ...node, ...looksOf(node.design) };
  const { corrected = [] } = node.design;
  const { text, runs, paras } = node;
  const isTyped = text !== node.design.filled && !runs && !paras;
  const isShown = (filled: TextNode) => deepEqual([filled.runs, filled.paras], [runs, paras]);
  const isAsFilled = node.design.shown
    ? text === node.design.filled && node.design.shown === traceOf(node)
    : isShown(filledBefore(design, text));
  if (!isTyped && !isAsFilled && !isShown(withWords(design, text, others, corrected))) {
    if (!isMeantBy(design, node, others)) return { design: node, corrected: [] };
    const before = corrected.filter(each => each.text !== text);
    return { design, corrected: [{ text, runs, paras }, ...before] };
  }
  // A text that is emptied takes the look of its first letter, and what is typed then has it, too.
  const before = [design, withWords(design, '', others)];
  const char = {
    ...design.char,
    ...changedSince(
      before.map(each => each.char),
      node.char,
    ),
  };
  return {
    design: { ...design, ...changedSince(before.map(paintsOf), paintsOf(node)), char },
    corrected,
  };
}

/** Whether the words of a design would look as they do if what is shown now were the design. */
function isMeantBy(design: TextNode, node: TextNode, others: readonly string[]): boolean {
  const now = withWords(node, design.text, others);
  const looks = ({ char, paras, ...each }: TextNode) => [
    ...[char, paras ?? null, paintsOf(each as TextNode)],
    normalizeRuns(effectiveRuns(each as TextNode), { ...each, char } as TextNode) ?? null,
  ];
  return node.text !== design.text && deepEqual(looks(now), looks(design));
}

/** What `now` says otherwise than all of the others. */
function changedSince<T extends object>(before: readonly T[], now: T): Partial<T> {
  const [changed, ...others] = before.map(each => changedMembers(each, now));
  const isNew = ([name]: [string, unknown]) => others.every(each => name in each);
  return Object.fromEntries(Object.entries(changed).filter(isNew)) as Partial<T>;
}

const paintsOf = ({ fill, stroke, strokeWidth }: TextNode): TextPaints => ({ fill, stroke, strokeWidth });
