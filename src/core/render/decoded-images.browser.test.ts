import { expect, it, vi } from 'vitest';
import { Document } from '../document/document';
import { decodedImage } from './decoded-images';

it('decodes pictures made of pixels, never SVG programs', async () => {
  const doc = Document.create();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  doc.assets.set('program', { data: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  doc.assets.set('pixels', { data: document.createElement('canvas').toDataURL() });
  decodedImage(doc, 'program');
  await vi.waitFor(() => expect(decodedImage(doc, 'pixels')).not.toBe(null));
  expect(decodedImage(doc, 'program')).toBe(null);
});
