import { expect, it } from 'vitest';
import { mentionParts } from './mentions';

it.each<[string, string[]]>([
  ['@ann, look', ['ann']],
  ['Ask @Anna Smith.', ['Anna Smith']],
  ['@Anna Smithson and @anna', ['Anna', 'anna']],
  ['@ann-marie, mail@ann, @@ann, @annika', []],
  ['@J. (agency)? @田中さん', ['J. (agency)', '田中']],
  ['@', []],
])('finds those in "%s" who are known', (text, mentions) => {
  const parts = mentionParts(text, ['Ann', 'anna', 'Anna Smith', 'J. (agency)', '田中', '']);
  expect(parts.flatMap(({ mention }) => mention ?? [])).toEqual(mentions);
  expect(parts.map(part => part.text).join('')).toBe(text);
});
