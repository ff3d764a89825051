import { listDifference } from '../../../base/list-difference';
import type { TextNode } from '../../../core/document/node';
import type { TextRun } from '../../../core/document/text-types';
import { joinedUnits } from './clusters';
import { normalizeParas, paragraphIndexAt } from './paragraphs';
import { normalizeRuns, replaceText, type TextPatch } from './restyle-text';
import { effectiveRuns } from './styled-ranges';

/** A line, a cell between tabs or a word, and where it begins. */
interface Piece {
  start: number;
  text: string;
}

/**
 * The patch that has a text say something else in its own look: a line or cell looks like the one in whose place it stands, and in
 * it a word that stays like itself, and any other like the one in whose place it stands, letter by letter.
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

const WORD_NUMBER_OR_SIGN = /[\p{L}\p{M}]+|\p{N}+|[^\p{L}\p{M}\p{N} ]/gu;

const wordsOf = (cell: string): Piece[] =>
  Array.from(cell.matchAll(WORD_NUMBER_OR_SIGN), ({ 0: text, index }) => ({ start: index, text }));

/** The places of the old letters that those of a cell look like, and of the one that its end looks like. */
function placesFor(cell: string, old: Piece): number[] {
  const places: number[] = [];
  const words = wordsOf(cell);
  for (const [i, like] of likesOf(words, wordsOf(old.text)).entries()) {
    const { start, text } = words[i];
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

/** The old words that those of a cell look like. Words that are only added go on like the one before them. */
function likesOf(words: readonly Piece[], old: readonly Piece[]): Piece[] {
  const [before, now] = [old, words].map(each => each.map(({ text }) => text));
  const edits = old.length ? listDifference(before, now) : null;
  if (!edits) return words.map((_, i) => old[placeOf(i, words.length, old.length)] ?? { start: 0, text: '' });
  const likes: Piece[] = [];
  let [from, to, count] = [0, 0, 0];
  const takePlaces = () => {
    for (let i = 0; i < count; i++)
      likes.push(old[from < to ? from + placeOf(i, count, to - from) : Math.max(0, from - 1)]);
    count = 0;
  };
  for (const [type] of edits) {
    if (type === 'del') to++;
    else if (type === 'ins') count++;
    else {
      takePlaces();
      likes.push(old[to]);
      from = ++to;
    }
  }
  takePlaces();
  return likes;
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
