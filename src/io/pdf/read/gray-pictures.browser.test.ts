import { expect, onTestFinished, test } from 'vitest';
import { wrap } from '../../../base/plug';
import { colorConverter } from '../../../engines/paint/color';
import { preloadImages } from '../../../raster/preload-images';
import { writePdfDocument } from '../write/write-pdf-document';
import { importPdfPages } from './import-pages';
import { pdfFile, pdfStream } from './test-file';

const inks = [255, 191, 127, 0];
const BLACK = '<< /FunctionType 2 /Domain [0 1] /C0 [0 0 0 0] /C1 [0 0 0 1] /N 1 >>';

test.each([
  ['/DeviceGray', inks.map(ink => 255 - ink)],
  ['/DeviceCMYK', inks.flatMap(ink => [0, 0, 0, ink])],
  [`[/Separation /Black /DeviceCMYK ${BLACK}]`, inks],
])(
  '%s photos in black have as much black ink when a file for a press is written again',
  async (space, samples) => {
    const picture = `/Subtype /Image /Width 4 /Height 1 /ColorSpace ${space} /BitsPerComponent 8`;
    const file = pdfFile('0 1 0 0 k 50 50 9 9 re f q 4 0 0 1 10 10 cm /I Do Q', {
      resources: '/XObject << /I 10 0 R >>',
      objects: { 10: pdfStream(picture, String.fromCharCode(...samples)) },
    });
    // On screens, black ink is lighter than its amount.
    const end = wrap(colorConverter, 'toRgb', toRgb => ink => toRgb({ ...ink, k: 0.8 * ink.k }));
    onTestFinished(end);
    const doc = await importPdfPages(file);
    await preloadImages(doc);
    const page = { x: 0, y: 0, w: 200, h: 100 };
    const { bytes } = await writePdfDocument(doc, [page], { colorSpace: 'cmyk', compress: false });
    const isThere = bytes.some((_, i) => inks.every((ink, k) => Math.abs(bytes[i + k] - ink) <= 2));
    expect(isThere).toBe(true);
  },
);
