import { expect, test } from 'vitest';
import { affordableScale, picturePieces } from './picture-pieces';

test('large pictures are drawn in pieces that overlap by a pixel', () => {
  expect(picturePieces({ x: 5, y: 0, w: 20, h: 4 }, 2, 40)).toEqual([{ x: 5, y: 0, w: 20, h: 4 }]);
  const pieces = picturePieces({ x: 5, y: 0, w: 20.2, h: 4 }, 2, 40);
  expect(pieces.map(({ x, w }) => [x, x + w])).toEqual([
    [5, 16],
    [15.5, 25.5],
  ]);
});

test('sheets keep their resolution, and walls get no more pixels than the largest of them', () => {
  const [sheet, wall] = [
    { w: 2384, h: 3370 },
    { w: 14173, h: 7087 },
  ];
  expect(affordableScale(sheet, 300 / 72)).toBe(300 / 72);
  const scale = affordableScale(wall, 300 / 72);
  expect((wall.w * wall.h * scale ** 2) / (sheet.w * sheet.h * (300 / 72) ** 2)).toBeCloseTo(1, 1);
});
