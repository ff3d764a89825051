/*
 * Tests the steps of background removal on small generated pictures. The first two tests cover the
 * mask, in which 1 stands for kept pixels and 0 for background, and the colors found along the
 * border. The others cover how a mask becomes the transparency of a photo.
 */
import { expect, test } from 'vitest';
import type { RasterImage } from '../../base/raster-image';
import { runAtOnce } from '../../base/time-slices';
import { backgroundMask, borderColors } from './background-mask';
import { cutOut, matteFromMask } from './cut-out';

const WHITE = [255, 255, 255, 255];
const DARK = [30, 30, 30, 255];

/** Makes a picture from a function that returns the color of each pixel. */
function picture(width: number, height: number, colorAt: (x: number, y: number) => number[]): RasterImage {
  const data = new Uint8ClampedArray(4 * width * height);
  for (let i = 0; i < width * height; i++) data.set(colorAt(i % width, Math.floor(i / width)), 4 * i);
  return { width, height, data };
}
/**
 * The right and bottom limits are excluded, so the width of an area is simply right - left.
 */
const isIn = (x: number, y: number, left: number, top: number, right: number, bottom: number) =>
  x >= left && x < right && y >= top && y < bottom;

test('the background reaches in from the edges, and into enclosed areas of its color that are large enough', () => {
  // A ring that touches the lower edge, with a large and a tiny hole, and a speck beside it.
  const photo = picture(100, 100, (x, y) =>
    ((isIn(x, y, 20, 20, 80, 90) || isIn(x, y, 45, 90, 55, 100)) &&
      !isIn(x, y, 40, 40, 60, 60) &&
      !isIn(x, y, 25, 30, 27, 32)) ||
    (x === 5 && y === 5)
      ? DARK
      : WHITE,
  );
  // Reads the mask outside the ring, on the ring, in the large hole, in the tiny hole, at the
  // speck and at the lower edge.
  const at = (mask: Uint8Array) =>
    [
      [10, 50],
      [30, 70],
      [50, 50],
      [25, 30],
      [5, 5],
      [50, 99],
    ].map(([x, y]) => mask[y * 100 + x]);
  // The hole of 20 x 20 becomes background, while the one of 2 x 2 is kept as part of the ring.
  // The speck counts as background despite its dark color.
  expect(at(backgroundMask(photo))).toEqual([0, 1, 0, 1, 0, 1]);
  expect(at(backgroundMask(photo, { enclosed: false }))).toEqual([0, 1, 1, 1, 0, 1]);
  expect(backgroundMask(picture(50, 50, () => WHITE)).some(kept => kept)).toBe(false);
  // A thin border line isn't background. Along transparent edges, only transparent pixels are.
  expect(borderColors(picture(100, 100, (_, y) => (y < 10 ? DARK : WHITE)))).toHaveLength(2);
  expect(borderColors(picture(100, 100, x => (x < 5 ? DARK : WHITE))).length).toBeLessThanOrEqual(2);
  const faded = picture(50, 50, (x, y) => (isIn(x, y, 10, 10, 40, 40) ? WHITE : [255, 255, 255, 0]));
  // The opaque square is 30 x 30, and all 900 of its pixels are kept although they are white.
  expect(backgroundMask(faded).reduce((sum, kept) => sum + kept, 0)).toBe(900);
});

test('shoulders that a portrait cuts off are no background, a table that runs through it is', () => {
  const portrait = (left: number, right: number) =>
    picture(100, 100, (x, y) =>
      isIn(x, y, 35, 20, 65, 70) || isIn(x, y, left, 70, right, 100) ? DARK : WHITE,
    );
  // Samples the shoulders, the head and the lower left corner.
  const keeps = (photo: RasterImage) => {
    const mask = backgroundMask(photo);
    return [mask[95 * 100 + 50], mask[30 * 100 + 50], mask[95 * 100 + 2]];
  };
  expect(keeps(portrait(10, 90))).toEqual([1, 1, 0]);
  // Here the dark area reaches both sides, so its color counts as a second border color.
  expect(borderColors(portrait(0, 100))).toHaveLength(2);
});

test('a photo loses its background and keeps its colors, also where it is larger than the mask', () => {
  // Columns 2 and 3 of 4 are kept. Each mask pixel covers 4 x 4 pixels of the photo.
  const mask = Uint8Array.from({ length: 16 }, (_, i) => Number(i % 4 > 1));
  const size = { width: 4, height: 4 };
  const { data } = runAtOnce(
    cutOut(
      picture(16, 16, () => DARK),
      mask,
      size,
      false,
    ),
  );
  const row = Array.from({ length: 16 }, (_, x) => [...data.subarray(4 * x, 4 * x + 4)]);
  // Transparent pixels keep their color as well.
  expect(row.every(([r, g, b]) => r === 30 && g === 30 && b === 30)).toBe(true);
  // The alpha rises in a straight line between the centers of the mask pixels, at 5.5 and 9.5. At
  // x = 6 it is 0.5 / 4 * 255, rounded to 32.
  expect(row.map(([, , , alpha]) => alpha)).toEqual([
    0, 0, 0, 0, 0, 0, 32, 96, 159, 223, 255, 255, 255, 255, 255, 255,
  ]);
});

test('an edge is softened by one pixel on either side', () => {
  const mask = Uint8Array.from({ length: 36 }, (_, i) => Number(i % 6 > 2));
  // Each value is the average of three neighbors: beside the edge, one kept pixel of three gives
  // 85 and two give 170.
  expect([...matteFromMask(mask, 6, 6).slice(6, 12)]).toEqual([0, 0, 85, 170, 255, 255]);
  expect([...matteFromMask(mask, 6, 6, false).slice(6, 12)]).toEqual([0, 0, 0, 255, 255, 255]);
});
