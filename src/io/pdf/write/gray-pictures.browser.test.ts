import { expect, test } from 'vitest';
import { HEIGHT, WIDTH } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { createImage } from '../../../core/document/create-node';
import { preloadImages } from '../../../raster/preload-images';
import { encodeInkJpeg } from './encode-ink-jpeg';
import type { PdfWriterOptions } from './pdf-writer-options';
import { writePdfDocument } from './write-pdf-document';

function picture(...colors: string[]): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: colors.length, height: 1 });
  const context = canvas.getContext('2d')!;
  for (const [i, color] of colors.entries()) {
    context.fillStyle = color;
    context.fillRect(i, 0, 1, 1);
  }
  return canvas.toDataURL();
}

test.each([
  ['gray ones', ['#000000', '#666666'], /ColorSpace \d+ 0 R [^>]*>>\nstream\nÿ™\n/],
  ['those with holes', ['#000000', 'transparent'], /ColorSpace \d+ 0 R [^>]*SMask [^>]*>>\nstream\nÿÿ\n/],
  ['one colored pixel needs all inks', ['#000000', '#ff0000'], /DeviceCMYK [^>]*>>\nstream\n.{8}\n/s],
])('pictures for a press are printed in black ink alone: %s', async (_, colors, expected) => {
  const doc = drawing(createImage('photo', 2, 1, [10, 0, 0, 10, 10, 10]));
  doc.assets.set('photo', { data: picture(...colors), mime: 'image/png' });
  await preloadImages(doc);
  const options: PdfWriterOptions = { colorSpace: 'cmyk', compress: false };
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: WIDTH, h: HEIGHT }], options);
  const text = new TextDecoder('latin1').decode(bytes);
  expect(text).toMatch(expected);
  expect(text.includes('/Separation /Black')).toBe(!colors.includes('#ff0000'));
});

test('shades of gray are small as a JPEG, too', async () => {
  const [width, height] = [21, 13];
  const samples = Uint8Array.from({ length: width * height }, (_, i) => 10 * (i % width));
  const jpeg = await encodeInkJpeg({ width, height }, samples, 1);
  const image = await createImageBitmap(new Blob([jpeg], { type: 'image/jpeg' }));
  expect([image.width, image.height]).toEqual([width, height]);
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  for (const [i, value] of samples.entries()) expect(Math.abs(data[4 * i] - value)).toBeLessThan(3);
});
