import { changedMembers } from '../../base/changed-members';
import { commonEnds } from '../../base/common-ends';
import { deepEqual } from '../../base/equal';
import { inCapitals } from '../../base/in-capitals';
import { listDifference } from '../../base/list-difference';
import type { NodePatch } from './node';
import type { ParaAttrs, RunOverrides, TextRun } from './text-types';

/** What is written in a text, with the formats that lie on its letters: neither fits without the others. */
export interface TextContent {
  text: string;
  runs?: TextRun[];
  paras?: (Partial<ParaAttrs> | null)[];
}

export const TEXT_CONTENT = ['text', 'runs', 'paras'] as const;

export function contentOf(node: NodePatch): TextContent {
  const { text = '', runs, paras } = node;
  return { text, ...(runs && { runs }), ...(paras && { paras }) };
}

/**
 * Does to the present text what led from `was` to `now`. Where two people have typed in one text, both find all their
 * words; each letter has what both gave it, of one attribute the last. Where it isn't to take long, all between the first and the
 * last difference counts as written anew. With `keepsBoth: false`, whatever both have replaced leaves the text as it is now.
 */
export function mergeText(
  was: TextContent,
  now: TextContent,
  present: TextContent,
  { byWords = true, keepsBoth = true } = {},
): TextContent {
  if (deepEqual(was, present)) return now;
  if (deepEqual(was, now)) return present;
  const [old, mine, theirs] = [lettersOf(was), lettersOf(now), lettersOf(present)];
  const [myPlaces, theirPlaces] = [now, present].map(({ text }) => placesOf(was.text, text, byWords));
  const merged: Letter[] = [];
  let [mineNext, theirsNext] = [0, 0];
  for (const [index, letter] of old.entries()) {
    const [here, there] = [myPlaces[index], theirPlaces[index]];
    const [typed, typedByOthers] = [typedUntil(mine, mineNext, here), typedUntil(theirs, theirsNext, there)];
    // Two who replace a word by the same one mean one word.
    const isReplaced = index > 0 && myPlaces[index - 1] < 0 && theirPlaces[index - 1] < 0;
    const isSame = isReplaced && isSameText(typed, typedByOthers);
    if (!keepsBoth && isReplaced && typed.length && typedByOthers.length && !isSame) return now;
    const isAhead = comesFirst(typed, typedByOthers, merged.at(-1));
    const parts = isSame ? [typedByOthers] : isAhead ? [typed, typedByOthers] : [typedByOthers, typed];
    // One by one: a pasted story has more letters than a call may have arguments.
    for (const part of parts) for (const each of part) merged.push(each);
    if (here >= 0) mineNext = here + 1;
    if (there >= 0) theirsNext = there + 1;
    if (here >= 0 && there >= 0) merged.push(bothFormats(letter, mine[here], theirs[there]));
  }
  return contentOfLetters(merged);
}

/** A unit of a text with its look; one that ends a paragraph has the paragraph's. The last one ends the text. */
interface Letter {
  char: string;
  look: RunOverrides;
  para: Partial<ParaAttrs>;
}

function lettersOf({ text, runs = [], paras = [] }: TextContent): Letter[] {
  const looks: RunOverrides[] = [];
  for (const { len, ...look } of runs)
    for (let i = 0; i < len && looks.length < text.length; i++) looks.push(look);
  let paragraph = 0;
  return [...text.split(''), ''].map((char, index) => {
    const ends = !char || char === '\n';
    return { char, look: looks[index] ?? PLAIN, para: (ends && paras[paragraph++]) || PLAIN };
  });
}

const PLAIN = {};

/** The letters that stand before the place of one that was there before; nothing while that is gone itself. */
const typedUntil = (letters: readonly Letter[], from: number, place: number): readonly Letter[] =>
  place <= from ? NOTHING : letters.slice(from, place);

const NOTHING: readonly Letter[] = [];

/**
 * Whether what somebody types stands before what others have typed at the same place. Whoever goes on with a word or a line ends it
 * before others begin the next one; else each stays right behind the letter that he has typed last, so that nobody's are mixed.
 */
function comesFirst(
  typed: readonly Letter[],
  byOthers: readonly Letter[],
  last: Letter | undefined,
): boolean {
  if (!typed.length || !byOthers.length) return true;
  const [mine, theirs] = [typed, byOthers].map(letters => breakBetween(last, letters[0]));
  if (mine !== theirs) return mine < theirs;
  const written = byOthers.map(({ char }) => char).join('');
  return !(isWrittenBefore(last?.char, written) && LETTER.test(typed.at(-1)!.char));
}

/**
 * Whether words that others have written behind a space or a line feed may as well stand before it: they end with one, too. Who goes
 * on behind it does so behind them, so that his words and theirs stay apart.
 */
const isWrittenBefore = (space: string | undefined, written: string): boolean =>
  !!space && !LETTER.test(space) && written.endsWith(space) && LETTER.test(written[0]);

/** 0 within a word, 1 within a line, 2 where a new one begins. */
const breakBetween = (left: Letter | undefined, right: Letter): number =>
  right.char === '\n' ? 2 : left && LETTER.test(left.char) && LETTER.test(right.char) ? 0 : 1;

const isSameText = (a: readonly Letter[], b: readonly Letter[]): boolean =>
  a.length > 0 && a.length === b.length && a.every(({ char }, index) => char === b[index].char);

