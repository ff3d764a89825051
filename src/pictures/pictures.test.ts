/*
 * Checks the arithmetic of crop boxes and mosaics without a browser. The crop cases pass plain
 * rectangles to pure functions. The mosaic cases go from grid to colors to nodes, and the last one
 * builds a group in a small document inside a transaction, as the builder requires.
 */
import { describe, expect, test } from 'vitest';
import { drawing } from '../../test/fixtures/drawing';
import { createImage } from '../core/document/create-node';
import type { PathNode } from '../core/document/node';
import { type CropHandle, clampCropRect, resizeCropRect, snapCropToPixels } from './crop/crop-box';
import { averageTileColors, buildObjectMosaic, squareTileRows } from './mosaic/mosaic-tiles';

describe('the crop box', () => {
  test('grows to whole pixels, and keeps at least one', () => {
    const size = { width: 1000, height: 500 };
    // `image` is the size of the frame in which the box is given, and `size` is the number of
    // pixels behind it.
    const pixels = (x: number, y: number, w: number, h: number, image = size) =>
      snapCropToPixels(image, size, { x, y, w, h }).pixels;
    // From 10.2 to 30.2 the box touches pixels 10 to 30, so both sides move outward and the width
    // becomes 21.
    expect(pixels(10.2, 0, 20, 10)).toEqual({ x: 10, y: 0, w: 21, h: 10 });
    expect(pixels(999.9, 499.9, 0, 0)).toEqual({ x: 999, y: 499, w: 1, h: 1 });
    // A frame of another size, whose thirds aren't round.
    expect(pixels(100, 0, 100, 50, { width: 300, height: 150 })).toMatchObject({ x: 333, w: 334 });
    // A box that sticks out is moved before it is shrunk: the width of 200 still fits at x = 800,
    // but the height of 900 is cut to 500.
    expect(clampCropRect({ x: 900, y: -5, w: 200, h: 900 }, size)).toEqual({ x: 800, y: 0, w: 200, h: 500 });
  });

  // The right side is at 50 and the bottom at 30; these stay fixed when the opposite handles move.
  // With a kept ratio the larger of the two scales wins: dragging `nw` to 0, 0 asks for 50 / 40
  // and 30 / 20, so 1.5 gives 60 by 30.
  const start = { x: 10, y: 10, w: 40, h: 20 };
  test.each<[CropHandle, [number, number], object, number[]]>([
    ['se', [90, 40], {}, [10, 10, 80, 30]],
    ['se', [90, 40], { keepRatio: true }, [10, 10, 80, 40]],
    ['nw', [0, 0], { keepRatio: true }, [-10, 0, 60, 30]],
    ['e', [60, 0], { fromCenter: true }, [0, 10, 60, 20]],
    // Beyond the other side.
    ['w', [70, 0], {}, [50, 10, 20, 20]],
  ])('%s to %j with %j', (handle, [x, y], keys, [left, top, w, h]) => {
    expect(resizeCropRect(start, handle, { x, y }, keys)).toEqual({ x: left, y: top, w, h });
  });
});

describe('a mosaic', () => {
  const grid = { cols: 20, width: 200, height: 100, gapX: 0, gapY: 0 };
  test('has square tiles and their mean colors on white', () => {
    // Tiles are 200 / 20 = 10 wide, and 100 / 10 gives 10 rows.
    expect(squareTileRows(grid)).toBe(10);
    // The third pixel is fully transparent and counts as white, so the lower row averages 255 and
    // 0 to 127.5.
    const data = Uint8ClampedArray.of(0, 0, 0, 255, 100, 0, 0, 255, 0, 0, 0, 0, 0, 0, 0, 255);
    expect(averageTileColors({ width: 2, height: 2, data }, 1, 2)).toEqual([
      { r: 50, g: 0, b: 0 },
      { r: 127.5, g: 127.5, b: 127.5 },
    ]);
  });

  test('lies above its picture, turned like it', () => {
    // This matrix turns by 90 degrees: a point x, y goes to 100 - y, x.
    const doc = drawing(createImage('photo', 20, 10, [0, 1, -1, 0, 100, 0], { id: 'i' }));
    const colors = [
      { r: 255, g: 0, b: 0 },
      { r: 0, g: 0, b: 255 },
    ];
    const size = { cols: 2, rows: 1, width: 20, height: 10, gapX: 2, gapY: 0 };
    const group = doc.transact('Mosaic', () => buildObjectMosaic(doc, 'i', colors, size))!;
    // Later children lie above earlier ones, so the group has to follow the image directly.
    expect(doc.get('layer')!.children).toEqual(['i', group.id]);
    const second = doc.get(group.children[1]) as PathNode;
    // Tiles are (20 - 2) / 2 = 9 wide, so the second starts at x = 11. Its corner 11, 0 lands on
    // 100, 11.
    expect(second.anchors.map(({ x, y }) => [x, y])).toEqual([
      [100, 11],
      [100, 20],
      [90, 20],
      [90, 11],
    ]);
    expect(second.fill).toMatchObject({ color: '#0000ff' });
  });
});
