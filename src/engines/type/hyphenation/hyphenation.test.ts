import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { PARA_DEFAULTS } from '../../../core/document/node-defaults';
import { resetTextCaches } from '../layout/hooks';
import {
  hyphenateWord,
  hyphenationPoints,
  loadHyphenationPatterns,
  patternsLoaded,
  setHyphenationExceptions,
  setPatternLoader,
} from '../layout/hyphenate';
import { layoutText } from '../layout/layout';
import { HYPHENATION_DEFAULTS } from '../layout/settings';
import { patternKey } from './languages';
import { parseHyphenatedWord, parseHyphenationPatterns } from './liang';
import { PATTERN_FILES, patternSource } from './pattern-files';

patternSource.read = file => readFile(`public/hyphenation/${file}`, 'utf8');

afterEach(() => setHyphenationExceptions({}));

it.each(Object.values(PATTERN_FILES))('$file is shipped unchanged, with its licence', async entry => {
  const bytes = await readFile(`public/hyphenation/${entry.file}`);
  expect(createHash('sha256').update(bytes).digest('hex')).toBe(entry.sha256);
  expect(bytes.toString('utf8').replace(/\s*\n%?\s*/g, ' ')).toContain(entry.notice);
});

it('finds the patterns of a language', () => {
  const tags = ['en-AU', 'en-CA', 'nn-NO', 'de-CH', 'fi-FI', '', 'constructor'];
  expect(tags.map(patternKey)).toEqual(['en-gb', 'en-us', 'no', 'de', null, 'en-us', null]);
});

it('reads patterns and exceptions, and raises levels where patterns meet', () => {
  expect(parseHyphenatedWord('ty-po-graph-ic')).toEqual({ word: 'typographic', points: [2, 4, 9] });
  const hyphenate = parseHyphenationPatterns('\\patterns{ % a1b\na1b .c2d1 b2c\n}\\hyphenation{x-abx}');
  expect([hyphenate('aabb'), hyphenate('CDE'), hyphenate('xabx'), hyphenate('abc')]).toEqual([
    [2],
    [2],
    [1],
    [1],
  ]);
});

it('hyphenates English by rule until the patterns are there', async () => {
  const words = ['typography', 'counterpoint', 'beautiful', 'simple', 'placement'];
  expect(words.map(word => hyphenateWord(word, HYPHENATION_DEFAULTS, ''))).toEqual([
    'ty-pog-ra-phy',
    'counter-point',
    'beau-ti-ful',
    'sim-ple',
    'pla-ce-ment',
  ]);
});

describe('with patterns', () => {
  it('hyphenates as the dictionaries of each language do', async () => {
    await Promise.all(['en-US', 'de-DE', 'it-IT', 'fr-FR'].map(loadHyphenationPatterns));
    expect(patternsLoaded('de-CH')).toBe(true);
    expect(hyphenateWord('hyphenation', HYPHENATION_DEFAULTS, 'en-US')).toBe('hy-phen-ation');
    expect(hyphenateWord('Silbentrennung', HYPHENATION_DEFAULTS, 'de-DE')).toBe('Sil-ben-tren-nung');
    expect(hyphenateWord('composizione', HYPHENATION_DEFAULTS, 'it-IT')).toBe('com-po-si-zio-ne');
    expect(hyphenateWord('typographie', HYPHENATION_DEFAULTS, 'fr-FR')).toBe('ty-po-gra-phie');
  });

  it('keeps to the settings of the paragraph', () => {
    expect(hyphenationPoints('NATIONAL', HYPHENATION_DEFAULTS, '')).toEqual([]);
    expect(hyphenationPoints('Nationality', { ...HYPHENATION_DEFAULTS, capitalized: false }, '')).toEqual([]);
    const wide = { ...HYPHENATION_DEFAULTS, minBefore: 4, minAfter: 5 };
    expect(hyphenateWord('Silbentrennung', wide, 'de')).toBe('Silben-trennung');
  });

  it('user words win, also in languages without patterns', () => {
    setHyphenationExceptions({ 'fi-FI': ['kir-jasin'], en: ['hyphe-nation', '', '-'] });
    expect(hyphenateWord('kirjasin', HYPHENATION_DEFAULTS, 'fi-FI')).toBe('kir-jasin');
    expect(hyphenateWord('hyphenation', HYPHENATION_DEFAULTS, 'en-US')).toBe('hyphe-nation');
    expect(hyphenateWord('tuntematon', HYPHENATION_DEFAULTS, 'fi-FI')).toBe('tuntematon');
  });

  it('the engine asks once for patterns it lacks and hyphenates when they are there', async () => {
    const loader = vi.fn(loadHyphenationPatterns);
    setPatternLoader(loader);
    const node = createText('samenstelling typografie', 0, 0, {
      kind: 'area',
      width: 100,
      height: 100,
      para: { ...PARA_DEFAULTS, hyphenate: true, align: 'justify' },
      runs: [{ len: 24, language: 'nl-NL' }],
    });
    expect(layoutText(node).lines[0].text).toBe('samenstelling ');
    await vi.waitFor(() => expect(patternsLoaded('nl')).toBe(true));
    resetTextCaches();
    const [first] = layoutText(node).lines;
    expect([first.text, first.hyphen, first.extras?.at(-1)?.str]).toEqual(['samenstelling ty', true, '-']);
    expect(loader).toHaveBeenCalledTimes(1);
    setPatternLoader(null);
  });
});
