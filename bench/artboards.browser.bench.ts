import { it } from 'vitest';
import { installArrangeFeatures } from '../src/arrangement/install';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { Node } from '../src/core/document/node';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { startHand } from '../test/fixtures/hand';
import { bestTime, medianTime, type Ratio, report } from './measure';

const BOARDS = 200;
const EACH = 100;
const SIDE = 70;
const FRAME = 1000 / 60;

/** Artboards in a grid of 20 columns, each with as many small shapes on it. */
function manyArtboards(): Document {
  const doc = Document.create({ width: SIDE, height: SIDE, artboards: BOARDS, columns: 20, spacing: 10 });
  const layer = doc.layers[0];
  const ids: string[] = [];
  for (const { x, y } of doc.artboards) {
    for (let i = 0; i < EACH; i++) {
      const [left, top] = [x + 5 + (i % 10) * 6, y + 5 + Math.floor(i / 10) * 6];
      const outline = i % 2 ? ellipseAnchors : roundedRectAnchors;
      const shape = createPath(outline(left, top, 5, 5), true);
      doc.nodes.set(shape.id, { ...shape, parent: layer.id });
      ids.push(shape.id);
    }
  }
  doc.nodes.set(layer.id, { ...layer, children: ids } as Node);
  return doc;
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('artboards', async () => {
  const rows: Ratio[] = [];
  const hand = await startHand(manyArtboards(), installArrangeFeatures);
  const { app, editor } = hand;
  app.openPanel('artboards');
  app.setTool('artboard');
  // The canvas learns from its first passes how long the drawing takes.
  for (let n = 0; n < 10; n++) await frame();

  const shown = async (name: string, move: (step: number) => void) => {
    let step = 0;
    const run = async () => {
      for (let n = 0; n < 30; n++) {
        move(step++);
        await frame();
      }
    };
    rows.push({ name: `30 frames ${name}`, ms: await medianTime(run, 5), baseline: 30 * FRAME, bound: 1.1 });
  };
  await shown('of panning', step => {
    editor.view.set({ panX: -(step % 60), panY: -(step % 40) });
    editor.viewChanged();
  });
  editor.view.set({ panX: 0, panY: 0 });
  editor.viewChanged();
  await new Promise(resolve => setTimeout(resolve, 500));

  hand.press([8, 8]);
  await shown('of dragging an artboard with its artwork', step =>
    hand.move([20 + (step % 100) * 3, 8 + step]),
  );
  hand.release([300, 100]);
  hand.press([SIDE + 20, 20]);
  hand.release([SIDE + 20, 20]);
  hand.press([2 * SIDE + 10, 35]);
  await shown('of resizing one', step => hand.move([2 * SIDE + 15 + (step % 100), 35]));
  hand.release([300, 100]);

  const panel = app.dock.panels.get('artboards')!;
  rows.push({
    name: 'the Artboards panel after a change',
    ms: await bestTime(() => {
      editor.setActiveArtboard((editor.activeArtboard + 7) % BOARDS);
      panel.update();
      return panel.el.offsetHeight;
    }),
    baseline: FRAME,
    bound: 1,
  });
  report(
    `${BOARDS} artboards with ${(BOARDS * EACH).toLocaleString('en')} objects, against display frames`,
    rows,
  );
  hand.close();
});
