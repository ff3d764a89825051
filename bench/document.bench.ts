/*
 * Checks how the cost of document edits grows with the number of nodes. Updates are compared
 * between a small and a large document, the other edits mostly with the time for inserting as many
 * nodes. Several rows share the documents edited and crowded, so their runs restore the content
 * before they end. Drawing paths into crowded doesn't, and therefore comes last.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { medianTime, onThisMachine, report } from './measure';

const path = () => createPath([{ x: 0, y: 0, ix: 0, iy: 0, ox: 0, oy: 0 }], true);

function documentOf(count: number): Document {
  const doc = Document.create();
  const layer = doc.layers[0].id;
  // One transaction around the loop makes the filling a single undo step, however many nodes it
  // inserts.
  doc.transact('Fill', () => {
    for (let i = 0; i < count; i++) doc.insert(path(), layer);
  });
  return doc;
}

/**
 * Looks up the node first and returns the part to be timed. The name differs from one transaction
 * to the next, so each has a real change to record.
 */
const updates = (doc: Document) => {
  const [id] = doc.layers[0].children!;
  return () => {
    for (let i = 0; i < 20_000; i++) doc.transact('Name', () => doc.update(id, { name: `${i}` }));
  };
};

/** Draws paths one after another, each as its own undo step. */
function drawInto(doc: Document, count: number): void {
  const layer = doc.layers[0].id;
  for (let i = 0; i < count; i++) doc.transact('Path', () => doc.insert(path(), layer));
}

/** Returns every second object of a layer. */
const scattered = (doc: Document) => doc.layers[0].children!.filter((_, i) => i % 2);

it('document', async () => {
  const [small, large] = [documentOf(100), documentOf(100_000)];
  const insert = (count: number) => () => documentOf(count);
  // Filling is the only step of this document, so one undo empties the layer and one redo brings
  // all 10,000 nodes back.
  const edited = documentOf(10_000);
  const crowded = documentOf(50_000);
  // The unit for most baselines: inserting 50,000 nodes is taken as five times this.
  const inserting = await medianTime(insert(10_000));
  report('Document', [
    {
      name: 'update one of 100,000 nodes, against one of 100 (20,000 transactions)',
      ms: await medianTime(updates(large)),
      baseline: await medianTime(updates(small)),
      bound: 2,
    },
    {
      name: 'insert 40,000 nodes into one layer, against four times 10,000',
      ms: await medianTime(insert(40_000)),
      baseline: 4 * inserting,
      bound: 2,
    },
    {
      name: 'undo and redo inserting 10,000 nodes, against inserting them twice',
      ms: await medianTime(() => edited.undo() && edited.redo()),
      baseline: 2 * inserting,
      bound: 1,
    },
    {
      name: 'delete 10,000 nodes one by one and undo it, against inserting them twice',
      ms: await medianTime(() => {
        // The list is copied before it is reversed, so the document's own array keeps its order
        // and the loop doesn't depend on a list that shrinks.
        const ids = [...edited.layers[0].children!].reverse();
        edited.transact('Delete', () => ids.forEach(id => void edited.remove(id)));
        edited.undo();
      }),
      baseline: 2 * inserting,
      bound: 2,
    },
    {
      name: 'delete every second of 50,000 nodes and undo it, against inserting 50,000',
      ms: await medianTime(() => {
        // The undo that follows puts the 25,000 nodes back, so the next run and the next row again
        // find 50,000.
        crowded.transact('Delete', () => crowded.removeAll(scattered(crowded)));
        crowded.undo();
      }),
      baseline: 5 * inserting,
      bound: 1,
    },
    {
      name: 'move every second of 50,000 nodes to the top and undo it, against inserting 50,000',
      ms: await medianTime(() => {
        crowded.transact('Move', () => crowded.moveAll(scattered(crowded), crowded.layers[0].id));
        crowded.undo();
      }),
      baseline: 5 * inserting,
      bound: 1,
    },
    {
      name: 'draw 100 paths into a layer of 50,000, against 1 ms each',
      ms: await medianTime(() => drawInto(crowded, 100)),
      baseline: onThisMachine(100),
      bound: 1,
    },
  ]);
});
