/*
 * Checks how typed words become exception entries, and how entries are added to and removed from
 * the map of languages.
 */
import { expect, test } from 'vitest';
import { addException, normalizeExceptionWord, removeException } from './exceptions';

test('an entry is one word with single hyphens between its syllables', () => {
  // An empty result means that the text isn't a valid entry.
  const cases = {
    'Ty~po=graph': 'Ty-po-graph',
    '--typo--': 'typo',
    'ty\u00adpo\u2010\u2010graph': 'ty-po-graph',
    " rock'n'roll ": "rock'n'roll",
    'two words': '',
    '21st': '',
    '-': '',
  };
  for (const [text, entry] of Object.entries(cases)) expect(normalizeExceptionWord(text), text).toBe(entry);
});

test('a word has one entry in each language', () => {
  const first = addException(addException({}, 'en-US', 'ty-po-gra-phy'), 'en-US', 'kern');
  // Case and hyphens don't make another word: `Ty-pog-ra-phy` replaces `ty-po-gra-phy`, while the
  // British entry stays.
  const second = addException(addException(first, 'en-GB', 'typo-graphy'), 'en-US', 'Ty-pog-ra-phy');
  expect(first).toEqual({ 'en-US': ['kern', 'ty-po-gra-phy'] });
  expect(second).toEqual({ 'en-US': ['kern', 'Ty-pog-ra-phy'], 'en-GB': ['typo-graphy'] });
  // An invalid entry gives back the same map, not a copy.
  expect(addException(second, 'en-US', 'two words')).toBe(second);
  // Removing the last entry of a language removes its key too.
  expect(removeException(second, 'en-GB', 'typo-graphy')).toEqual({ 'en-US': ['kern', 'Ty-pog-ra-phy'] });
});
