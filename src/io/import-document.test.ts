/*
 * Checks the two ways an import tree leaves the importer: as a document of its own, or as one
 * object to place in another. Both are fed hand-made trees of vertical lines, small enough for
 * parents, names and bounds to be read off. The joining of warnings into one text is checked as
 * well.
 */
import { expect, test } from 'vitest';
import { createGroup, createPath } from '../core/document/create-node';
import type { Node } from '../core/document/node';
import { documentFromImport, placeResultFromImport } from './import-document';
import type { ImportLayer, ImportTree } from './import-types';
import { warningText } from './report-warnings';

const line = (x: number) =>
  createPath(
    [0, 10].map(y => ({ x, y, ix: x, iy: y, ox: x, oy: y })),
    false,
  );

/**
 * Nodes go in without parents, as groups only list their children; setting the parents is left to
 * the functions under test.
 */
function tree(layers: ImportLayer[], nodes: Node[]): ImportTree {
  return {
    layers,
    nodes: new Map(nodes.map(node => [node.id, node])),
    assets: new Map([['img1', { data: 'data:,' }]]),
    artboard: { x: 5, y: 0, w: 30, h: 20 },
    warnings: ['A'],
  };
}

test('a tree opens as a document with its layers, page and pictures', () => {
  const [a, b] = [line(1), line(2)];
  const inner = createGroup([b.id]);
  const doc = documentFromImport({
    ...tree(
      [
        { name: 'Base', ids: [a.id] },
        { name: '', ids: [inner.id], hidden: true },
      ],
      [a, b, inner],
    ),
    name: 'Map',
    units: 'px',
  });
  const layers = doc.root.children.map(id => doc.get(id));
  expect(layers).toMatchObject([
    { name: 'Base', color: '#4f80ff', hidden: false, children: [a.id] },
    { name: 'Layer 2', color: '#ff4f4f', hidden: true },
  ]);
  // The parent comes from the children list of the group.
  expect(doc.get(b.id)!.parent).toBe(inner.id);
  expect(doc.artboards).toMatchObject([{ name: 'Artboard 1', x: 5, w: 30 }]);
  expect([doc.name, doc.root.units, doc.assets.size, doc.importWarnings]).toEqual(['Map', 'px', 1, ['A']]);
  // An empty tree still gets one layer.
  expect(documentFromImport(tree([], [])).root.children).toHaveLength(1);
});

test('a tree is placed as one object', () => {
  const [a, b] = [line(1), line(2)];
  const group = createGroup([a.id, b.id]);
  // The only object is already a group without a clip, so it becomes the root and no further group
  // is made.
  const whole = placeResultFromImport(tree([{ name: 'One', ids: [group.id] }], [a, b, group]));
  expect(whole.subtree!.nodes.map(node => [node.id, node.parent])).toEqual([
    [group.id, undefined],
    [a.id, group.id],
    [b.id, group.id],
  ]);
  // Measured from the lines at x = 1 and x = 2, not from the artboard.
  expect(whole.bounds).toEqual({ x: 1, y: 0, w: 1, h: 10 });
  const layers = placeResultFromImport(
    tree(
      [
        { name: 'One', ids: [a.id] },
        { name: 'Empty', ids: [] },
        { name: 'Two', ids: [b.id] },
      ],
      [a, b],
    ),
  );
  // In pre-order: the new root, then each layer's group before its line. The empty layer gets no
  // group.
  expect(layers.subtree!.nodes.map(node => node.name)).toEqual(['', 'One', '', 'Two', '']);
  expect(placeResultFromImport(tree([], [])).subtree).toBe(null);
});

test('notes are told once each', () => {
  expect(warningText(['A', 'B', 'A', 'C'])).toBe('A (2 more notes: B C)');
  expect(warningText(['A', 'B'])).toBe('A (1 more note: B)');
  expect(warningText([])).toBe('');
});
