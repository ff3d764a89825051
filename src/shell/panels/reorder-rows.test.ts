/*
 * Drops rows of a small document on one another with dropOnRow and checks the resulting tree. Each
 * table case opens a fresh document, makes one drop and compares the children of five containers
 * with START, overlaid with the changes the case names, so a stray move in another container fails
 * too. Child lists run from back to front: the last id is the topmost. The last test makes two
 * drops in a row on one document to check what happens to the containers that nodes leave.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createLayer } from '../../core/document/create-node';
import type { Node } from '../../core/document/node';
import { type DropPosition, dropOnRow } from './reorder-rows';

const shape = (id: string) => rectPath(id, 0, 0, 10, 10);

/** Layer "layer" with a, a group (b, c), a clip group (d, e, mask) and f, below layer "top" with t. */
function open() {
  const group = createGroup([], { id: 'group' });
  const clip = createGroup([], { id: 'clip', clip: true });
  // In each nested list the first entry is the container and the rest are its children, so "mask",
  // the last and topmost child, is the clipping path of "clip".
  const doc = drawing(
    shape('a'),
    [group, shape('b'), shape('c')],
    [clip, shape('d'), shape('e'), shape('mask')],
    shape('f'),
  );
  // The label of this step is what undoLabel returns until a drop records a step of its own.
  doc.transact('Layer', () => {
    doc.insert({ ...createLayer('Top'), id: 'top' } as Node, 'root');
    doc.insert(shape('t'), 'top');
  });
  return doc;
}

const START = {
  root: 'layer top',
  layer: 'a group clip f',
  group: 'b c',
  clip: 'd e mask',
  top: 't',
};

// Traced for "f a" above "b": the ids are sorted to a, f; "a" goes to index 1, giving "b a c", and
// "f" then goes above "a", giving "b a f c". Into "clip", the endless index is cut to 2, just
// below "mask", giving "d e a mask".
test.each<
  [what: string, ids: string, target: string, DropPosition, changed: Partial<typeof START>, open?: string]
>([
  ['above a row is in front of it', 'a', 'f', 'above', { layer: 'group clip f a' }],
  ['below a row is behind it', 'f', 'group', 'below', { layer: 'a f group clip' }],
  ['several keep their order', 'f a', 'b', 'above', { layer: 'group clip', group: 'b a f c' }],
  ['into a group is on top of it', 'a', 'group', 'into', { layer: 'group clip f', group: 'b c a' }],
  [
    'below an open group is into it',
    'a',
    'group',
    'below',
    { layer: 'group clip f', group: 'b c a' },
    'group',
  ],
  ['into a clip group is below its path', 'a', 'clip', 'into', { layer: 'group clip f', clip: 'd e a mask' }],
  [
    'above the clipping path is below it',
    'a',
    'mask',
    'above',
    { layer: 'group clip f', clip: 'd e a mask' },
  ],
  ['the clipping path stays on top', 'mask', 'd', 'below', {}],
  ['an object beside a layer goes into it', 'a', 'top', 'below', { layer: 'group clip f', top: 'a t' }],
  ['a layer goes into a layer', 'top', 'layer', 'into', { root: 'layer', layer: 'a group clip f top' }],
  ['a layer never goes into a group', 'top', 'group', 'into', {}],
  ['nor beside what a group holds', 'top', 'b', 'above', {}],
  ['nothing goes into itself', 'group', 'b', 'above', {}],
])('dropping: %s', (_what, ids, target, position, changed, opened) => {
  const doc = open();
  dropOnRow(doc, ids.split(' '), target, position, { isOpen: id => id === opened });
  const now = Object.fromEntries(Object.keys(START).map(id => [id, doc.get(id)?.children?.join(' ')]));
  expect(now).toEqual({ ...START, ...changed });
  // A refused or pointless drop must leave no undo step, so the label from open() is still there.
  expect(doc.undoLabel).toBe(Object.keys(changed).length ? 'Reorder' : 'Layer');
});

test('an emptied group goes, and a group that loses its clipping path shows everything', () => {
  const doc = open();
  dropOnRow(doc, ['b', 'c'], 'a', 'above', { isOpen: () => false });
  expect(doc.get('layer')!.children).toEqual(['a', 'b', 'c', 'clip', 'f']);
  // Taking "mask" out of "clip" must also switch off the group's clip flag; otherwise "e" would
  // become the clipping path.
  dropOnRow(doc, ['mask'], 'f', 'above', { isOpen: () => false });
  expect(doc.get('clip')).toMatchObject({ clip: false, children: ['d', 'e'] });
});
