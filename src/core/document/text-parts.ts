import { commonEnds } from '../../base/common-ends';
import { deepEqual } from '../../base/equal';
import { type LetterRun, type NamedContent, NameList } from './letter-names';
import type { ParagraphOverrides, TextRun } from './text-types';

/**
 * Returns how many letters two versions of a text share at the start and at the end, with equal formats and
 * names.
 */
export function sharedEnds(a: NamedContent, b: NamedContent): [start: number, end: number] {
  const [start, end] = commonEnds(a.text, b.text);
  const before = [start, sharedLength(looksOf(a), looksOf(b), lengthOfLook, isSameLook)];
  const after = [
    end,
    sharedLength(looksOf(a).toReversed(), looksOf(b).toReversed(), lengthOfLook, isSameLook),
  ];
  before.push(sharedLength(a.names, b.names, lengthOfRun, startsAlike));
  after.push(sharedLength(a.names.toReversed(), b.names.toReversed(), lengthOfRun, endsAlike));
  if (a.paras || b.paras) {
    const [paras, others] = [a, b].map(parasOf);
    const one = () => 1;
    const lines = sharedLength(paras, others, one, deepEqual);
    const lastLines = sharedLength(paras.toReversed(), others.toReversed(), one, deepEqual);
    before.push(lengthOfLines(a.text, lines));
    after.push(a.text.length - lengthOfLines(a.text, paras.length - lastLines));
  }
  const shared = Math.min(...before);
  return [shared, Math.min(...after, Math.min(a.text.length, b.text.length) - shared)];
}

/** Returns the length that two lists have in common at the start. */
function sharedLength<T>(
  a: readonly T[],
  b: readonly T[],
  lengthOf: (run: T) => number,
  isSame: (x: T, y: T) => boolean,
): number {
  let length = 0;
  for (let i = 0; i < a.length && i < b.length && (a[i] === b[i] || isSame(a[i], b[i])); i++) {
    const [x, y] = [lengthOf(a[i]), lengthOf(b[i])];
    length += Math.min(x, y);
    if (x !== y) break;
  }
  return length;
}

const lengthOfLook = ({ len }: TextRun) => len;
const isSameLook = ({ len: _, ...look }: TextRun, { len: __, ...other }: TextRun) => deepEqual(look, other);
const lengthOfRun = ([, , count]: LetterRun) => count;
const startsAlike = (a: LetterRun, b: LetterRun) => a[0] === b[0] && a[1] === b[1];
const endsAlike = (a: LetterRun, b: LetterRun) => a[0] === b[0] && a[1] + a[2] === b[1] + b[2];

/** Returns runs for all letters, including those without formats of their own. */
function looksOf({ text, runs = [] }: NamedContent): TextRun[] {
  const said = runs.reduce((sum, { len }) => sum + len, 0);
  return said < text.length ? [...runs, { len: text.length - said }] : runs;
}

const parasOf = ({ text, paras = [] }: NamedContent) =>
  Array.from({ length: linesIn(text) }, (_, index) => paras[index] ?? null);

const linesIn = (text: string): number => text.split('\n').length;

/** Returns the length of the first lines, including their line feeds. */
function lengthOfLines(text: string, lines: number): number {
  let end = 0;
  for (let i = 0; i < lines; i++) {
    const feed = text.indexOf('\n', end);
    if (feed < 0) return text.length;
    end = feed + 1;
  }
  return end;
}

/** Returns a part of a text, with its formats and letter names. */
export function partOf({ text, runs, paras, names }: NamedContent, start: number, end: number): NamedContent {
  const part = text.slice(start, end);
  const line = paras ? linesIn(text.slice(0, start)) - 1 : 0;
  const look = (run: TextRun, _: number, len: number) => ({ ...run, len });
  const name = ([writer, first]: LetterRun, skipped: number, count: number): LetterRun => [
    writer,
    first + skipped,
    count,
  ];
  return {
    text: part,
    ...(runs && { runs: cut(runs, start, end, lengthOfLook, look) }),
    ...(paras && { paras: paras.slice(line, line + linesIn(part)) }),
    names: cut(names, start, end, lengthOfRun, name),
  };
}

function cut<T>(
  runs: readonly T[],
  start: number,
  end: number,
  lengthOf: (run: T) => number,
  shortened: (run: T, skipped: number, length: number) => T,
): T[] {
  const kept: T[] = [];
  let at = 0;
  for (const run of runs) {
    const length = lengthOf(run);
    const [from, to] = [Math.max(start, at), Math.min(end, at + length)];
    if (from < to) kept.push(to - from === length ? run : shortened(run, from - at, to - from));
    at += length;
  }
  return kept;
}

/** Returns a text with the range from `start` to `end` replaced by `part`. */
export function withPart(
  content: NamedContent,
  start: number,
  end: number,
  part: NamedContent,
): NamedContent {
  const { length } = content.text;
  // Formats of a paragraph belong to its end, so a joined paragraph takes those of its last part.
  const parts = [partOf(content, 0, start), part, ...(end < length ? [partOf(content, end, length)] : [])];
  const paras = parts.flatMap((each, index) =>
    parasOf(each).slice(0, index < parts.length - 1 ? -1 : undefined),
  );
  const runs: TextRun[] = [];
  for (const run of parts.flatMap(looksOf)) {
    const last = runs.at(-1);
    if (last && isSameLook(last, run)) runs[runs.length - 1] = { ...last, len: last.len + run.len };
    else if (run.len) runs.push(run);
  }
  const names = new NameList();
  for (const each of parts) for (const run of each.names) names.add(...run);
  return composed(parts.map(({ text }) => text).join(''), runs, paras, names);
}

/** Returns the content of a text, without formats if there are none. */
export function composed(
  text: string,
  runs: TextRun[],
  paras: ParagraphOverrides,
  { runs: names }: NameList,
): NamedContent {
  return {
    text,
    ...(runs.some(run => Object.keys(run).length > 1) && { runs }),
    ...(paras.some(para => para) && { paras }),
    names,
  };
}
