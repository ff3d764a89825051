/*
 * Checks in a browser which assets get decoded, how linked ones are requested, and what is drawn
 * while a large photo is missing. The first `decodedImage` call only starts decoding, so the first
 * two tests call it once and then poll until the image is there.
 */
import { expect, it, vi } from 'vitest';
import { createImage } from '../document/create-node';
import { Document } from '../document/document';
import { decodedImage, imagesMissedBy } from './decoded-images';
import { drawImageNode } from './draw-image';
import type { DrawOptions } from './draw-options';
import picture from './pictures/gradients.png';
import { reduceFirst } from './small-pictures';

it('decodes pictures made of pixels, never SVG programs', async () => {
  const doc = Document.create();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  doc.assets.set('program', { data: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  doc.assets.set('pixels', { data: document.createElement('canvas').toDataURL() });
  // Asked for first, so that decoding it would have had time to finish while the test waits for
  // the pixels.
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
  // One lacks `external` and the other has an SVG type, so neither counts as linked.
  expect([decodedImage(doc, 'claimed'), decodedImage(doc, 'drawing')]).toEqual([null, null]);
});

it('shows large photos by reduced copies where these will do, and until the photos are there', async () => {
  const photo = new OffscreenCanvas(2400, 1200);
  const paint = photo.getContext('2d')!;
  paint.fillStyle = '#ff0000';
  paint.fillRect(0, 0, 2400, 1200);
  const asset = { data: 'data:image/png;base64,' };
  await reduceFirst(asset, photo.transferToImageBitmap());
  const doc = Document.create();
  doc.assets.set('photo', asset);
  const shown = (options: DrawOptions) => {
    const context = document.createElement('canvas').getContext('2d')!;
    const missed = imagesMissedBy(() => drawImageNode(context, doc, createImage('photo', 100, 50), options));
    // Reads the middle of the 100 by 50 image, where a blank canvas gives 0 for red.
    return { isRed: context.getImageData(50, 25, 1, 1).data[0] === 255, isWhole: !missed.loading.length };
  };
  expect(shown({ scale: 1 })).toEqual({ isRed: true, isWhole: true });
  // At scale 20 the image spans 2000 by 1000 pixels, so the photo itself is requested and a copy
  // fills in meanwhile.
  expect(shown({ scale: 20 })).toEqual({ isRed: true, isWhole: false });
  // Strict drawing leaves the place blank rather than use a copy.
  expect(shown({ scale: 1, strict: true }).isRed).toBe(false);
});
