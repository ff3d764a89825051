/*
 * Measures whether editing stays fast in large documents. One object is dragged in a document of
 * 100 and in one of 100,000, the bounds of a full layer are requested after one child has changed,
 * and unchanged live artwork is requested again and again. Each time is compared with another one
 * taken on the same machine, not with a fixed limit.
 */
import { it } from 'vitest';
import { sharedBounds } from '../src/core/bounds/node-bounds';
import { collectSubtree, transformSubtreePaints } from '../src/core/bounds/transform-nodes';
import { createGroup } from '../src/core/document/create-node';
import type { Document } from '../src/core/document/document';
import type { Node } from '../src/core/document/node';
import { Preferences } from '../src/core/document/preferences';
import { Editor } from '../src/core/editor/editor';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { generateLive } from '../src/core/live/generate-live';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { medianTime, report } from './measure';

/** Creates a document with `count` ellipses side by side on one layer. */
function ellipses(count: number): Document {
  const doc = drawing();
  const children: string[] = [];
  for (let i = 0; i < count; i++) {
    // Puts 300 ellipses in a row, 12 apart in both directions: number 301 starts at 12, 12.
    const anchors = ellipseAnchors((i % 300) * 12, Math.floor(i / 300) * 12, 10, 10);
    doc.nodes.set(`e${i}`, { ...rectPath(`e${i}`, 0, 0, 1, 1, { anchors }), parent: 'layer' } as Node);
    children.push(`e${i}`);
  }
  // The layer gets its complete list of children in one step at the end, so it isn't copied once
  // for each ellipse.
  doc.nodes.set('layer', { ...doc.get('layer')!, children } as Node);
  return doc;
}

/** Drags an object back and forth, including everything that the canvas requests on each move. */
function drag(doc: Document): () => void {
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['e0']);
  return () => {
    const tx = doc.begin('Move');
    // Collected once per drag, before the first move. The matrices below therefore hold the whole
    // distance from the start, not the step since the last move.
    const start = collectSubtree(doc, editor.topSelection());
    for (let i = 0; i < 100; i++) {
      transformSubtreePaints(doc, start, [1, 0, 0, 1, i, i]);
      editor.selectionFrame();
      editor.selectedNodes();
    }
    // Ends the transaction without committing it, so that the next run can begin its own.
    tx.cancel();
  };
}

it('editing', async () => {
  const [small, large] = [ellipses(100), ellipses(100_000)];
  const layerBounds = (doc: Document) => () => {
    // A copy with the same contents stands for a change, because the node in the map is now
    // another object. Without it, each run would ask about an unchanged layer.
    doc.nodes.set('e0', { ...doc.get('e0')! });
    sharedBounds(doc, doc.get('layer'), 'visual');
  };
  const live = drawing([
    createGroup([], { id: 'g', effects: [{ type: 'roundCorners', radius: 1 }] }),
    ...Array.from({ length: 10_000 }, (_, i) => rectPath(`p${i}`, i, 0, 5, 5)),
  ]);
  const group = live.get('g')!;
  // Plain rectangles whose right edges are joined in a simple loop. This shows what merely
  // visiting 100,000 objects costs.
  const bare = Array.from({ length: 100_000 }, (_, i) => ({ x: i, y: i, w: i, h: i }));
  report('Editing', [
    {
      name: 'drag one of 100,000 objects, against one of 100 (100 moves)',
      ms: await medianTime(drag(large)),
      baseline: await medianTime(drag(small)),
      bound: 2,
    },
    {
      name: 'bounds of a layer with 100,000 objects after one has changed, against joining as many rectangles',
      ms: await medianTime(layerBounds(large)),
      baseline: await medianTime(() => bare.reduce((sum, { x, w }) => Math.max(sum, x + w), 0)),
    },
    {
      name: 'ask 100,000 times for unchanged live artwork of 10,000 paths, against generating it once',
      ms: await medianTime(() => {
        // Passes the same group object each time, while the baseline passes a fresh copy on each
        // run, so that a result kept for the object itself can't serve it.
        for (let i = 0; i < 100_000; i++) generateLive(live, group);
      }),
      baseline: await medianTime(() => generateLive(live, { ...group })),
    },
  ]);
});
