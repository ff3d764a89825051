import { expect, test } from 'vitest';
import { shownBoxes, shownParts } from './shown-boxes';

test('boxes hold what a picture shows and leave out what it doesn’t', () => {
  const [width, height] = [60, 42];
  const data = new Uint8ClampedArray(4 * width * height);
  const show = (x: number, y: number) => {
    data[4 * (y * width + x) + 3] = 1;
  };
  expect(shownBoxes({ width, height, data })).toEqual([]);
  // A column, a separate pixel, and the last pixel of the image.
  for (let y = 0; y < 24; y++) show(3, y);
  show(30, 10);
  show(59, 41);
  expect(shownBoxes({ width, height, data })).toEqual([
    { x: 0, y: 0, w: 8, h: 24 },
    { x: 24, y: 8, w: 8, h: 8 },
    { x: 56, y: 40, w: 4, h: 2 },
  ]);
});

test('only what the boxes show of a large picture is needed, in parts that overlap', () => {
  const frame = [
    { x: 0, y: 0, w: 1500, h: 8 },
    { x: 1492, y: 8, w: 8, h: 1492 },
  ];
  expect(shownParts(1500, 1500, frame)).toEqual([
    { x: 0, y: 0, w: 751, h: 8 },
    { x: 750, y: 0, w: 750, h: 751 },
    { x: 1492, y: 750, w: 8, h: 750 },
  ]);
  const most = { x: 100, y: 0, w: 1300, h: 1500 };
  expect(shownParts(1500, 1500, [most])).toEqual([{ x: 0, y: 0, w: 1500, h: 1500 }]);
});
