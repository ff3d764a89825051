import { expect, test } from 'vitest';
import { smartQuote, typeMetricsOf } from './type-options';

const german = { double: '„“', single: '‚‘' };
const french = { double: '«»', single: '‹›' };

test.each([
  ['at the start it opens', german, '', '"', '„'],
  ['after a word it closes', german, '„Wort', '"', '“'],
  ['after an opening quote it opens again', german, '„', "'", '‚'],
  ['after a dash or bracket it opens', {}, 'so — (', '"', '“'],
  ['after a forced break it opens', {}, 'so\u2028', '"', '“'],
  ['after a letter it is an apostrophe', french, 'l', "'", '’'],
  ['after a letter beyond the basic plane too', french, '𝒜', "'", '’'],
  ['after a space it is a single quote', french, 'dit ', "'", '‹'],
  ['nothing else is changed', {}, '', '“', '“'],
  ['switched off it stays straight', { quotes: false }, '', '"', '"'],
])('a typed quote: %s', (_, typeOptions, before, typed, inserted) => {
  expect(smartQuote({ typeOptions }, `${before} x`, before.length, typed)).toBe(inserted);
});

test('sizes and places are measured only where they differ, and from one record once', () => {
  expect([typeMetricsOf({}), typeMetricsOf({ typeOptions: german })]).toEqual([null, null]);
  const root = { typeOptions: { smallCaps: 80, superSize: Number.NaN } };
  expect(typeMetricsOf(root)).toMatchObject({
    smallCaps: 0.8,
    superSize: 0.583,
    subPos: expect.closeTo(0.333),
  });
  expect(typeMetricsOf(root)).toBe(typeMetricsOf({ ...root }));
});
