import { afterAll, beforeAll, expect, test } from 'vitest';
import { canvasPicture, galleryDocument } from '../../test/documents/gallery';
import { documents } from '../../test/documents/live';
import { openApp } from '../../test/fixtures/open-app';
import { unlikePixels } from '../../test/fixtures/unlike-pixels';
import { installFeatures } from '../../test/fixtures/whole-program';
import { expandLiveNode } from '../core/live/expand-live';
import { isLiveNode } from '../core/live/live-kinds';
import type { App } from '../shell/app/app';

let app: App;
beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

const pixels = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);

test.each(Object.entries(documents))('%s look the same when all of them are expanded', async (_, nodes) => {
  const doc = await galleryDocument(nodes());
  const before = pixels(canvasPicture(doc));
  const expandAll = (id: string): void => {
    const node = doc.get(id)!;
    const top = isLiveNode(node) ? expandLiveNode(doc, id)! : node;
    for (const child of doc.get(top.id)!.children ?? []) expandAll(child);
  };
  doc.transact('Expand', () => expandAll('layer'));
  doc.walk(node => expect(isLiveNode(node), node.name).toBe(false));
  expect(unlikePixels(before, pixels(canvasPicture(doc)))).toBeLessThan(0.001);
});
