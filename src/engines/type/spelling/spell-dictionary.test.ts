import { readFile } from 'node:fs/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { parseAff, parseFlags } from './affix-file';
import { dictionarySource, getSpellDictionary, loadSpellDictionary, spellLanguageFor } from './dictionaries';
import { expandWords } from './expand-words';
import { makeSpellDictionary } from './spell-dictionary';
import { parseDic } from './word-file';

const AFFIXES = `
SET UTF-8 # in any case
TRY esianrtolcdugmphbyfvkwzESIANRTOLCDUGMPHBYFVKWZ'é
ICONV 1
ICONV ’ '
NOSUGGEST !
NEEDAFFIX x
ONLYINCOMPOUND c
REP 2
REP alot a_lot
REP ^shun$ tion
MAP 25
MAP eé
PFX U Y 1
PFX U 0 un .
PFX R N 1
PFX R 0 re .
SFX D Y 3
SFX D 0 d e
SFX D y ied [^aeiou]y
SFX D 0 ed [^ey]
SFX D 0 oops (
SFX M N 1
SFX M 0 's .
`;
const WORDS = `20
Paris/M
the
in
a
lot
tie/UD
carry/RD
damn/D!
stemm/xD
hello
hello/M
rock'n'roll\tpo:noun
42
/slash
McDonald
th/c
naive
naïve
café
word
`;
const dictionary = makeSpellDictionary(AFFIXES, WORDS);
afterEach(() => void vi.restoreAllMocks());

test('a word is right as it is listed, with a capital, all in capitals, or with one affix at each end', () => {
  const right = `Paris PARIS Paris's Paris’s the The THE tied untied untie carry carried recarry hello's
    damn damned stemmed rock'n'roll 42 /slash McDonald A`.split(/\s+/);
  const wrong = 'paris tieed carryed recarried stemm unhello thes 20 21 po:noun McDONALD tieoops'.split(' ');
  expect(right.filter(word => !dictionary.correct(word))).toEqual([]);
  expect(wrong.filter(word => dictionary.correct(word))).toEqual([]);
  expect(dictionary.correct('paris', { matchCase: false })).toBe(true);
});

test('a suffix takes the place of the whole stem only where the file allows it', () => {
  const rules = 'SFX Z Y 2\nSFX Z go went go\nSFX Z 0 zz .\n';
  const words = 'go/Z\n/Z\n';
  expect(makeSpellDictionary(rules, words).correct('went')).toBe(false);
  const stripping = makeSpellDictionary(`FULLSTRIP\n${rules}`, words);
  expect(['went', 'gozz', 'zz'].map(word => stripping.correct(word))).toEqual([true, true, false]);
});

test('flags are single characters, pairs or numbers', () => {
  expect([...parseFlags('ab!', 'char')]).toEqual(['a', 'b', '!']);
  expect([...parseFlags("L'D'x", 'long')]).toEqual(["L'", "D'"]);
  expect([...parseFlags('12,,7', 'num')]).toEqual(['12', '7']);
  const { flagMode, sfx } = parseAff("FLAG long\nSFX S. Y 1\nSFX S. 0 s/L'D' [^sxz] +morph\n");
  expect([flagMode, sfx[0].add, ...sfx[0].cont!]).toEqual(['long', 's', "L'", "D'"]);
  expect(parseDic('3\n3\nword/AB\nword/C\n', 'char')).toEqual(
    new Map([
      ['3', new Set()],
      ['word', new Set('ABC')],
    ]),
  );
});

test('the likeliest corrections come first, in the case of the word', () => {
  const first = {
    teh: 'the',
    paris: 'Paris',
    PARSI: 'PARIS',
    Helo: 'Hello',
    alot: 'a lot',
    inthe: 'in the',
    cafe: 'café',
    McDonlad: 'McDonald',
    tiedd: 'tied',
    helllo: 'hello',
    rok: undefined,
    damm: undefined,
  };
  for (const [word, expected] of Object.entries(first))
    expect(dictionary.suggest(word)[0], word).toBe(expected);
});

test('a list that is written out knows the same words without its affix file', () => {
  const list = expandWords(AFFIXES, WORDS);
  const plain = makeSpellDictionary('NOSUGGEST !', list);
  for (const word of [
    'untied',
    'carried',
    'recarry',
    'stemmed',
    "hello's",
    'damned',
    'naïve',
    'th',
    'stemm',
    'recarried',
  ])
    expect(plain.correct(word), word).toBe(dictionary.correct(word) && word !== 'th');
  expect(plain.suggest('damnedd')).toEqual([]);
});

test('text is checked in its own language, or not at all', () => {
  const keys = {
    '': 'en-US',
    'en-CA': 'en-US',
    'en-AU': 'en-GB',
    en_GB: 'en-GB',
    'fr-CA': 'fr-FR',
    'de-DE': null,
  };
  for (const [language, key] of Object.entries({ ...keys, none: null }))
    expect(spellLanguageFor(language), language).toBe(key);
});

test('a dictionary is fetched once, and again after a failure', async () => {
  const read = vi.spyOn(dictionarySource, 'read').mockRejectedValue(new Error('offline'));
  await expect(loadSpellDictionary('fr-FR')).rejects.toThrow('offline');
  expect(getSpellDictionary('fr-FR')).toBeUndefined();
  read.mockReset().mockImplementation(async file => (file.endsWith('.aff') ? AFFIXES : WORDS));
  const [one, other] = await Promise.all([loadSpellDictionary('fr-FR'), loadSpellDictionary('fr-FR')]);
  expect(one).toBe(other);
  expect(getSpellDictionary('fr-FR')).toBe(one);
  expect(read.mock.calls.map(([file]) => file)).toEqual(['fr-FR.aff', 'fr-FR.dic']);
});

test.each([
  ['en-US', 'en-US', ["it's", 'color', 'café', 'naïve'], ['colour', 'teh']],
  ['en-US', 'en-GB', ["it's", 'colour', 'cafés', 'naïve'], ['color', 'teh']],
  ['fr-FR', 'fr-FR', ["l'été", 'week-end', 'œuvre'], ['ete', 'teh']],
])('what the program comes with: %s.aff and %s.dic', async (affixes, words, right, wrong) => {
  const read = (file: string) =>
    readFile(new URL(`../../../../public/dictionaries/${file}`, import.meta.url), 'utf8');
  const shipped = makeSpellDictionary(await read(`${affixes}.aff`), await read(`${words}.dic`));
  expect([...right, ...wrong].filter(word => shipped.correct(word))).toEqual(right);
});
