import { afterAll, beforeAll, expect, test } from 'vitest';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { imagesMissedBy } from '../../src/core/render/decoded-images';
import { expandAppearance } from '../../src/geometry/commands/expand-appearance';
import { installFeatures } from '../../src/install';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, galleryDocument } from '../documents/gallery';
import { gallery } from '../documents/whole-gallery';
import { openApp } from '../fixtures/open-app';
import { unlikePixels } from '../fixtures/unlike-pixels';

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/** Meshes become thousands of flat pieces, whose edges show a little. */
const APPROXIMATE = new Set(['gradient-meshes']);

test.each(gallery)('%s looks the same when its appearance is expanded', async (name, nodes) => {
  const doc = await galleryDocument(nodes());
  const editor = app.addDocument(doc);
  editor.select(doc.get('layer')!.children!);
  const pixels = () => canvasPixels(doc);
  await artworkSettled(doc);
  const before = pixels();
  await expandAppearance(editor);
  // Pictures that were made for it are still to be decoded.
  await Promise.all(imagesMissedBy(pixels).loading);
  expect(unlikePixels(before, pixels())).toBeLessThan(APPROXIMATE.has(name) ? 0.1 : 0.001);
});
