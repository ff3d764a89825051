import { changedMembers } from '../../base/changed-members';
import { deepEqual } from '../../base/equal';
import { areOfOneText, type NamedContent, NameList, placesByName } from './letter-names';
import { placesByWords } from './letter-places';
import type { TextContent } from './text-content';
import type { ParaAttrs, RunOverrides, TextRun } from './text-types';

/**
 * Does to the present text what led from `was` to `now`. Where two people have typed in one text, both find all their
 * words; each letter has what both gave it, of one attribute the last. Letters are known by their names, where these are
 * of one origin, else by the words in which they stand, and the outcome has no names. Where it isn't to take long, all
 * between the first and the last difference then counts as written anew. With `keepsBoth: false`, whatever both have replaced
 * leaves the text as it is now.
 */
export function mergeText(
  was: NamedContent,
  now: NamedContent,
  present: NamedContent,
  { byWords = true, keepsBoth = true } = {},
): NamedContent {
  if (deepEqual(was, present)) return now;
  if (deepEqual(was, now)) return present;
  const isNamed = !!now.names && areOfOneText(was.names, present.names);
  const [myPlaces, theirPlaces] = [now, present].map(({ text, names }) =>
    isNamed ? placesByName(was.names!, names!) : placesByWords(was.text, text, byWords),
  );
  const [old, mine, theirs] = [was, now, present].map(content => lettersOf(content, isNamed));
  // Two may bring back the same words.
  const isThere = isNamed && placesByName(now.names!, present.names!);
  const typed = writtenBy(old, mine, myPlaces, index => isThere && isThere[index] >= 0);
  const typedByOthers = writtenBy(old, theirs, theirPlaces);
  const merged: Letter[] = [];
  for (const [index, letter] of old.entries()) {
    const [here, there] = [myPlaces[index], theirPlaces[index]];
    const [own = NOTHING, others = NOTHING] = [typed.get(index), typedByOthers.get(index)];
    if (own.length || others.length) {
      const isLeft = [myPlaces, theirPlaces].map(places => !index || places[index - 1] >= 0);
      // Two who replace a word by the same one mean one word.
      const isReplaced = !isLeft[0] && !isLeft[1];
      const isSame = isReplaced && isSameText(own, others);
      if (!keepsBoth && isReplaced && own.length && others.length && !isSame) return now;
      // What takes the place of something stands before what was written behind that.
      const isAhead =
        isLeft[0] === isLeft[1] ? comesFirst(own, others, merged.at(-1), old[index - 1]) : isLeft[1];
      const parts = isSame ? [others] : isAhead ? [own, others] : [others, own];
      // One by one: a pasted story has more letters than a call may have arguments.
      for (const part of parts) for (const each of part) merged.push(each);
    }
    if (here >= 0 && there >= 0) merged.push(bothFormats(letter, mine[here], theirs[there]));
  }
  return contentOfLetters(merged, isNamed);
}

/** A unit of a text with its look; one that ends a paragraph has the paragraph's. The last one ends the text. */
interface Letter {
  char: string;
  look: RunOverrides;
  para: Partial<ParaAttrs>;
  /** Its name, if it has one. */
  writer: string;
  number: number;
}

function lettersOf({ text, runs = [], paras = [], names = [] }: NamedContent, isNamed: boolean): Letter[] {
  const looks: RunOverrides[] = [];
  for (const { len, ...look } of runs)
    for (let i = 0; i < len && looks.length < text.length; i++) looks.push(look);
  let paragraph = 0;
  const letters = [...text.split(''), ''].map((char, index): Letter => {
    const ends = !char || char === '\n';
    const para = (ends && paras[paragraph++]) || PLAIN;
    return { char, look: looks[index] ?? PLAIN, para, writer: '', number: 0 };
  });
  let index = 0;
  for (const [writer, first, count] of isNamed ? names : [])
    for (let i = 0; i < count; i++) Object.assign(letters[index++], { writer, number: first + i });
  return letters;
}

const PLAIN = {};
const NOTHING: readonly Letter[] = [];

/**
 * What was written in a text, by the old letter before which it stands. Where letters went, it takes the place of these, unless
 * somebody goes on behind what he has typed himself.
 */
function writtenBy(
  old: readonly Letter[],
  letters: readonly Letter[],
  places: Int32Array,
  isThere: (index: number) => boolean = () => false,
): Map<number, readonly Letter[]> {
  const written = new Map<number, readonly Letter[]>();
  let [next, behind] = [0, 0];
  for (const [index, place] of places.entries()) {
    if (place < next) continue;
    const from = next;
    const typed = letters.slice(from, place).filter((_, index) => !isThere(from + index));
    if (typed.length) written.set(goesOn(old[behind - 1], typed) ? behind : index, typed);
    next = place + 1;
    behind = index + 1;
  }
  return written;
}

/** Whether somebody writes behind a letter of his own. */
const goesOn = (left: Letter | undefined, typed: readonly Letter[]): boolean =>
  !!left?.writer && left.writer === typed[0]?.writer;

/**
 * Whether what somebody types stands before what others have typed at the same place. Whoever goes on with a word or a line ends it
 * before others begin the next one; else each stays right behind the letter that he has typed last, so that nobody's are mixed.
 */
function comesFirst(
  typed: readonly Letter[],
  byOthers: readonly Letter[],
  last: Letter | undefined,
  left: Letter | undefined,
): boolean {
  if (!typed.length || !byOthers.length) return true;
  const [mine, theirs] = [typed, byOthers].map(letters => breakBetween(last, letters[0]));
  if (goesOn(left, typed)) return mine < 2 || theirs === 2;
  return mine === theirs ? !typed[0].writer : mine < theirs;
}

/** 0 within a word and what is set to it, 1 within a line, 2 where a new one begins. */
const breakBetween = (left: Letter | undefined, right: Letter): number =>
  right.char === '\n' ? 2 : !left || SPACE.test(left.char + right.char) ? 1 : 0;

const SPACE = /\s/;

const isSameText = (a: readonly Letter[], b: readonly Letter[]): boolean =>
  a.length > 0 && a.length === b.length && a.every(({ char }, index) => char === b[index].char);

/** Whoever makes a word bold while another one makes it red gets one that is both. */
function bothFormats(old: Letter, mine: Letter, theirs: Letter): Letter {
  // As nearly all are in a long story.
  if (old.look === mine.look && old.para === mine.para && old.char === mine.char) return theirs;
  return {
    ...theirs,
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

function contentOfLetters(letters: readonly Letter[], isNamed: boolean): NamedContent {
  const runs: TextRun[] = [];
  const names = new NameList();
  let last: RunOverrides | null = null;
  for (const { char, look, writer, number } of letters) {
    if (!char) continue;
    if (last && (last === look || deepEqual(last, look))) runs[runs.length - 1].len++;
    else runs.push({ ...look, len: 1 });
    last = look;
    if (isNamed) names.add(writer, number, 1);
  }
  const paras = letters
    .filter(({ char }) => !char || char === '\n')
    .map(({ para }) => (Object.keys(para).length ? para : null));
  const content: TextContent = {
    text: letters.map(({ char }) => char).join(''),
    ...(runs.some(run => Object.keys(run).length > 1) && { runs }),
    ...(paras.some(para => para) && { paras }),
  };
  return isNamed ? { ...content, names: names.runs } : content;
}
