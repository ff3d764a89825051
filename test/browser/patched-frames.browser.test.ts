/*
 * Checks that a canvas which updates itself as a slow scene shows the same as a second one that is
 * drawn in full each time. Both are mounted on the same document, so one edit reaches both, while
 * pans are set on each editor. After an edit, and again after its undo, the two pictures are
 * compared until they agree or the time runs out. The last test covers a move inside an isolated
 * group.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { transformNodes } from '../../src/core/bounds/transform-nodes';
import { createGroup } from '../../src/core/document/create-node';
import type { Document } from '../../src/core/document/document';
import type { Node } from '../../src/core/document/node';
import { translateMatrix } from '../../src/core/geometry/matrix';
import type { CanvasRenderer } from '../../src/core/render/screen/canvas-renderer';
import type { App } from '../../src/shell/app/app';
import { galleryDocument } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { mountCanvas } from '../fixtures/canvas';
import { drawing, rectPath } from '../fixtures/drawing';
import { openApp } from '../fixtures/open-app';
import { installFeatures } from '../fixtures/whole-program';

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/**
 * Four nodes with four edits, each compared before and after its undo, make at most 32
 * comparisons, however large the document is.
 */
const MOST_NODES = 4;

/** Each is undone before the next one. */
const edits: ((doc: Document, node: Node) => void)[] = [
  (doc, { id }) => transformNodes(doc, [id], translateMatrix(7, 5)),
  (doc, { id }) => doc.update(id, { opacity: 0.4 }),
  (doc, { id, parent }) => doc.move(id, parent!, 0),
  (doc, { id }) => doc.remove(id),
];

const pixels = ({ actx, art }: CanvasRenderer) => actx.getImageData(0, 0, art.width, art.height).data;

/** How many pixels look unlike those of a canvas that draws everything anew. */
function wrongPixels(renderer: CanvasRenderer, whole: CanvasRenderer): number {
  // This canvas is not invalidated, so it shows what it made of the changes by itself.
  // Invalidating it here would make the test pass without testing anything.
  renderer.renderNow();
  whole.invalidate();
  whole.renderNow();
  const [a, b] = [pixels(renderer), pixels(whole)];
  let count = 0;
  // Steps from pixel to pixel and compares red, green and blue. A pixel counts once, however many
  // of its channels differ.
  for (let i = 0; i < a.length; i += 4)
    if ([0, 1, 2].some(channel => Math.abs(a[i + channel] - b[i + channel]) > 40)) count++;
  return count;
}

test.each(gallery)('edits and pans show on a slow canvas as they are: %s', async (_, nodes) => {
  const doc = await galleryDocument(nodes());
  const canvases = [0, 1].map(() => mountCanvas(doc, WIDTH, HEIGHT));
  const [whole, { renderer, unmount }] = canvases;
  // The empty setter matters: the renderer may assign this property, and in a module an assignment
  // to a property with a getter alone throws.
  Object.defineProperty(renderer, 'slowScene', { get: () => true, set() {} });
  renderer.renderNow();
  const edited: Node[] = [];
  // Collected up front, because the edits below change the tree.
  doc.walk(node => void (node.type !== 'root' && node.type !== 'layer' && edited.push(node)));
  // Browsers smooth a few edges differently near the border of what they draw. Where a filter isn't finished yet, the two
  // canvases may show drafts of it that differ.
  const expectSame = () =>
    vi.waitFor(() => expect(wrongPixels(renderer, whole.renderer)).toBeLessThan(10), { timeout: 5000 });
  await expectSame();
  for (const { editor } of canvases) {
    editor.view.set({ panX: -11, panY: 7 });
    editor.viewChanged();
  }
  await expectSame();
  for (const node of edited.slice(0, MOST_NODES)) {
    for (const edit of edits) {
      const { canUndo } = doc;
      doc.transact('Edit', () => edit(doc, node));
      await expectSame();
      // An edit may change nothing, such as moving a node to index 0 when it is there already.
      // Then canUndo stays as it was, and there is no step to take back.
      if (doc.canUndo === canUndo) continue;
      doc.undo();
      await expectSame();
    }
  }
  unmount();
  whole.unmount();
});

const black = { type: 'solid', color: '#000000' } as const;

test('moves show in an isolated group whose layer is hidden', () => {
  const doc = drawing([createGroup([], { id: 'g' }), rectPath('a', 10, 10, 40, 40, { fill: black })]);
  const { renderer, editor, unmount } = mountCanvas(doc, WIDTH, HEIGHT);
  doc.transact('Hide', () => doc.update('layer', { hidden: true }));
  editor.isolation = 'g';
  Object.defineProperty(renderer, 'slowScene', { get: () => true, set() {} });
  renderer.renderNow();
  doc.transact('Move', () => transformNodes(doc, ['a'], translateMatrix(0, 80)));
  renderer.renderNow();
  const lightness = (y: number) => renderer.actx.getImageData(30, y, 1, 1).data[0];
  // The square covers y 10 to 50 before the move and 90 to 130 after it. At x 30, the point at y
  // 30 must have gone back to white and the one at y 110 must be black.
  expect([lightness(30), lightness(110)]).toEqual([255, 0]);
  unmount();
});
