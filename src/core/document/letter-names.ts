import { countWhile } from '../../base/count-while';
import { fnv1aHex } from '../../base/hash';
import { placesAfterEdit } from './letter-places';
import type { NodePatch } from './node';
import { contentOf, type TextContent } from './text-content';

/**
 * Identifies each letter of a shared text by its writer and the running number among that writer's letters.
 * Consecutive letters of one writer share an entry.
 */
export type LetterNames = readonly LetterRun[];
export type LetterRun = readonly [writer: string, first: number, count: number];

/**
 * Texts with more entries get their first names again, since each change has to read all entries. Even a long
 * story that people have edited for weeks has far fewer.
 */
export const MOST_RUNS = 10_000;

/** The content of a shared text, with the names of its letters. */
export interface NamedContent extends TextContent {
  names: LetterNames;
}

/** Names of the letters in texts of this page, by node record. Texts with their first names have no entry. */
const known = new WeakMap<NodePatch, LetterNames>();

/**
 * Returns the names of letters in a text that nobody has edited since it was added. They are the same for
 * everybody.
 */
export const firstNames = (text: string): LetterNames =>
  text ? [[FIRST + fnv1aHex(text), 0, text.length]] : [];

/** A prefix that no writer's id has. */
const FIRST = '=';

export const namesOf = (node: NodePatch): LetterNames => known.get(node) ?? firstNames(node.text ?? '');

export const namedContentOf = (node: NodePatch): NamedContent => ({
  ...contentOf(node),
  names: namesOf(node),
});

/** Sets the names of a text's letters. Undefined restores their first names. */
export function setNames(node: NodePatch, names: LetterNames | undefined): void {
  if (names && lengthOf(names) === node.text?.length) known.set(node, names);
  else known.delete(node);
}

/** Names all letters that one person types. */
export class Typist {
  private readonly id = Math.random().toString(36).slice(2, 10);
  private typed = 0;

  /**
   * Names the letters of an edited text. Letters that stay, and those that Undo restores, keep their names.
   */
  nameLetters(old: NodePatch, now: NodePatch): void {
    const names = namesOf(old);
    const again = known.get(now);
    if (again && (old.dataSet !== now.dataSet || haveLettersInCommon(names, again))) return;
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

/** Collects the names of letters in their order. */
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
 * Returns the position of each letter of a text, and of its end, in another version of it; -1 for deleted
 * letters. Letters never change their order: moved words count as typed anew.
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

/** Whether two versions of a text have any letter in common. */
const haveLettersInCommon = (was: LetterNames, is: LetterNames): boolean =>
  placesByName(was, is)
    .subarray(0, -1)
    .some(place => place >= 0);

/** Returns a function that tells whether a letter is among `names`. */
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
  /** Position of its first letter in the text. */
  at: number;
}

const indexes = new WeakMap<LetterNames, ReadonlyMap<string, readonly PlacedRun[]>>();

/**
 * Returns the runs of each writer, sorted by number. Overlapping runs, which only invalid data contains, are
 * dropped.
 */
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

/** Returns the index of the first run that ends after `number`. */
const firstBehind = (runs: readonly PlacedRun[], number: number): number =>
  countWhile(runs, ({ end }) => end <= number);
