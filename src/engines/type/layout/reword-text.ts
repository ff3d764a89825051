import { listDifference } from '../../../base/list-difference';
import type { TextNode } from '../../../core/document/node';
import type { TextRun } from '../../../core/document/text-types';
import { joinedUnits } from './clusters';
import { normalizeParas, paragraphIndexAt } from './paragraphs';
import { normalizeRuns, replaceText, type TextPatch } from './restyle-text';
import { effectiveRuns } from './styled-ranges';

/** A part of a text, and where it begins. */
interface Piece {
  start: number;
  text: string;
}

/**
 * The patch that has a text say something else in its own look. Each line and cell looks like the one in whose place it stands, and
 * in it words like words, and numbers like numbers: those that stay like themselves, others like those in whose place they stand.
 */
export function rewordText(node: TextNode, text: string): TextPatch {
  const { text: old, runs, paras } = node;
  if (!old || !text || !(runs || paras)) return replaceText(node, 0, old.length, text);
  const [before, now] = [old, text].map(each => partsOf(each, /[\n\u2028]/));
  const likes = now.map((_, i) => before[placeOf(i, now.length, before.length)]);
  const places = likes.flatMap((like, i) => {
    const cells = partsOf(like.text, /\t/);
    return partsOf(now[i].text, /\t/).flatMap((cell, column) =>
      placesFor(cell.text, cells[column] ?? cells.at(-1)).map(place => like.start + place),
    );
  });
  const paragraphs = likes.filter((_, i) => !i || text[now[i].start - 1] === '\n');
  const ownParas = paras && paragraphs.map(({ start }) => paras[paragraphIndexAt(old, start)] ?? null);
  return {
    text,
    runs: runs && normalizeRuns(runsFrom(node, places, text), node),
    paras: normalizeParas(ownParas, node, paragraphs.length),
  };
}

/** Which of some things another one stands for: the one in its place from the nearer end, or else the middle one. */
function placeOf(index: number, count: number, oldCount: number): number {
  const middle = oldCount >> 1;
  return index < count / 2 ? Math.min(index, middle) : Math.max(index - count + oldCount, middle);
}

function partsOf(whole: string, border: RegExp): Piece[] {
  let next = 0;
  return whole.split(border).map(text => {
    const start = next;
    next += text.length + 1;
    return { start, text };
  });
}

/** Words in a row, numbers and signs. */
const PHRASE = /\p{L}[\p{L}\p{M}'’-]*(?: +\p{L}[\p{L}\p{M}'’-]*)*|\p{N}+|[^\p{L}\p{N} ]/gu;
const WORD = /[^ ]+/g;

/** Words stand for words, numbers for numbers, and signs for the same ones. */
const kindOf = (phrase: string): string =>
  /^\p{L}/u.test(phrase) ? 'words' : /^\p{N}/u.test(phrase) ? 'number' : phrase;

/** Words, punctuation, and all else: only what is alike takes the place of each other. */
const classOf = (piece: string): string =>
  /^\p{L}/u.test(piece) ? 'word' : /^\p{P}/u.test(piece) ? 'mark' : 'figure';

/** The places of the old letters that those of a cell look like, and of the one that its end looks like. */
function placesFor(cell: string, old: Piece): number[] {
  const places: number[] = [];
  const phrases = pairsOf({ start: 0, text: cell }, { start: 0, text: old.text }, PHRASE, kindOf);
  for (const [{ start, text }, like] of phrases.flatMap(([phrase, each]) => pairsOf(phrase, each, WORD))) {
    // Spaces look like those before the old word, or go on between words that stand for a single one.
    const space = Math.max(places.at(-1) ?? 0, like.start - 1);
    while (places.length < start) places.push(space);
    for (let k = 0; k < text.length; k++) places.push(like.start + letterOf(text, k, like.text.length));
  }
  while (places.length < cell.length) places.push(places.at(-1) ?? 0);
  return [...places, old.text.length].map(place => old.start + place);
}

/** The last digits of a number stay the last, as cents do. */
const letterOf = (word: string, index: number, oldLength: number): number =>
  /^\p{N}/u.test(word)
    ? Math.max(0, index - word.length + oldLength)
    : placeOf(index, word.length, oldLength);

/**
 * The pieces of a text with the old ones that they look like: those that are the same, else those in whose place they stand. What
 * is only added goes on like the one before it.
 */
function pairsOf(now: Piece, old: Piece, pattern: RegExp, keyOf = (text: string) => text): [Piece, Piece][] {
  const [pieces, oldPieces] = [now, old].map(({ start, text }) =>
    Array.from(text.matchAll(pattern), (match): Piece => ({ start: start + match.index, text: match[0] })),
  );
  const [keys, oldKeys] = [pieces, oldPieces].map(each => each.map(({ text }) => keyOf(text)));
  const likes: Piece[] = [];
  let [from, to, count] = [0, 0, 0];
  const takePlaces = () => {
    for (let i = 0; i < count; i++) {
      const like = oldPieces[from < to ? from + placeOf(i, count, to - from) : Math.max(0, from - 1)];
      const isAlike = like && classOf(like.text) === classOf(pieces[likes.length].text);
      likes.push((!isAlike && likes.at(-1)) || like);
    }
    count = 0;
  };
  for (const [type] of listDifference(oldKeys, keys) ?? []) {
    if (type === 'del') to++;
    else if (type === 'ins') count++;
    else {
      takePlaces();
      likes.push(oldPieces[to]);
      from = ++to;
    }
  }
  takePlaces();
  const likeOf = (i: number) => likes[i] ?? oldPieces[placeOf(i, pieces.length, oldPieces.length)];
  return pieces.map((piece, i) => [piece, likeOf(i) ?? { start: old.start, text: '' }]);
}

function runsFrom(node: TextNode, places: readonly number[], text: string): TextRun[] {
  const looks = effectiveRuns(node).flatMap(run => new Array<TextRun>(run.len).fill({ ...run, len: 1 }));
  const joined = joinedUnits(text);
  const runs: TextRun[] = [];
  for (let i = 0; i < text.length; i++) {
    const place = Math.min(places[i], looks.length - 1);
    // A glyph was chosen for one letter only.
    const { altGlyph: _, ...look } = looks[place];
    runs.push(joined?.[i] ? runs[i - 1] : node.text[place] === text[i] ? looks[place] : look);
  }
  return runs;
}
