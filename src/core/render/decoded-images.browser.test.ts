import { expect, it, vi } from 'vitest';
import { Document } from '../document/document';
import { decodedImage } from './decoded-images';
import picture from './pictures/gradients.png';

it('decodes pictures made of pixels, never SVG programs', async () => {
  const doc = Document.create();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  doc.assets.set('program', { data: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  doc.assets.set('pixels', { data: document.createElement('canvas').toDataURL() });
  decodedImage(doc, 'program');
  await vi.waitFor(() => expect(decodedImage(doc, 'pixels')).not.toBe(null));
  expect(decodedImage(doc, 'program')).toBe(null);
});

it('decodes linked pictures so that what shows them can still be read', async () => {
  const doc = Document.create();
  const data = new URL(picture, location.href).href;
  doc.assets.set('linked', { data, external: true, mime: 'image/png' });
  doc.assets.set('claimed', { data, mime: 'image/png' });
  doc.assets.set('drawing', { data, external: true, mime: 'image/svg+xml' });
  decodedImage(doc, 'linked');
  await vi.waitFor(() => expect(decodedImage(doc, 'linked')).toHaveProperty('crossOrigin', 'anonymous'));
  expect([decodedImage(doc, 'claimed'), decodedImage(doc, 'drawing')]).toEqual([null, null]);
});
