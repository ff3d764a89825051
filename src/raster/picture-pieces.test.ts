import { expect, test } from 'vitest';
import { picturePieces } from './picture-pieces';

test('large pictures are drawn in pieces that overlap by a pixel', () => {
  expect(picturePieces({ x: 5, y: 0, w: 20, h: 4 }, 2, 40)).toEqual([{ x: 5, y: 0, w: 20, h: 4 }]);
  const pieces = picturePieces({ x: 5, y: 0, w: 20.2, h: 4 }, 2, 40);
  expect(pieces.map(({ x, w }) => [x, x + w])).toEqual([
    [5, 16],
    [15.5, 25.5],
  ]);
});
