/*
 * Times edits in a single layer of 50,000 paths: drawing one more, moving all of them, and undoing
 * the moves. The measurements share one document and run in the order of the report, as the undo
 * steps taken back last are those that moving() has left. The child table is requested once
 * beforehand, so its first build stays out of the times.
 */
import { expect, it, vi } from 'vitest';
import { transformNodes } from '../src/core/bounds/transform-nodes';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { childTable } from '../src/core/render/child-table';
import { medianTime, onThisMachine, report } from './measure';

const COUNT = 50_000;

/**
 * Paths stand 3 apart in rows of 250, so path 251 lies at (3, 3).
 */
const path = (i: number) => createPath(ellipseAnchors((i % 250) * 3, Math.floor(i / 250) * 3, 2, 2), true);

it('crowded layers', async () => {
  const doc = Document.create();
  const layer = doc.layers[0].id;
  const items = Array.from({ length: COUNT }, (_, i) => ({ node: path(i), descendants: [] }));
  doc.transact('Fill', () => doc.insertAll(items, layer));
  const look = () => childTable(doc, doc.get(layer)!);
  const moveAll = () =>
    doc.transact('Move', () => transformNodes(doc, doc.get(layer)!.children!, [1, 0, 0, 1, 0.1, 0]));
  // The yardstick for moving: new records and anchors for all paths, but no transformation and no
  // undo data.
  const copyAll = () =>
    doc.children(layer).map(node => ({
      ...node,
      anchors: (node as PathNode).anchors.map(anchor => ({ ...anchor })),
    }));
  /** Waits after each step until its undo data is compressed, as during a user's pauses. */
  const moving = async () => {
    const times: number[] = [];
    for (let i = 0; i < 9; i++) {
      const start = performance.now();
      moveAll();
      times.push(performance.now() - start);
      // The newest step is at -1, so this watches the one before it. In the first round that is a
      // step from before the moves. The time has already been taken, so waiting doesn't count.
      await vi.waitFor(() => expect(doc.undoStack.at(-2)!.weight).toBeDefined(), { timeout: 10_000 });
    }
    // Index 4 is the middle of the nine sorted times.
    return times.sort((a, b) => a - b)[4];
  };
  look();
  let drawn = 0;
  const copying = await medianTime(copyAll);
  report('Crowded layers', [
    {
      name: `draw a path into a layer of ${COUNT} and prepare the canvas for it, against 1 ms`,
      ms: await medianTime(() => {
        doc.transact('Path', () => doc.insert(path(drawn++), layer));
        look();
      }, 99),
      baseline: onThisMachine(1),
      bound: 1,
    },
    {
      name: `move all ${COUNT}, against copying their records`,
      ms: await moving(),
      baseline: copying,
    },
    {
      name: 'undo that, against the same',
      ms: await medianTime(() => doc.undo(), 5),
      baseline: copying,
    },
  ]);
});
