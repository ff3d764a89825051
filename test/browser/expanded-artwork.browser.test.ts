import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Editor } from '../../src/core/editor/editor';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { imagesMissedBy } from '../../src/core/render/decoded-images';
import { expandAppearance } from '../../src/geometry/commands/expand-appearance';
import { outlineStroke } from '../../src/geometry/commands/outline-stroke';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, type Gallery, galleryDocument } from '../documents/gallery';
import { gallery } from '../documents/whole-gallery';
import { openApp } from '../fixtures/open-app';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/** Meshes become thousands of flat pieces, whose edges show a little. */
const APPROXIMATE = new Set(['gradient-meshes']);

test.each(gallery)('%s looks the same when its appearance is expanded', async (name, nodes) => {
  expect(await changeBy(nodes, expandAppearance)).toBeLessThan(APPROXIMATE.has(name) ? 0.1 : 0.001);
});

/** Artwork that another outline of what it is made from would upset. */
const LIVE = gallery.filter(([name]) => ['objects-on-path', 'paint-regions', 'repeats'].includes(name));

test.each(LIVE)('%s look the same when their strokes are outlined', async (_, nodes) => {
  expect(await changeBy(nodes, () => outlineStroke(app))).toBeLessThan(0.001);
});

/** The share of pixels that look different after all of a document was selected and changed. */
async function changeBy(nodes: Gallery[string], change: (editor: Editor) => Promise<unknown>) {
  const doc = await galleryDocument(nodes());
  const editor = app.addDocument(doc);
  editor.select(doc.get('layer')!.children!);
  const pixels = () => canvasPixels(doc);
  await artworkSettled(doc);
  const before = pixels();
  await change(editor);
  // Pictures that were made for it are still to be decoded.
  await Promise.all(imagesMissedBy(pixels).loading);
  return unlikePixels(before, pixels());
}
