import { beforeAll, expect, test } from 'vitest';
import { gradient, words } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { artworkReady } from '../../../base/artwork-modules';
import { seenArea } from './pictures-of-nodes';
import { writePdfDocument } from './write-pdf-document';

beforeAll(() => artworkReady());

test('a letter that becomes a picture covers nothing beside it', () => {
  const letter = words('o', 50, 50, {}, { fontSize: 10 });
  const cull = { x: 0, y: 0, w: 100, h: 100 };
  const area = seenArea(drawing(letter), { cull }, letter)!;
  expect(area.x).toBeGreaterThan(49);
  expect(Math.max(area.w, area.h)).toBeLessThan(9);
});

test('letters that become a picture blend with what lies beneath them', async () => {
  // The outlines of these letters aren't known.
  const text = words('Screen', 10, 50, { fill: gradient('linear'), blendMode: 'screen' });
  const { bytes } = await writePdfDocument(drawing(text), [{ x: 0, y: 0, w: 100, h: 100 }], {
    compress: false,
  });
  const file = new TextDecoder('latin1').decode(bytes);
  expect(file).toContain('/Subtype /Image');
  expect(file).toContain('/BM /Screen');
});
