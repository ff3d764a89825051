/*
 * Checks expansion from the geometry of the margins to the finished pixels. The expected values
 * are small enough to work out by hand, and the striped picture makes errors in the fill
 * measurable, because each row has a single tone that must go on to both sides.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import type { RasterImage } from '../../../base/raster-image';
import { createImage } from '../../../core/document/create-node';
import type { ImageNode, Sides } from '../../../core/document/node';
import { extendImageOnDevice } from './extend-on-device';
import { blendMargins, mirrorIndex } from './extend-pixels';
import { requestPictures } from './generate-margins';
import { bleedRect, expandMarginsToPixels, marginsForRect } from './margins';

const sides = (left: number, top: number, right: number, bottom: number): Sides => ({
  left,
  top,
  right,
  bottom,
});

/** Draws horizontal stripes, which must continue beyond both sides. */
function stripes(width: number, height: number): RasterImage {
  const data = new Uint8ClampedArray(4 * width * height);
  for (let i = 0; i < width * height; i++) {
    // Eight dark rows alternate with eight light ones.
    const tone = Math.floor(i / width) % 16 < 8 ? 40 : 220;
    data.set([tone, tone, tone, 255], 4 * i);
  }
  return { width, height, data };
}

test('margins are whole pixels of the picture, and cover an area of the page however the image lies', () => {
  const upright = createImage('a', 200, 100, [1, 0, 0, 1, 10, 20]);
  // Two pixels per image unit, since 400 pixels span 200 units.
  const size = { width: 400, height: 200 };
  // Margins of 0.2 and 0.4 pixels both round to zero, which leaves nothing to add.
  expect(expandMarginsToPixels(upright, size, sides(0.1, 0.2, 0, 0))).toBeNull();
  // 1.1 units are 2.2 pixels, rounded to 2, and the local margin follows the rounded value: 1
  // unit.
  expect(expandMarginsToPixels(upright, size, sides(1.1, 0, 0, 0))).toEqual({
    pixels: sides(2, 0, 0, 0),
    local: sides(1, 0, 0, 0),
  });
  expect(marginsForRect(upright, size, { x: 50, y: 50, w: 20, h: 20 })).toBeNull();
  // The image spans 10 to 210 across and 20 to 120 down, so the area exceeds it by 10 and 20 at
  // the sides only.
  expect(marginsForRect(upright, size, { x: 0, y: 20, w: 230, h: 100 })!.local).toEqual(sides(10, 0, 20, 0));
  // Rotated by 90 degrees, the image has its left side at the top.
  const turned = createImage('a', 200, 100, [0, 1, -1, 0, 110, 20]);
  // The image covers 20 to 220 down the page. The area starts at 5, and those 15 units belong to
  // the image's left side.
  expect(marginsForRect(turned, size, { x: 10, y: 5, w: 100, h: 215 })!.local).toEqual(sides(15, 0, 0, 0));
});

test('an image fills the bleed only beyond the edges that it reaches, and says why where there is none', () => {
  const doc = drawing(
    createImage('a', 300, 400, [1, 0, 0, 1, 0.3, 0], { id: 'left' }),
    createImage('a', 100, 100, [1, 0, 0, 1, 200, 100], { id: 'inside' }),
  );
  const rectOf = (id: string) => bleedRect(doc, doc.get(id) as ImageNode);
  expect(() => rectOf('left')).toThrow('The document has no bleed.');
  doc.transact('Bleed', () => doc.update('root', { bleed: sides(9, 6, 9, 6) }));
  // A gap of 0.3 still counts as reaching the left edge. The right edge stays at 300.3, which
  // gives a width of 309.3, while the height grows by 6 at both ends.
  expect(rectOf('left')).toEqual({ x: -9, y: -6, w: expect.closeTo(309.3), h: 412 });
  expect(() => rectOf('inside')).toThrow('does not reach an artboard edge');
});

test('a picture goes on beyond its edges, and stays as it is within them', async () => {
  // The indexes run from -3 to 6, and the end pixels 0 and 3 are not doubled where the direction
  // turns.
  expect(Array.from({ length: 10 }, (_, i) => mirrorIndex(i - 3, 4))).toEqual([3, 2, 1, 0, 1, 2, 3, 2, 1, 0]);
  const photo = stripes(120, 80);
  const { width, height, data } = await extendImageOnDevice(photo, sides(30, 0, 50, 0));
  expect([width, height]).toEqual([200, 80]);
  // Compares each pixel's red value with the first pixel of the same row in the photo.
  const wrong = Array.from({ length: 200 * 80 }, (_, i) =>
    Math.abs(data[4 * i] - photo.data[4 * Math.floor(i / 200) * 120]),
  );
  // Columns 30 to 149 hold the old picture and must match exactly; the margins may differ
  // slightly.
  expect(wrong.filter((off, i) => off && i % 200 >= 30 && i % 200 < 150)).toEqual([]);
  expect(wrong.reduce((sum, off) => sum + off, 0) / wrong.length).toBeLessThan(4);
  const canceled = extendImageOnDevice(photo, sides(30, 0, 50, 0), { signal: AbortSignal.abort() });
  await expect(canceled).rejects.toMatchObject({ name: 'AbortError' });
});

test('a service gets the picture on gray with a mask, and its paint takes over away from the edge', () => {
  const { canvas, mask } = requestPictures(stripes(2000, 1000), sides(0, 0, 48, 0));
  // The extended picture of 2048 by 1000 is halved, which puts the old right edge at column 1000,
  // between the two columns sampled below.
  expect([canvas.width, canvas.height]).toEqual([1024, 500]);
  const at = ({ data }: RasterImage, x: number) => [...data.subarray(4 * x, 4 * x + 4)];
  expect([at(mask, 990), at(mask, 1010), at(canvas, 1010)]).toEqual([
    [0, 0, 0, 255],
    [255, 255, 255, 255],
    [128, 128, 128, 255],
  ]);
  const extended = { width: 14, height: 1, data: new Uint8ClampedArray(56) };
  blendMargins(extended, sides(0, 0, 4, 0), (_x, _y, into) => into.fill(200));
  // The blending band is at least 2 pixels wide. The first new pixel is thus half paint, 100 of
  // 200, and the second is all paint.
  expect([9, 10, 11, 12].map(x => extended.data[4 * x])).toEqual([0, 100, 200, 200]);
});
