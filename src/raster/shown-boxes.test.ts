import { expect, test } from 'vitest';
import { shownBoxes } from './shown-boxes';

test('boxes hold what a picture shows and leave out what it doesn’t', () => {
  const [width, height] = [60, 42];
  const data = new Uint8ClampedArray(4 * width * height);
  const show = (x: number, y: number) => {
    data[4 * (y * width + x) + 3] = 1;
  };
  expect(shownBoxes({ width, height, data })).toEqual([]);
  // A column, something beside it, and the last pixel of all.
  for (let y = 0; y < 24; y++) show(3, y);
  show(30, 10);
  show(59, 41);
  expect(shownBoxes({ width, height, data })).toEqual([
    { x: 0, y: 0, w: 8, h: 24 },
    { x: 24, y: 8, w: 8, h: 8 },
    { x: 56, y: 40, w: 4, h: 2 },
  ]);
});
