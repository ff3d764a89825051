import { expect, test } from 'vitest';
import { HEIGHT, WIDTH } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { createImage } from '../../../core/document/create-node';
import { preloadImages } from '../../../raster/preload-images';
import { writePdfDocument } from './write-pdf-document';

/** A picture of 7 by 600 pixels, whose last one may be clear. */
function picture(hasHole: boolean): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 7, height: 600 });
  const context = canvas.getContext('2d')!;
  context.fillRect(0, 0, 7, 600);
  if (hasHole) context.clearRect(6, 599, 1, 1);
  return canvas.toDataURL();
}

test('only pictures with holes are drawn anew where nothing may be transparent', async () => {
  for (const hasHole of [false, true]) {
    const doc = drawing(createImage('photo', 7, 600, [10, 0, 0, 0.1, 10, 10]));
    doc.assets.set('photo', { data: picture(hasHole), mime: 'image/png' });
    await preloadImages(doc);
    const page = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
    const options = { pdfx: 'x1a', compress: false, flatten: { balance: 75, ppi: 144 } } as const;
    const { bytes } = await writePdfDocument(doc, [page], options);
    const text = new TextDecoder('latin1').decode(bytes);
    expect(text.includes('/Width 7 /Height 600'), String(hasHole)).toBe(!hasHole);
    expect(text).not.toContain('/SMask ');
  }
});
