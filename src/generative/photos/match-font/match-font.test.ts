/*
 * Checks the path from a raw answer to a ranked list: names, categories and traits are normalized,
 * the answer is cleaned up, and a set of fonts is scored against it. The tests pass in plain
 * literals. The expected scores follow from the constants in rankFontMatches, so tuning those
 * changes the last test.
 */
import { expect, test } from 'vitest';
import type { FontFamily } from '../../../engines/type/fonts/catalog';
import { matchFontPrompt, normalizeFontAnswer } from './font-answer';
import { rankFontMatches } from './rank-fonts';
import { classifyTypeface, fontKey, normalizeCategory, normalizeTraits } from './typefaces';

/**
 * The default category 'local' is none that normalizeCategory knows, so such a font has a class
 * only if its name is in the table of own fonts.
 */
const font = (family: string, category: FontFamily['category'] = 'local', weight = 400): FontFamily => ({
  family,
  category,
  source: 'local',
  faces: [{ weight, style: 'normal' }],
});

test('typefaces are found by whatever name, and names that every object knows are none', () => {
  // The 4 stays because 'source serif 4' is a known name, while 65, Medium and Std are stripped
  // one after the other.
  expect(['Helvetica_Neue  Bold', 'Source Serif 4', 'Futura Std Medium 65'].map(fontKey)).toEqual([
    'helvetica neue',
    'source serif 4',
    'futura',
  ]);
  expect(classifyTypeface('Helvetica Neue Condensed')).toMatchObject({ category: 'sans-serif' });
  for (const name of ['constructor', '__proto__', 'toString', ''])
    expect([classifyTypeface(name), normalizeCategory(name)]).toEqual([null, null]);
  expect([...normalizeTraits(['Modern', 'constructor', 3, null])]).toEqual(['didone', 'constructor', '3']);
});

test('an answer is read as far as it makes sense', () => {
  const answer = normalizeFontAnswer({
    text: ' Tea\r\nTime ',
    closest: ['Lora', '', 7],
    weight: '1234',
    italic: 1,
    fonts: [
      'Futura',
      { name: ' Avenir ', confidence: 90 },
      { name: '' },
      { name: 'Gotham', confidence: 'high' },
    ],
    category: 'Sans',
    traits: 'geometric',
    color: ' #FF0000 ',
    background: 'red',
  });
  expect(answer).toMatchObject({ text: 'Tea\nTime', closest: ['Lora'], weight: 900, italic: true });
  expect(answer.fonts).toEqual([
    { name: 'Futura', confidence: 1 },
    { name: 'Avenir', confidence: 0.9 },
    { name: 'Gotham', confidence: 0.5 },
  ]);
  expect([answer.category, answer.color, answer.background]).toEqual(['sans-serif', '#ff0000', null]);
  expect(matchFontPrompt(['Inter', 'Lora']).split('\n')).toHaveLength(10);
});

test('fonts are ranked by what was identified, then by the closest, then by their looks', () => {
  const answer = normalizeFontAnswer({
    fonts: [{ name: 'Helvetica Neue Bold', confidence: 90 }],
    closest: ['Lora', 'constructor'],
    weight: 400,
  });
  const own = [
    font('Inter'),
    font('Lora', 'serif', 700),
    font('Mystery'),
    font('constructor'),
    font('Helvetica Neue'),
  ];
  const ranked = rankFontMatches(answer, own);
  expect(ranked.map(({ family }) => family)).toEqual(['Helvetica Neue', 'Lora', 'Inter', 'constructor']);
  // Inter gets 1 * (0.45 + 0.4 * 0.9) + 0.03 = 0.84. Lora keeps 0.85 without the bonus, since it
  // has only weight 700, and 'constructor' gets 0.8 + 0.03. Mystery is left with 0.03, which is
  // below the threshold.
  expect(ranked.map(({ score }) => Math.round(100 * score))).toEqual([100, 85, 84, 83]);
  expect(ranked[2].reason).toBe('Similar to Helvetica Neue Bold');
});
