/*
 * Times how fast a gradient mesh is repainted while the view or the mesh itself changes. All cases
 * share one editor session with a single large mesh. Each run changes the view or the document,
 * draws at once and reads back a pixel, so that the painting itself is part of the time. The order
 * matters, since panning leaves the view at zoom 2 and it has to be reset before the drags.
 */
import { it } from 'vitest';
import { transformNodes } from '../src/core/bounds/transform-nodes';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { meshFromPath } from '../src/engines/mesh/mesh-from-path';
import { type MeshNode, makeMeshNode, translateMeshPoint } from '../src/engines/mesh/mesh-node';
import { installMesh } from '../src/live/mesh-tools/install';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const FRAME = 1000 / 60;
const COLORS = ['#f03e3e', '#f76707', '#fab005', '#ff8787'];

/** A mesh of 20 by 20 patches that fills the canvas. */
function largeMesh(): MeshNode {
  const { rows, cols, points } = meshFromPath(ellipseAnchors(20, 20, 1100, 650), { rows: 20, cols: 20 });
  // The factor 7 shares no divisor with the four colors, so neighbors in the list differ: k = 0,
  // 1, 2, 3 takes the colors 0, 3, 2, 1.
  const colored = points.map((point, k) => ({ ...point, c: COLORS[(k * 7) % COLORS.length] }));
  return makeMeshNode(rows, cols, colored, { id: 'mesh' });
}

it('gradient meshes', async () => {
  const rows: Ratio[] = [];
  const hand = await startHand(drawing(largeMesh()), installMesh);
  const { app, editor } = hand;
  const { doc, view } = editor;
  const canvas = app.views.get(editor)!;
  const shown = app.canvasHost.querySelector('canvas')!.getContext('2d')!;
  const draw = () => {
    canvas.invalidateArt();
    canvas.renderNow();
    // Reading a pixel waits until drawing has finished.
    shown.getImageData(0, 0, 1, 1);
  };
  const measure = async (name: string, run: () => unknown, bound?: number) =>
    rows.push({ name, ms: await bestTime(run), baseline: onThisMachine(FRAME), bound });
  let step = 0;
  await measure('another zoom: all of it is painted', () => {
    // The zoom goes 1.001, 1.002 and so on, and wraps to 1 at step 50, so two runs in a row never
    // have the same zoom.
    view.set({ zoom: 1 + (++step % 50) / 1000, panX: 0, panY: 0 });
    draw();
  });
  // The mesh is larger than the canvas, so that every step reveals more of it.
  step = 0;
  await measure(
    'a step of panning',
    () => {
      step++;
      view.set({ zoom: 2, panX: -8 * step, panY: -5 * step });
      draw();
    },
    1,
  );
  view.set({ zoom: 1, panX: 0, panY: 0 });
  await measure(
    "a step of a point's drag",
    () => {
      const { points } = doc.get('mesh') as MeshNode;
      // Alternates between 3 and -3, so the point is back after two runs and doesn't drift away
      // over the many repeats.
      const moved = translateMeshPoint(points[220], ++step % 2 ? 3 : -3, 0);
      doc.transact('Move', () => doc.update('mesh', { points: points.with(220, moved) }));
      draw();
    },
    2,
  );
  await measure(
    'a step of the drag of all of it',
    () => {
      doc.transact('Move', () => transformNodes(doc, ['mesh'], [1, 0, 0, 1, ++step % 2 ? 5 : -5, 0]));
      draw();
    },
    1,
  );
  hand.close();
  report('gradient meshes of 20 by 20 patches', rows);
});
