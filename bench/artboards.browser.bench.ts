/*
 * Times panning, dragging and resizing artboards, and a panel update, on 200 artboards with 20,000
 * shapes, against one frame at 60 Hz. One document and one hand serve all measurements, so their
 * order counts: the view is panned first and then put back to zero, because the points of the
 * drags are worked out from the board layout alone. A canvas step changes the state and draws in
 * the same call, so its time leaves out the wait for the display.
 */
import { it } from 'vitest';
import { installArrangeFeatures } from '../src/arrangement/install';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { Node } from '../src/core/document/node';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { startHand } from '../test/fixtures/hand';
import { bestTime, medianTime, onThisMachine, type Ratio, report } from './measure';

const BOARDS = 200;
const EACH = 100;
const SIDE = 70;
const FRAME = 1000 / 60;

/** Creates a grid of artboards, 20 in a row, with the same number of small shapes on each. */
function manyArtboards(): Document {
  const doc = Document.create({ width: SIDE, height: SIDE, artboards: BOARDS, columns: 20, spacing: 10 });
  const layer = doc.layers[0];
  const ids: string[] = [];
  for (const { x, y } of doc.artboards) {
    for (let i = 0; i < EACH; i++) {
      // Ten shapes to a row, 6 apart, starting 5 inside the board: shape 99 begins at 5 + 9 * 6 =
      // 59 and ends at 64 in both directions, within the side of 70.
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
  app.setTool('artboard');
  // The first passes teach the canvas how long drawing takes.
  for (let n = 0; n < 10; n++) await frame();

  const canvas = app.views.get(editor)!;
  /** Measures the script time of a frame: a pointer move and drawing its effects. */
  const measure = async (name: string, move: (step: number) => void) => {
    let step = 0;
    const run = () => {
      move(step++);
      canvas.renderNow();
    };
    rows.push({ name, ms: await medianTime(run, 50), baseline: onThisMachine(FRAME), bound: 1 });
  };
  await measure('panning', step => {
    editor.view.set({ panX: -(step % 60), panY: -(step % 40) });
    editor.viewChanged();
  });
  editor.view.set({ panX: 0, panY: 0 });
  editor.viewChanged();
  // Slow artwork is drawn sharply only after the view has stopped moving.
  await new Promise(resolve => setTimeout(resolve, 500));
  // Boards repeat every 80 units, so column or row 2 has its middle at 2 * 80 + 35 = 195.
  const middle = (column: number) => column * (SIDE + 10) + SIDE / 2;
  const drag = async (name: string, [x, y]: readonly [number, number]) => {
    hand.press([x, y]);
    await measure(name, step => hand.move([x + 10 + (step % 100) * 3, y + (step % 30)]));
    hand.release([x, y]);
  };
  await drag('dragging an artboard with its artwork', [middle(2), middle(2)]);
  hand.click([middle(5), middle(5)]);
  // Half a side to the right of the middle is the right edge: 435 + 35 = 470.
  await drag('resizing an artboard', [middle(5) + SIDE / 2, middle(5)]);

  // The click on the canvas has closed the panel.
  app.openPanel('artboards');
  const panel = app.dock.panels.get('artboards')!;
  await frame();
  rows.push({
    name: 'the Artboards panel following a change',
    ms: await bestTime(() => {
      // Steps of 7 through 200 boards reach each one before any repeats, as the two numbers share
      // no factor.
      editor.setActiveArtboard((editor.activeArtboard + 7) % BOARDS);
      panel.update();
      // Reading the height forces a layout, which the time then includes.
      return panel.el.offsetHeight;
    }),
    baseline: onThisMachine(FRAME),
    bound: 1,
  });
  report(
    `${BOARDS} artboards with ${(BOARDS * EACH).toLocaleString('en')} objects, against a display frame`,
    rows,
  );
  hand.close();
});
