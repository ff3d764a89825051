import { changedMembers } from '../../base/changed-members';
import { deepEqual } from '../../base/equal';
import { fnv1aHex } from '../../base/hash';
import type { TextNode } from '../../core/document/node';
import type { TextPaints } from '../../core/document/text-types';
import type { TextPatch } from '../../engines/type/layout/restyle-text';
import { DesignPattern } from '../../engines/type/rewording/design-pattern';
import { opensPhrase } from '../../engines/type/rewording/little-words';
import { isGuess, rewordText } from '../../engines/type/rewording/reword-text';
import { wholeWords } from '../../engines/type/rewording/whole-words';
import { writtenWords } from '../../engines/type/rewording/written-words';
import { exchangeOfLooks } from './exchanged-looks';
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
  const hasLooks = [design, ...corrected].some(({ runs, paras }) => runs || paras);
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
  if (own) return asCorrected(node, own);
  const form = corrected.length ? formOf(text) : '';
  const like = corrected.find(each => formOf(each.text) === form && formOf(node.text) !== form);
  return { ...node, ...rewordText(like ? asCorrected(node, like) : node, text, others) };
}

/** A text with the looks that somebody has given it. What these lack isn't taken from the design. */
export const asCorrected = (design: TextNode, { text, runs, paras }: CorrectedLooks): TextNode => ({
  ...design,
  text,
  runs,
  paras,
});

/** How the words of a text are written, one after the other: of little ones also which they are. */
export const formOf = (text: string): string =>
  JSON.stringify(
    writtenWords(text).map(cells =>
      cells.map(cell =>
        wholeWords(text, cell, NOTHING_PARTED).map(word => (opensPhrase(word.text) ? word.text : word.kind)),
      ),
    ),
  );
const NOTHING_PARTED: ReadonlySet<string> = new Set();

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

/** The text as it was designed, with what the whole of it has been given since, and what somebody has restyled. */
export function designOf(node: TextNode, others: readonly string[]): Designed {
  if (!node.design) return { design: node, corrected: [] };
  const design: TextNode = { ...node, ...looksOf(node.design) };
  const { corrected = [] } = node.design;
  const { text, runs, paras } = node;
  // What was typed where none had a look leaves all looks to the design.
  const isTyped = text !== node.design.filled && !runs && !paras;
  const isAsFilled = node.design.shown
    ? text === node.design.filled && node.design.shown === traceOf(node)
    : looksAlike(filledBefore(design, text), node);
  const filled = isTyped || isAsFilled ? node : withWords(design, text, others, corrected);
  const isRestyled = !isTyped && !isAsFilled && !looksAlike(filled, node);
  const redesigned = isRestyled && redesignedBy(node, filled, { design, corrected }, others);
  if (redesigned) return redesigned;
  // A text that is emptied takes the look of its first letter, and what is typed then has it, too.
  const empty = withWords(design, '', others);
  const char = { ...design.char, ...changedSince([design.char, empty.char], node.char) };
  const paints = changedSince([design, empty].map(paintsOf), paintsOf(node));
  return {
    design: { ...design, ...paints, char },
    corrected: isRestyled ? [correctedLooks(node), ...withoutText(corrected, text)] : corrected,
  };
}

/**
 * What the design has become where somebody who restyled a text meant all: where looks were exchanged for new ones, as when surnames
 * become blue, and where a text that is written like the design has other looks as a whole, or again. Null where words have only got
 * each other's looks, or had one that the program had guessed: that corrects this text.
 */
function redesignedBy(
  now: TextNode,
  filled: TextNode,
  { design, corrected }: Designed,
  others: readonly string[],
): Designed | null {
  const before = withoutText(corrected, now.text);
  const form = formOf(design.text);
  const isLike = formOf(now.text) === form;
  const exchange = exchangeOfLooks(filled, now);
  const isForAll = exchange.bringsNewTo(design)
    ? isLike || (exchange.isWhole && !isGuess(new DesignPattern(design), now.text, others))
    : isLike && exchange.isSwap;
  if (isForAll) {
    const restyled = before.map(each => correctedLooks(exchange.restyled(asCorrected(design, each))));
    if (isLike) return { design: now, corrected: restyled };
    return { design: exchange.restyled(design), corrected: [correctedLooks(now), ...restyled] };
  }
  const isAgain = before.some(each => {
    const isAlso = formOf(each.text) === form;
    return isAlso && looksAlike(withWords(asCorrected(design, each), now.text, others), now);
  });
  return isLike && (isAgain || now.text === design.text) ? { design: now, corrected: before } : null;
}

const looksAlike = (a: TextNode, b: TextNode): boolean => deepEqual([a.runs, a.paras], [b.runs, b.paras]);

const withoutText = (corrected: readonly CorrectedLooks[], text: string) =>
  corrected.filter(each => each.text !== text);

const correctedLooks = ({ text, runs, paras }: TextNode): CorrectedLooks => ({ text, runs, paras });

/** What `now` says otherwise than all of the others. */
function changedSince<T extends object>(before: readonly T[], now: T): Partial<T> {
  const [changed, ...others] = before.map(each => changedMembers(each, now));
  const isNew = ([name]: [string, unknown]) => others.every(each => name in each);
  return Object.fromEntries(Object.entries(changed).filter(isNew)) as Partial<T>;
}

const paintsOf = ({ fill, stroke, strokeWidth }: TextNode): TextPaints => ({ fill, stroke, strokeWidth });
