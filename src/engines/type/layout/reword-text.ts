import { listDifference } from '../../../base/list-difference';
import type { TextNode } from '../../../core/document/node';
import type { TextRun } from '../../../core/document/text-types';
import { joinedUnits } from './clusters';
import { normalizeParas, paragraphIndexAt } from './paragraphs';
import { normalizeRuns, replaceText, type TextPatch } from './restyle-text';
import { effectiveRuns } from './styled-ranges';

/** A part of a text with its start. */
interface Piece {
  start: number;
  text: string;
}

/**
 * Returns a patch that replaces the text, or a range of it, and keeps its formatting. Lines and cells get the
 * style of the one in the same position. Within them, words get the style of words, and numbers that of
 * numbers: unchanged ones keep their own, others get that of the one they replace.
 */
export function rewordText(
  node: TextNode,
  text: string,
  range = { start: 0, end: node.text.length },
): TextPatch {
  const { text: whole, runs, paras } = node;
  const { start, end } = range;
  const old = whole.slice(start, end);
  if (!old || !text || !(runs || paras)) return replaceText(node, start, end, text);
  const [before, now] = [old, text].map(each => partsOf(each, /[\n\u2028]/));
  const likes = now.map((_, i) => before[placeOf(i, now.length, before.length)]);
  const places = likes.flatMap((like, i) => {
    const cells = partsOf(like.text, /\t/);
    return partsOf(now[i].text, /\t/).flatMap((cell, column) =>
      placesFor(cell.text, cells[column] ?? cells.at(-1)).map(place => start + like.start + place),
    );
  });
  const paragraphs = likes.filter((_, i) => !i || text[now[i].start - 1] === '\n');
  const indexAt = (offset: number) => paragraphIndexAt(whole, offset);
  const ownParas = paras && [
    ...paras.slice(0, indexAt(start)),
    ...paragraphs.map(like => paras[indexAt(start + like.start)] ?? null),
    ...paras.slice(indexAt(end) + 1),
  ];
  return {
    text: whole.slice(0, start) + text + whole.slice(end),
    runs: runs && normalizeRuns(runsFrom(node, range, places, text), node),
    paras: ownParas && normalizeParas(ownParas, node, ownParas.length),
  };
}

/**
 * Maps an index to a list of another length: the first half to the same places from the start, the second
 * half to the same places from the end. Entries that a shorter list lacks map to its middle.
 */
function placeOf(index: number, count: number, oldCount: number): number {
  const middle = oldCount >> 1;
  const fromEnd = count - index;
  return index < fromEnd ? Math.min(index, middle) : Math.max(oldCount - fromEnd, middle);
}

function partsOf(whole: string, border: RegExp): Piece[] {
  let next = 0;
  return whole.split(border).map(text => {
    const start = next;
    next += text.length + 1;
    return { start, text };
  });
}

/** Sequences of words, numbers, and single symbols. */
const PHRASE = /\p{L}[\p{L}\p{M}'’-]*(?: +\p{L}[\p{L}\p{M}'’-]*)*|\p{N}+|[^\p{L}\p{N} ]/gu;
const WORD = /[^ ]+/g;

/**
 * Returns the kind of a phrase. Words match words, numbers match numbers, and symbols only match the same
 * symbol.
 */
const kindOf = (phrase: string): string =>
  /^\p{L}/u.test(phrase) ? 'words' : /^\p{N}/u.test(phrase) ? 'number' : phrase;

/** Returns whether a piece is a word, punctuation, or something else. Only equal classes match. */
const classOf = (piece: string): string =>
  /^\p{L}/u.test(piece) ? 'word' : /^\p{P}/u.test(piece) ? 'mark' : 'figure';

/** Returns for each character of a cell, and for its end, the old character whose style it gets. */
function placesFor(cell: string, old: Piece): number[] {
  const places: number[] = [];
  const phrases = pairsOf({ start: 0, text: cell }, { start: 0, text: old.text }, PHRASE, kindOf);
  for (const [{ start, text }, like] of phrases.flatMap(([phrase, each]) => pairsOf(phrase, each, WORD))) {
    // Spaces get the style of the one before the old word, or that of the previous character if several words
    // replace one.
    const space = Math.max(places.at(-1) ?? 0, like.start - 1);
    while (places.length < start) places.push(space);
    for (let k = 0; k < text.length; k++) places.push(like.start + letterOf(text, k, like.text.length));
  }
  while (places.length < cell.length) places.push(places.at(-1) ?? 0);
  return [...places, old.text.length].map(place => old.start + place);
}

/**
 * Maps a character in a word to one in the old word. Numbers are aligned at the end, so that cents stay
 * cents.
 */
const letterOf = (word: string, index: number, oldLength: number): number =>
  /^\p{N}/u.test(word)
    ? Math.max(0, index - word.length + oldLength)
    : placeOf(index, word.length, oldLength);

/**
 * Pairs the pieces of a text with old ones. Equal pieces belong together and divide both texts into
 * stretches, in which the others are paired by their places. A piece without a match of its class gets the
 * same one as the piece before.
 */
function pairsOf(now: Piece, old: Piece, pattern: RegExp, keyOf = (text: string) => text): [Piece, Piece][] {
  const [pieces, oldPieces] = [now, old].map(({ start, text }) =>
    Array.from(text.matchAll(pattern), (match): Piece => ({ start: start + match.index, text: match[0] })),
  );
  if (!oldPieces.length) return pieces.map(piece => [piece, { start: old.start, text: '' }]);
  const [keys, oldKeys] = [pieces, oldPieces].map(each => each.map(({ text }) => keyOf(text)));
  const likes: Piece[] = [];
  for (const { from, to, count } of stretchesBetween(oldKeys, keys)) {
    const equal = oldPieces[from - 1];
    if (equal) likes.push(equal);
    for (let i = 0; i < count; i++) {
      const like = from < to ? oldPieces[from + placeOf(i, count, to - from)] : (equal ?? oldPieces[0]);
      const isAlike = classOf(like.text) === classOf(pieces[likes.length].text);
      likes.push(isAlike ? like : (likes.at(-1) ?? like));
    }
  }
  return pieces.map((piece, i) => [piece, likes[i]]);
}

/** A stretch between two equal entries: `count` new ones replace the old ones from `from` up to `to`. */
interface Stretch {
  from: number;
  to: number;
  count: number;
}

function stretchesBetween(old: readonly string[], now: readonly string[]): Stretch[] {
  const edits = listDifference(old, now);
  if (!edits) return [{ from: 0, to: old.length, count: now.length }];
  const stretches: Stretch[] = [{ from: 0, to: 0, count: 0 }];
  for (const [type] of edits) {
    const last = stretches.at(-1)!;
    if (type === 'del') last.to++;
    else if (type === 'ins') last.count++;
    else stretches.push({ from: last.to + 1, to: last.to + 1, count: 0 });
  }
  return stretches;
}

function runsFrom(
  node: TextNode,
  { start, end }: { start: number; end: number },
  places: readonly number[],
  text: string,
): TextRun[] {
  const looks = effectiveRuns(node).flatMap(run => new Array<TextRun>(run.len).fill({ ...run, len: 1 }));
  const joined = joinedUnits(text);
  const runs: TextRun[] = [];
  for (let i = 0; i < text.length; i++) {
    const place = Math.min(places[i], looks.length - 1);
    // An alternate glyph only applies to its own letter.
    const { altGlyph: _, ...look } = looks[place];
    runs.push(joined?.[i] ? runs[i - 1] : node.text[place] === text[i] ? looks[place] : look);
  }
  return [...looks.slice(0, start), ...runs, ...looks.slice(end)];
}
