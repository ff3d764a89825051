import { expect, test } from 'vitest';
import { canvasPixels, SCALE } from '../../../test/documents/gallery';
import { WIDTH } from '../../../test/documents/parts';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createImage } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { decodedImage } from '../../core/render/decoded-images';
import type { ProcessInk } from '../../engines/color/icc/press-models';
import { inkDocument } from './plate-document';
import { platesUsed } from './plates-used';

test('gray pictures are printed on the plate of black alone, other ones in the inks of their colors', async () => {
  const doc = drawing(rectPath('below', 0, 0, 80, 40), createImage('gray', 40, 40), {
    ...createImage('blue', 40, 40, [1, 0, 0, 1, 40, 0]),
    id: 'blue',
  });
  for (const [id, color] of [
    ['gray', '#404040'],
    ['blue', '#4040c0'],
  ])
    doc.assets.set(id, { data: plainPicture(color) });
  const press = { convert: (rgb: ArrayLike<number>) => [...Array.from(rgb, light => 1 - light), 0] };
  const cyan = inkDocument(doc, 'c', press);
  // Requests all nodes before the images are decoded. The result must not be cached.
  for (const { id } of doc.nodes.values()) cyan.get(id);
  await expect.poll(() => decodedImage(doc, 'gray') && decodedImage(doc, 'blue')).toBeTruthy();
  const seen = (ink: ProcessInk) => {
    const { data } = canvasPixels(inkDocument(doc, ink, press) as Document);
    return [20, 60].map(x => [...data.subarray(4 * (20 * SCALE * WIDTH * SCALE + x * SCALE)).subarray(0, 3)]);
  };
  const white = [255, 255, 255];
  expect([seen('c'), seen('y')]).toEqual([
    [white, [64, 64, 64]],
    [white, [192, 192, 192]],
  ]);
  expect(seen('k')).toEqual([[64, 64, 64], white]);
  doc.transact('Delete', () => doc.removeAll(['blue', 'below']));
  expect([...platesUsed(doc, 'coatedWeb').process]).toEqual(['k']);
});

function plainPicture(color: string): string {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [40, 40];
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, 40, 40);
  return canvas.toDataURL();
}
