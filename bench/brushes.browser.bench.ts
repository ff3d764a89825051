/*
 * Times three things for each default brush: generating the artwork of a stroke, a full pass over
 * 2,000 strokes, and frames that pan and zoom them. Stroke kinds are registered and the artwork
 * modules awaited before anything is mounted. A single pass over plain strokes is the baseline for
 * the full passes of all brushes.
 */
import { it } from 'vitest';
import { artworkReady } from '../src/base/artwork-modules';
import { DEFAULT_BRUSHES } from '../src/brushes/built-in/brush-libraries';
import { registerStrokeKinds } from '../src/brushes/stroke-kinds';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { fitCurves } from '../src/core/geometry/fit-curves';
import { generateLive } from '../src/core/live/generate-live';
import { addNodes, mountCanvas } from '../test/fixtures/canvas';
import { drawnByHand } from '../test/fixtures/hand-drawn';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

const [WIDTH, HEIGHT] = [1600, 1000];

/** Creates curls like those that a hand draws in half a second, side by side. */
function scribbles(count: number, extra: (i: number) => Partial<PathNode>): PathNode[] {
  return Array.from({ length: count }, (_, i) => {
    // Fifty curls to a row, 31 apart, with 24 between rows: 2,000 curls fill 40 rows, the last one
    // at 20 + 39 * 24 = 956, still on the canvas.
    const [x, y] = [20 + (i % 50) * 31, 20 + Math.floor(i / 50) * 24];
    const curl = (at: number) => [x + 40 * at + 12 * Math.sin(9 * at), y + 10 * Math.cos(9 * at)] as const;
    // The seed depends on the index alone, so plain and brushed strokes with the same index follow
    // the same points.
    const points = drawnByHand(curl, { samples: 60, seed: i + 1 });
    const style = { fill: null, stroke: { type: 'solid', color: '#203080' }, strokeWidth: 1 } as const;
    return createPath(fitCurves(points, 0.5), false, style, extra(i));
  });
}

function mounted(nodes: PathNode[]) {
  const doc = Document.create({ width: WIDTH, height: HEIGHT });
  addNodes(doc, ...nodes);
  return mountCanvas(doc, WIDTH, HEIGHT);
}

/** Measures a full pass until a pixel can be read. */
function fullPass({ renderer }: ReturnType<typeof mounted>): Promise<number> {
  return medianTime(() => {
    renderer.invalidateArt();
    renderer.overlayDirty = false;
    renderer.renderNow();
    renderer.actx.getImageData(0, 0, 1, 1);
  }, 5);
}

/** Measures a frame in which the view pans and zooms. */
function panned({ editor, renderer }: ReturnType<typeof mounted>): Promise<number> {
  // After slow passes, the canvas moves its last picture instead of drawing.
  renderer.lastRenderMs = 50;
  return medianTime(() => {
    // The view moves on with each run, so no frame can reuse the position of the one before.
    // Fifteen steps enlarge the zoom by a factor of about 1.16.
    editor.view.set({ panX: editor.view.panX + 5, panY: editor.view.panY + 3 });
    editor.view.zoomAt(editor.view.zoom * 1.01, 800, 500);
    editor.viewChanged();
    renderer.renderNow();
    renderer.actx.getImageData(0, 0, 1, 1);
  }, 15);
}

it('brushes', async () => {
  registerStrokeKinds();
  await artworkReady();
  const rows: Ratio[] = [];
  const plain = mounted(scribbles(2000, () => ({ strokeCap: 'round', strokeJoin: 'round' })));
  const plainPass = await fullPass(plain);
  // Just the number is needed from here on, so the plain canvas is gone before brushed ones are
  // measured.
  plain.unmount();
  for (const { id, name } of DEFAULT_BRUSHES) {
    const nodes = scribbles(2000, i => ({ brush: { id, seed: i } }));
    const brushed = mounted(nodes);
    const { doc } = brushed.editor;
    const start = performance.now();
    // A single stroke is short for the clock, so all 2,000 are timed together and the total is
    // divided by their number.
    for (const node of nodes) generateLive(doc, doc.get(node.id)!);
    const painting = (performance.now() - start) / nodes.length;
    // The arguments are evaluated in order: the full pass sees the initial view, and panning
    // changes the view and lastRenderMs only afterwards.
    rows.push(
      {
        name: `${name}: painting a stroke, against a frame`,
        ms: painting,
        baseline: onThisMachine(16),
        bound: 1,
      },
      { name: 'drawing 2,000, against plain ones', ms: await fullPass(brushed), baseline: plainPass },
      {
        name: 'panning and zooming them, against 8 ms',
        ms: await panned(brushed),
        baseline: onThisMachine(8),
        bound: 1,
      },
    );
    brushed.unmount();
  }
  report('Brushes', rows);
});
