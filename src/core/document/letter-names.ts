import { countWhile } from '../../base/count-while';
import { fnv1aHex } from '../../base/hash';
import { placesAfterEdit } from './letter-places';
import type { NodePatch } from './node';
import { contentOf, type TextContent } from './text-content';

/**
 * Tells the letters of a shared text apart, whatever is written around them: who has typed each, and as the how manieth of
 * theirs. Those that somebody has typed one after another share an entry.
 */
export type LetterNames = readonly LetterRun[];
export type LetterRun = readonly [writer: string, first: number, count: number];

/**
 * Entries beyond which a text has first names again. A long story in which people have written and corrected for weeks has a part of
 * that, and each change of it has to look at all of them.
 */
export const MOST_RUNS = 10_000;

/** What is written in a text that people share. */
export interface NamedContent extends TextContent {
  names: LetterNames;
}

/** The names in texts that this page shows, by their records; none for those that have their first ones. */
const known = new WeakMap<NodePatch, LetterNames>();

/** All have the same names for a text in which nobody has written since it came. */
export const firstNames = (text: string): LetterNames =>
  text ? [[FIRST + fnv1aHex(text), 0, text.length]] : [];

/** No one who types is called so. */
const FIRST = '=';

export const namesOf = (node: NodePatch): LetterNames => known.get(node) ?? firstNames(node.text ?? '');

export const namedContentOf = (node: NodePatch): NamedContent => ({
  ...contentOf(node),
  names: namesOf(node),
});

/** The same without those that everybody works out alike. */
export const ownNamesOf = (node: NodePatch): LetterNames | undefined => known.get(node);

/** Without names, the letters have their first ones. */
export function setNames(node: NodePatch, names: LetterNames | undefined): void {
  if (names && lengthOf(names) === node.text?.length) known.set(node, names);
  else known.delete(node);
}

/** Gives names to all that one person types. */
export class Typist {
  private readonly id = Math.random().toString(36).slice(2, 10);
  private typed = 0;

  /** What somebody has made of a text: letters that stay keep their names, as do those that Undo brings back. */
  nameLetters(old: NodePatch, now: NodePatch): void {
    const names = namesOf(old);
    const again = known.get(now);
    if (again && haveLettersInCommon(names, again)) return;
    if (old.text === now.text) setNames(now, known.get(old));
    else setNames(now, this.namesAfter(names, placesAfterEdit(old, now), now.text?.length ?? 0));
  }

  private namesAfter(names: LetterNames, places: Int32Array, length: number): LetterNames {
    const list = new NameList();
    const type = (count: number) => {
      if (count > 0) list.add(this.id, this.typed, count);
      this.typed += Math.max(0, count);
    };
    let at = 0;
    let index = 0;
    for (const [writer, first, count] of names)
      for (let i = 0; i < count; i++) {
        const place = places[index++];
        if (place < at) continue;
        type(place - at);
        list.add(writer, first + i, 1);
        at = place + 1;
      }
    type(length - at);
    return list.runs;
  }
}

/** Gathers the names of letters one after another. */
export class NameList {
  readonly runs: [writer: string, first: number, count: number][] = [];

  add(writer: string, first: number, count: number): void {
    const last = this.runs.at(-1);
    if (last && last[0] === writer && last[1] + last[2] === first) last[2] += count;
    else this.runs.push([writer, first, count]);
  }
}

export const lengthOf = (names: LetterNames): number => names.reduce((sum, [, , count]) => sum + count, 0);

/**
 * Where each letter, and the end, of a text stand in another version of it; -1 for what is gone. Letters never change places: who
 * moves words types them anew.
 */
export function placesByName(was: LetterNames, is: LetterNames): Int32Array {
  const length = lengthOf(was);
  const places = new Int32Array(length + 1).fill(-1);
  const runs = runsByWriter(is);
  let index = 0;
  let next = 0;
  for (const [writer, first, count] of was) {
    const end = first + count;
    const theirs = runs.get(writer) ?? [];
    for (let i = firstBehind(theirs, first); i < theirs.length && theirs[i].first < end; i++) {
      const run = theirs[i];
      for (let n = Math.max(first, run.first); n < Math.min(end, run.end); n++) {
        const place = run.at + n - run.first;
        if (place < next) continue;
        places[index + n - first] = place;
        next = place + 1;
      }
    }
    index += count;
  }
  places[length] = lengthOf(is);
  return places;
}

/** Whether any letter of a text is left in another version of it. */
export const haveLettersInCommon = (was: LetterNames, is: LetterNames): boolean =>
  placesByName(was, is)
    .subarray(0, -1)
    .some(place => place >= 0);

/** Tells whether a letter is among some. */
export function finderOf(names: LetterNames): (letter: { writer: string; number: number }) => boolean {
  const runs = runsByWriter(names);
  return ({ writer, number }) => {
    const own = runs.get(writer) ?? [];
    return (own[firstBehind(own, number)]?.first ?? Infinity) <= number;
  };
}

interface PlacedRun {
  first: number;
  end: number;
  /** Where its first letter stands. */
  at: number;
}

const indexes = new WeakMap<LetterNames, ReadonlyMap<string, readonly PlacedRun[]>>();

/** In the order of their numbers, each of which counts once, whatever strangers send. */
function runsByWriter(names: LetterNames): ReadonlyMap<string, readonly PlacedRun[]> {
  const found = indexes.get(names);
  if (found) return found;
  const runs = new Map<string, PlacedRun[]>();
  indexes.set(names, runs);
  let at = 0;
  for (const [writer, first, count] of names) {
    const run = { first, end: first + count, at };
    const own = runs.get(writer);
    if (own) own.push(run);
    else runs.set(writer, [run]);
    at += count;
  }
  for (const [writer, own] of runs) {
    own.sort((a, b) => a.first - b.first);
    const distinct: PlacedRun[] = [];
    for (const run of own) if (run.first >= (distinct.at(-1)?.end ?? 0)) distinct.push(run);
    runs.set(writer, distinct);
  }
  return runs;
}

/** The first of some runs that doesn't end before a number. */
const firstBehind = (runs: readonly PlacedRun[], number: number): number =>
  countWhile(runs, ({ end }) => end <= number);