/** Whoever makes a word bold while another one makes it red gets one that is both. */
function bothFormats(old: Letter, mine: Letter, theirs: Letter): Letter {
  // As nearly all are in a long story.
  if (old.look === mine.look && old.para === mine.para && old.char === mine.char) return theirs;
  return {
    char: mine.char === old.char ? theirs.char : mine.char,
    look: withChanges(old.look, mine.look, theirs.look),
    para: withChanges(old.para, mine.para, theirs.para),
  };
}

function withChanges<T extends object>(old: T, now: T, present: T): T {
  if (old === now || deepEqual(old, now)) return present;
  if (deepEqual(old, present)) return now;
  const both = Object.entries({ ...present, ...changedMembers(old, now) });
  return Object.fromEntries(both.filter(([, value]) => value !== undefined)) as T;
}

function contentOfLetters(letters: readonly Letter[]): TextContent {
  const runs: TextRun[] = [];
  let last: RunOverrides | null = null;
  for (const { char, look } of letters) {
    if (!char) continue;
    if (last && (last === look || deepEqual(last, look))) runs[runs.length - 1].len++;
    else runs.push({ ...look, len: 1 });
    last = look;
  }
  const paras = letters
    .filter(({ char }) => !char || char === '\n')
    .map(({ para }) => (Object.keys(para).length ? para : null));
  return {
    text: letters.map(({ char }) => char).join(''),
    ...(runs.some(run => Object.keys(run).length > 1) && { runs }),
    ...(paras.some(para => para) && { paras }),
  };
}

/**
 * Where a caret of a text belongs in another version of it: behind the letter that it has followed, or, as the start of a range,
 * before the one that it precedes; where these are gone, at the nearest that are left.
 */
export function followCaret(was: string, is: string, caret: number, startsRange = false): number {
  const places = placesOf(was, is, true);
  const behind = (index: number) => (index < 0 ? 0 : places[index] + 1 || null);
  const before = (index: number) => (places[index] >= 0 ? places[index] : null);
  for (let far = 0; ; far++) {
    const [left, right] = [behind(caret - 1 - far), before(caret + far)];
    const place = startsRange ? (right ?? left) : (left ?? right);
    if (place === null) continue;
    const isAhead = right !== null && right > place && isWrittenBefore(is[place - 1], is.slice(place, right));
    return isAhead ? right : place;
  }
}

/** Where each letter of a text, and its end, stand in another version of it, be it as a capital; -1 for what is gone. */
function placesOf(was: string, is: string, byWords: boolean): Int32Array {
  const [old, now] = [was, is].map(inCapitals);
  const places = new Int32Array(old.length + 1).fill(-1);
  const keep = (from: number, to: number, count: number) => {
    for (let i = 0; i < count; i++) places[from + i] = to + i;
  };
  const [start, end] = byWords ? commonWords(old, now) : commonEnds(old, now);
  keep(0, 0, start);
  keep(old.length - end, now.length - end, end + 1);
  const [before, after] = [old.slice(start, old.length - end), now.slice(start, now.length - end)];
  let [from, to] = [start, start];
  for (const [left, right] of byWords ? changedWords(before, after) : [[before, after]]) {
    const [first, last] = left === right ? [left.length, 0] : commonEnds(left, right);
    keep(from, to, first);
    keep(from + left.length - last, to + right.length - last, last);
    from += left.length;
    to += right.length;
  }
  return places;
}

/** The same in whole words: who writes "two" before "three" doesn't write "wo t" behind its first letter. */
function commonWords(old: string, now: string): [start: number, end: number] {
  let [start, end] = commonEnds(old, now);
  while (start && LETTER.test(old[start - 1])) start--;
  while (end && LETTER.test(old[old.length - end])) end--;
  // A space at the end may be another one: somebody has gone on behind it.
  return [start, LETTER.test(old.slice(old.length - end)) ? end : 0];
}

/** Whether a text says something else now, as that of the next data set does: it has few of the words left. */
export function isAnotherText(was: string, is: string): boolean {
  const [old, now] = [was, is].map(inCapitals);
  const [start, end] = commonEnds(old, now);
  // A letter more makes another word, but no other text.
  if (2 * (start + end) >= Math.min(old.length, now.length)) return false;
  const [before, after] = [old, now].map(text => text.match(WORD) ?? []);
  const words = new Set(before);
  const kept = after.filter(word => words.has(word)).length;
  return 2 * kept < Math.min(before.length, after.length);
}

const LETTER = /[\p{L}\p{N}\p{M}]/u;
const WORD = /[\p{L}\p{N}\p{M}]+/gu;

/** Two texts in pieces that stand for each other: words that both have, and what stands between these. */
function changedWords(before: string, after: string): [string, string][] {
  const [a, b] = [before, after].map(text => text.match(/[\p{L}\p{N}\p{M}]+|./gsu) ?? []);
  const edits = a.length && b.length ? listDifference(a, b) : null;
  if (!edits) return [[before, after]];
  const pieces: [string, string][] = [];
  let [left, right] = ['', ''];
  for (const [type, word] of edits)
    if (type === 'del') left += word;
    else if (type === 'ins') right += word;
    else {
      pieces.push([left, right], [word, word]);
      [left, right] = ['', ''];
    }
  return [...pieces, [left, right]];
}
