import type { TextNode } from '../../../core/document/node';
import { styleCharRange, type TextPatch } from '../../../engines/type/layout/restyle-text';
import { runOverridesAt } from '../../../engines/type/layout/styled-ranges';
import { replaceRanges } from '../texts/replace-ranges';

/** The kinds of replacements, in the order of the report. */
export const PUNCTUATION_KINDS = [
  'quotes',
  'dashes',
  'ellipses',
  'fractions',
  'spaces',
  'ligatures',
] as const;
export type PunctuationKind = (typeof PUNCTUATION_KINDS)[number];
export type PunctuationOptions = Readonly<Record<PunctuationKind, boolean>>;
export type PunctuationCounts = Partial<Record<PunctuationKind, number>>;

export interface PunctuationChange {
  start: number;
  end: number;
  kind: PunctuationKind;
  /** Null for a fraction that keeps its characters and uses the fractions feature. */
  insert: string | null;
}

const FRACTION_CHARACTERS: Readonly<Record<string, string>> = {
  '1/2': '½',
  '1/3': '⅓',
  '2/3': '⅔',
  '1/4': '¼',
  '3/4': '¾',
  '1/5': '⅕',
  '2/5': '⅖',
  '3/5': '⅗',
  '4/5': '⅘',
  '1/6': '⅙',
  '5/6': '⅚',
  '1/7': '⅐',
  '1/8': '⅛',
  '3/8': '⅜',
  '5/8': '⅝',
  '7/8': '⅞',
  '1/9': '⅑',
  '1/10': '⅒',
};

/** Longer sequences come first, since each character is replaced only once. */
const LIGATURE_CHARACTERS = { ffi: 'ﬃ', ffl: 'ﬄ', ff: 'ﬀ', fi: 'ﬁ', fl: 'ﬂ' } as const;

const OPENING_CONTEXT = /[\s([{\u2014\u2013\-/]/;
const LETTER = /\p{L}/u;
const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;

/** Returns the replacements of typewriter punctuation, in text order and without overlaps. */
export function findSmartPunctuation(text: string, options: PunctuationOptions): PunctuationChange[] {
  const changes: PunctuationChange[] = [];
  const claimed = new Uint8Array(text.length);
  const change = (start: number, end: number, kind: PunctuationKind, insert: string | null): void => {
    if (claimed.subarray(start, end).includes(1)) return;
    claimed.fill(1, start, end);
    changes.push({ start, end, kind, insert });
  };
  const changeAll = (
    kind: PunctuationKind,
    pattern: RegExp,
    insertFor: (found: string) => string | null | undefined,
  ) => {
    for (const { 0: found, index } of text.matchAll(pattern)) {
      const insert = insertFor(found);
      if (insert !== undefined) change(index, index + found.length, kind, insert);
    }
  };
  if (options.ellipses) changeAll('ellipses', /(?<!\.)\.{3}(?!\.)/g, () => '…');
  if (options.dashes) {
    changeAll('dashes', /(?<!-)-{3}(?!-)/g, () => '—');
    changeAll('dashes', /(?<!-)--(?!-)/g, () => '–');
  }
  if (options.fractions)
    changeAll('fractions', /(?<![\d/.,])\d{1,4}\/\d{1,4}(?![\d/]|[.,]\d)/g, found => {
      if (Object.hasOwn(FRACTION_CHARACTERS, found)) return FRACTION_CHARACTERS[found];
      return Number(found.split('/')[1]) ? null : undefined;
    });
  if (options.spaces) changeAll('spaces', /(?<=[.!?][\u201d\u2019"')\]]?) {2,}/g, () => ' ');
  if (options.ligatures)
    for (const [letters, ligature] of Object.entries(LIGATURE_CHARACTERS))
      changeAll('ligatures', new RegExp(letters, 'g'), () => ligature);
  if (options.quotes)
    for (const { 0: quote, index } of text.matchAll(/["']/g))
      change(index, index + 1, 'quotes', quote === '"' ? doubleQuote(text, index) : singleQuote(text, index));
  return changes.sort((a, b) => a.start - b.start);
}

/** The result of replacing punctuation in a text. */
export interface PunctuationPatch {
  patch: TextPatch | null;
  counts: PunctuationCounts;
  /** Returns the new position of an offset. */
  moved(offset: number): number;
}

/** Returns the patch for the characters from `from` to `to`, with the number of changes by kind. */
export function smartPunctuationPatch(
  node: TextNode,
  options: PunctuationOptions,
  from = 0,
  to = node.text.length,
): PunctuationPatch {
  const counts: PunctuationCounts = {};
  const changes = findSmartPunctuation(node.text.slice(from, to), options).map(change => {
    counts[change.kind] = (counts[change.kind] ?? 0) + 1;
    return { ...change, start: change.start + from, end: change.end + from };
  });
  let runs = node.runs;
  for (const { start, end, insert } of changes)
    if (insert === null) runs = styleCharRange({ ...node, runs }, start, end, { fractions: true });
  const styled = { ...node, runs };
  const replacements = changes.flatMap(({ start, end, insert }) =>
    insert === null ? [] : { start, end, insert, overrides: runOverridesAt(styled, start) },
  );
  const patch = changes.length ? { runs, ...replaceRanges(styled, replacements) } : null;
  const moved = (offset: number): number =>
    replacements.reduce(
      (place, { start, end, insert }) =>
        offset <= start ? place : place + insert.length - (Math.min(offset, end) - start),
      offset,
    );
  return { patch, counts, moved };
}

function doubleQuote(text: string, at: number): string {
  return isOpening(text, at) && startsSomething(text, at) ? '“' : '”';
}

function singleQuote(text: string, at: number): string {
  const isInWord = LETTER_OR_NUMBER.test(characterBefore(text, at)) && LETTER.test(characterAt(text, at + 1));
  if (isInWord || !isOpening(text, at)) return '’';
  // An abbreviated year, as in ’90s.
  if (/^\d\d(s|\W|$)/.test(text.slice(at + 1, at + 4))) return '’';
  return startsSomething(text, at) ? '‘' : '’';
}

function isOpening(text: string, at: number): boolean {
  const before = text[at - 1];
  return before === undefined || before === '“' || before === '‘' || OPENING_CONTEXT.test(before);
}

const startsSomething = (text: string, at: number): boolean => /\S/.test(text[at + 1] ?? '');

/** Returns whole characters, including those with surrogate pairs. */
const characterAt = (text: string, at: number): string => String.fromCodePoint(text.codePointAt(at) ?? 0);
const characterBefore = (text: string, at: number): string =>
  characterAt(text, /[\udc00-\udfff]/.test(text[at - 1] ?? '') ? at - 2 : at - 1);
