import { changedMembers } from '../../base/changed-members';
import { deepEqual } from '../../base/equal';
import { finderOf, type NamedContent, NameList, placesByName } from './letter-names';
import { composed, partOf, sharedEnds, withPart } from './text-parts';
import type { ParaAttrs, RunOverrides, TextRun } from './text-types';

/**
 * Applies the change from `was` to `now` to the present text. If two people have typed in one text, it keeps
 * the words of both. Each letter keeps the formats that both gave it; if they set the same attribute, the
 * last one wins. With `keepsBoth: false`, a part in which both have replaced the same letters is taken from
 * `now`. If one of them has applied another data set, the text is taken from there.
 */
export function mergeText(
  was: NamedContent,
  now: NamedContent,
  present: NamedContent,
  { keepsBoth = true } = {},
): NamedContent {
  if (deepEqual(was, present) || was.dataSet !== now.dataSet) return now;
  if (deepEqual(was, now) || was.dataSet !== present.dataSet) return present;
  // Merge only the part that has changed, between the nearest letters that are still there.
  const places = placesByName(was.names, present.names);
  const [start, end] = sharedEnds(was, now);
  let from = start - 1;
  while (from >= 0 && places[from] < 0) from--;
  let to = was.text.length - end;
  while (places[to] < 0) to++;
  const [first, last] = [from < 0 ? 0 : places[from], places[to]];
  const parts = [
    partOf(was, Math.max(0, from), to),
    partOf(now, Math.max(0, from), to + now.text.length - was.text.length),
    partOf(present, first, last),
  ];
  const merged = withPart(present, first, last, mergeParts(parts, keepsBoth));
  return { ...merged, ...(was.dataSet && { dataSet: was.dataSet }) };
}

function mergeParts([was, now, present]: NamedContent[], keepsBoth: boolean): NamedContent {
  const [myPlaces, theirPlaces] = [now, present].map(({ names }) => placesByName(was.names, names));
  const [old, mine, theirs] = [was, now, present].map(lettersOf);
  // Letters restored by Undo aren't new: they may be among letters typed by others, or be there already.
  const [isOld, isKept, isThere] = [was, now, present].map(({ names }) => finderOf(names));
  const typed = writtenBehind(mine, myPlaces, letter => isOld(letter) || isThere(letter));
  const typedByOthers = writtenBehind(theirs, theirPlaces, letter => isOld(letter) && !isKept(letter));
  if (!keepsBoth && replaceTheSame([typed, myPlaces], [typedByOthers, theirPlaces])) return now;
  const merged: Letter[] = [];
  for (const [index, letter] of old.entries()) {
    const [here, there] = [myPlaces[index], theirPlaces[index]];
    const [own = NOTHING, others = NOTHING] = [typed.get(index), typedByOthers.get(index)];
    // If both have replaced a word by the same one, keep it once.
    const isSame = here < 0 && there < 0 && textOf(own) === textOf(others);
    const isAhead = comesFirst(own, others, { left: old[index - 1], isNextGone: [here < 0, there < 0] });
    const parts = isSame ? [others] : isAhead ? [own, others] : [others, own];
    // Don't spread `part`: a pasted story has more letters than a call may have arguments.
    for (const part of parts) for (const each of part) merged.push(each);
    if (there < 0) continue;
    if (here >= 0) merged.push(bothFormats(letter, mine[here], theirs[there]));
    else if (isKept(letter)) merged.push(theirs[there]);
  }
  return contentOfLetters(merged);
}

/** Whether both have replaced the same letters by different ones. */
function replaceTheSame(
  [typed, places]: [Written, Int32Array],
  [typedByOthers, theirPlaces]: [Written, Int32Array],
): boolean {
  let [mine, theirs, isGone] = ['', '', false];
  for (const [index, place] of places.entries()) {
    mine += textOf(typed.get(index) ?? NOTHING);
    theirs += textOf(typedByOthers.get(index) ?? NOTHING);
    const isKept = [place, theirPlaces[index]].map(each => each >= 0);
    isGone ||= !isKept.includes(true);
    if (isKept.includes(false)) continue;
    if (isGone && mine && theirs && mine !== theirs) return true;
    [mine, theirs, isGone] = ['', '', false];
  }
  return false;
}

/**
 * A UTF-16 unit of a text with its formats. One that ends a paragraph has those of the paragraph. An empty
 * one ends the text.
 */
interface Letter {
  char: string;
  look: RunOverrides;
  para: Partial<ParaAttrs>;
  /** Its name: see `LetterNames`. */
  writer: string;
  number: number;
}

function lettersOf({ text, runs = [], paras = [], names }: NamedContent): Letter[] {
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
  for (const [writer, first, count] of names)
    for (let i = 0; i < count; i++) Object.assign(letters[index++], { writer, number: first + i });
  return letters;
}

/** New letters, by their place in the old text. */
type Written = ReadonlyMap<number, readonly Letter[]>;

const PLAIN = {};
const NOTHING: readonly Letter[] = [];

/**
 * Returns the new letters of a text, by the last old letter before them that is still there, counted from 1.
 * Thus letters that replace others come before what was typed behind or between the replaced ones.
 */
function writtenBehind(
  letters: readonly Letter[],
  places: Int32Array,
  isLeftOut: (letter: Letter) => boolean,
): Written {
  const written = new Map<number, readonly Letter[]>();
  let [next, behind] = [0, 0];
  for (const [index, place] of places.entries()) {
    if (place < next) continue;
    const typed = letters.slice(next, place).filter(letter => !isLeftOut(letter));
    if (typed.length) written.set(behind, typed);
    next = place + 1;
    behind = index + 1;
  }
  return written;
}

/**
 * Whether newly typed letters come before those that others have typed at the same place. Letters that
 * continue a writer's own words stay next to these, so that nobody's words are mixed. All others go behind
 * what is already there.
 */
function comesFirst(
  typed: readonly Letter[],
  byOthers: readonly Letter[],
  { left, isNextGone }: { left: Letter | undefined; isNextGone: [mine: boolean, theirs: boolean] },
): boolean {
  if (!typed.length || !byOthers.length) return true;
  const [{ writer, number }, other] = [typed[0], byOthers[0]];
  // Undo can restore letters to a place where their writer has typed more since.
  if (other.writer === writer) return number < other.number;
  if (left?.writer === writer) return true;
  // Replacements go behind letters that were inserted before the replaced ones.
  return left?.writer !== other.writer && isNextGone[1] && !isNextGone[0];
}

const textOf = (letters: readonly Letter[]): string => letters.map(({ char }) => char).join('');

/** Combines the formats that two people gave a letter, such as bold and red. */
function bothFormats(old: Letter, mine: Letter, theirs: Letter): Letter {
  // True for nearly all letters of a long story.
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

function contentOfLetters(letters: readonly Letter[]): NamedContent {
  const runs: TextRun[] = [];
  const names = new NameList();
  let last: RunOverrides | null = null;
  for (const { char, look, writer, number } of letters) {
    if (!char) continue;
    if (last && (last === look || deepEqual(last, look))) runs[runs.length - 1].len++;
    else runs.push({ ...look, len: 1 });
    last = look;
    names.add(writer, number, 1);
  }
  const paras = letters
    .filter(({ char }) => !char || char === '\n')
    .map(({ para }) => (Object.keys(para).length ? para : null));
  return composed(textOf(letters), runs, paras, names);
}
