/*
 * Checks the way from selected nodes to operands, from computed subpaths to new nodes, and from
 * these into the document. `documentWith` puts nodes into one layer, and its `names` reads their
 * current order from bottom to top, which shows where results landed. The later tests cover
 * timing: a result waits for an open transaction and is applied only if its source records are
 * still the same objects, and the cached operands are renewed after a change of selection or
 * document.
 */
import { expect, test } from 'vitest';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { solidFillKey } from '../../engines/geometry/pathfinder-operations';
import { cachedSelectedPathItems, editablePathItems, geomShapeOf, pathfinderLeaves } from './engine-shapes';
import {
  applyToUnchanged,
  groupItems,
  nodesFromSubpaths,
  recordsUnchanged,
  replaceNodes,
  snapshotRecords,
} from './results';

const anchors = [makeAnchor(0, 0), makeAnchor(10, 0), makeAnchor(10, 10)];
const path = (name: string) => createPath(anchors, true, {}, { name });

/** A document whose layer holds these nodes, each with its descendants. */
function documentWith(...items: [Node, ...Node[]][]) {
  const doc = Document.create();
  const layer = doc.layers[0].id;
  doc.transact('Make', () => {
    // The first node of a tuple becomes the parent of the rest, so an entry nests one level deep.
    // Inserting at infinity appends, which makes the order of the arguments the paint order.
    for (const [node, ...descendants] of items)
      doc.insert(
        node,
        layer,
        Number.POSITIVE_INFINITY,
        descendants.map(child => ({ ...child, parent: node.id })),
      );
  });
  const names = () => doc.children(layer).map(({ name }) => name);
  return { doc, layer, names };
}

test('operands are the paths and compounds under the selection, each once', () => {
  const [a, b, c, locked] = [path('a'), path('b'), path('c'), path('locked')];
  locked.locked = true;
  const compound = createCompound([a.id, b.id], { fill: null }, { name: 'compound', fillRule: 'evenodd' });
  const group = createGroup([c.id, locked.id], { name: 'group' });
  const { doc, layer } = documentWith([compound, a, b], [group, c, locked]);
  // `a` and `b` both lead to their compound path, which appears once. The group contributes `c`
  // but not its locked member, and the result follows paint order, not the order of the given ids.
  const leaves = pathfinderLeaves(doc, [group.id, b.id, a.id]);
  expect(leaves.map(({ name }) => name)).toEqual(['compound', 'c']);
  expect(geomShapeOf(doc, doc.get(compound.id)!)).toEqual({
    subpaths: [a, b].map(() => ({ anchors, closed: true })),
    filled: false,
    evenodd: true,
    string: false,
    key: -1,
  });
  expect(editablePathItems(doc)).toHaveLength(2);
  doc.transact('Lock', () => doc.update(layer, { locked: true }));
  expect(editablePathItems(doc)).toEqual([]);
  // A locked layer empties the editable items, yet a path named by its id is still found.
  expect(pathfinderLeaves(doc, [c.id])).toHaveLength(1);
});

test('subpaths become a path, a compound path or nothing', () => {
  const drawn = { anchors, closed: true };
  // A subpath with a single anchor draws nothing and is filtered out, which leaves no node to
  // build.
  expect(nodesFromSubpaths([{ anchors: anchors.slice(0, 1), closed: true }], {})).toBeNull();
  expect(nodesFromSubpaths([drawn], { opacity: 0.5 })?.node).toMatchObject({ type: 'path', opacity: 0.5 });
  const several = nodesFromSubpaths([drawn, drawn, drawn], { opacity: 0.5 })!;
  expect(several.node).toMatchObject({ type: 'compound', opacity: 0.5, fillRule: 'nonzero' });
  expect(several.node.children).toEqual(several.descendants.map(({ id }) => id));
  // The color is lowercased in the key, so fills that differ only in letter case match.
  expect(solidFillKey({ fill: { type: 'solid', color: '#AA00ff' } })).toBe('#aa00ff|1');
  expect(solidFillKey({ fill: null })).toBeNull();
});

