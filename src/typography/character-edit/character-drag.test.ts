import { expect, test } from 'vitest';
import { createText } from '../../core/document/create-node';
import { movedCharacter, restyledCharacter } from './character-drag';

test('a moved character takes its kerning back from the next one, whatever its size', () => {
  const node = createText('abc', 0, 0, { runs: [{ len: 2 }, { len: 1, fontSize: 24, kerning: 10 }] });
  const moved = (index: number, by: { kerning: number; shift: number }) =>
    restyledCharacter(node, index, movedCharacter(node, index, by));
  expect(moved(0, { kerning: 250, shift: 0 })).toEqual([
    { len: 1, kerning: 250 },
    { len: 1, kerning: -250 },
    { len: 1, fontSize: 24, kerning: 10 },
  ]);
  expect(moved(1, { kerning: 100, shift: 2 })).toEqual([
    { len: 1 },
    { len: 1, kerning: 100, baselineShift: 2 },
    { len: 1, fontSize: 24, kerning: -40 },
  ]);
  expect(moved(2, { kerning: 5, shift: 0 })).toEqual([{ len: 2 }, { len: 1, fontSize: 24, kerning: 15 }]);
});
