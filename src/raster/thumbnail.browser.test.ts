import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import type { Document } from '../core/document/document';
import { thumbnail, thumbnailInSlices } from './thumbnail';

const PAGE = { x: 0, y: 0, w: 500, h: 500 };

/** Thousands of overlapping squares, some of them half transparent. */
function crowd(): Document {
  const squares = Array.from({ length: 10_000 }, (_, i) => {
    const color = `#${((i * 98_317) % 0x1000000).toString(16).padStart(6, '0')}`;
    const look = { fill: { type: 'solid', color } as const, opacity: i % 3 ? 1 : 0.5 };
    return rectPath(`s${i}`, (i % 100) * 5.1, Math.floor(i / 100) * 5.1, 9, 9, look);
  });
  return drawing(...squares);
}

const pixels = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data;

it('a thumbnail drawn in slices looks as one drawn at once, also where the document changes meanwhile', async () => {
  const doc = crowd();
  expect(pixels(await thumbnailInSlices(doc, PAGE, 256))).toEqual(pixels(thumbnail(doc, PAGE, 256)));
  const before = pixels(thumbnail(doc, PAGE, 256));
  const changing = thumbnailInSlices(doc, PAGE, 256);
  doc.nodes.set('s0', { ...doc.nodes.get('s0')!, hidden: true });
  const after = pixels(await changing);
  expect(after).toEqual(pixels(thumbnail(doc, PAGE, 256)));
  expect(after).not.toEqual(before);
});
