import { expect, test } from 'vitest';
import { BLACK, box, group, HEIGHT, WIDTH } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { createImage } from '../../../core/document/create-node';
import type { GroupNode } from '../../../core/document/node';
import { preloadImages } from '../../../raster/preload-images';
import type { PdfWriterOptions } from './pdf-writer-options';
import { writePdfDocument } from './write-pdf-document';

/** Returns a file with a black picture of 7 by 600 pixels. The callback can draw on it. */
async function written(
  options: PdfWriterOptions,
  draw?: (context: CanvasRenderingContext2D) => void,
  around: Partial<GroupNode> = {},
): Promise<string> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 7, height: 600 });
  const context = canvas.getContext('2d')!;
  context.fillRect(0, 0, 7, 600);
  draw?.(context);
  const photo = createImage('photo', 7, 600, [10, 0, 0, 0.1, 10, 10]);
  const doc = drawing(group(around, photo, box(90, 10, 20, 20, { fill: BLACK })));
  doc.assets.set('photo', { data: canvas.toDataURL(), mime: 'image/png' });
  await preloadImages(doc);
  const page = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  const { bytes } = await writePdfDocument(doc, [page], { compress: false, ...options });
  return new TextDecoder('latin1').decode(bytes);
}

const WHOLE = '/Width 7 /Height 600';

test('only pictures with holes are drawn anew where nothing may be transparent', async () => {
  const options = { pdfx: 'x1a', flatten: { balance: 75, ppi: 144 } } as const;
  const solid = await written(options);
  const holed = await written(options, context => context.clearRect(6, 599, 1, 1));
  expect([solid, holed].map(text => text.includes(WHOLE))).toEqual([true, false]);
  for (const text of [solid, holed]) expect(text).not.toContain('/SMask ');
});

test('black beside a photo stays black ink where light glows around both', async () => {
  const effects = [{ type: 'outerGlow', blur: 2, color: '#ffff00', mode: 'screen' }];
  const press = { colorSpace: 'cmyk', plainBlack: true } as const;
  expect(await written(press, undefined, { effects })).toContain('0 0 0 1 k');
});

test('bar codes and other pictures of two colors keep their sharp edges where photos get fewer pixels', async () => {
  const images = { downsample: 'bicubic', ppi: 1, above: 1, compression: 'auto' } as const;
  const paint = (...colors: string[]) =>
    written({ images }, context => {
      for (const [i, color] of colors.entries()) {
        context.fillStyle = color;
        context.fillRect(2 * i, 0, 1, 600);
      }
    });
  expect(await paint('#ffffff', '#ffffff')).toContain(WHOLE);
  expect(await paint('#ffffff', '#777777')).not.toContain(WHOLE);
});