test('results take the place of the old nodes, and emptied groups go', () => {
  const [a, b, c, d, e, inner] = ['a', 'b', 'c', 'd', 'e', 'inner'].map(path);
  const group = createGroup([inner.id], { name: 'group' });
  const { doc, names } = documentWith([a], [b], [c], [d], [e], [group, inner]);
  const built = ['x', 'y'].map(name => nodesFromSubpaths([{ anchors, closed: true }], {}, { name })!);
  const inserted = doc.transact('Replace', () => replaceNodes(doc, [b, d], built));
  // The default position is above `d`, at index 4. Two removed nodes lay below it, so the results
  // start at 4 - 2 = 2, after `a` and `c`.
  expect(names()).toEqual(['a', 'c', 'x', 'y', 'e', 'group']);
  // What named the old nodes finds the new ones.
  expect(inserted).toEqual([b.id, d.id]);
  const z = groupItems([nodesFromSubpaths([{ anchors, closed: true }], {})!], { name: 'z' });
  // The default position would be inside `group`, next to `inner`, and would keep that group from
  // becoming empty. At index 1 of the layer, the removal of `a` lowers the position to 0.
  doc.transact('Replace', () => replaceNodes(doc, [a, inner], [z], { parentId: doc.layers[0].id, index: 1 }));
  expect(names()).toEqual(['z', 'c', 'x', 'y', 'e']);
  // The new group took over the id of `a`, the first node removed, and holds one path.
  expect(doc.children(a.id)).toHaveLength(1);
});

test('results wait for an open change and are dropped when their sources are others by then', async () => {
  const [a, child] = [path('a'), path('child')];
  const compound = createCompound([child.id], {}, { name: 'compound' });
  const { doc, names } = documentWith([a], [compound, child]);
  // The snapshot also covers `child`, as a descendant of the compound path.
  const snapshot = snapshotRecords(doc, [a, compound]);
  const rename = (name: string) =>
    applyToUnchanged(doc, snapshot, 'Rename', () => doc.update(a.id, { name }));

  const dragged = doc.begin('Drag');
  doc.update(a.id, { name: 'dragged' });
  const late = rename('late');
  // Lets pending callbacks run, to show that the rename is really waiting and not merely late.
  await Promise.resolve();
  expect(names()[0]).toBe('dragged');
  // Canceling brings back the very records of the snapshot. They are compared by identity, so the
  // waiting rename goes ahead.
  dragged.cancel();
  expect(await late).toMatchObject({ name: 'late' });
  expect([names()[0], doc.undoLabel]).toEqual(['late', 'Rename']);

  doc.undo();
  expect(recordsUnchanged(doc, snapshot)).toBe(true);
  const committed = doc.begin('Edit');
  const dropped = rename('never');
  // Only a descendant changes here, and `a` itself is untouched, but that is enough to drop the
  // result.
  doc.update(child.id, { name: 'edited' });
  committed.commit();
  expect(await dropped).toBeNull();
  expect(names()[0]).toBe('a');
});

test('the operands of the selection are found anew only after a change', () => {
  const [a, b] = [path('a'), path('b')];
  const { doc } = documentWith([a], [b]);
  const editor = new Editor(doc, new Preferences(null));
  editor.select([a.id]);
  const items = cachedSelectedPathItems(editor);
  expect(items).toHaveLength(1);
  // `toBe` compares identity: without a change, the same array is returned and not an equal one.
  expect(cachedSelectedPathItems(editor)).toBe(items);
  editor.select([b.id], { add: true });
  expect(cachedSelectedPathItems(editor)).toHaveLength(2);
  // The selection stays the same here, so it is the document change alone that must renew the
  // cache.
  doc.transact('Hide', () => doc.update(b.id, { hidden: true }));
  expect(cachedSelectedPathItems(editor)).toHaveLength(1);
});
