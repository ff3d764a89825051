/*
 * Runs copy, cut, delete and paste together on small drawings, since they share one clipboard and
 * have to agree on what a partial selection covers. Paths lie on a level line with numbered
 * anchors, so a piece can be compared as a string of digits. The later tests cover where pasted
 * objects land, which layer takes them, and when they keep their ids.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createCompound, createGroup, createImage, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { cutWidths } from '../../engines/brushes/cut-stroke';
import { clipboardHooks, clipboardStore } from './clipboard-hooks';
import { copySelection } from './copy-selection';
import { deleteSelection } from './delete-selection';
import { pasteClipboard } from './paste-clipboard';
import { pieceHooks } from './path-pieces';

/** A path through points on a level line, one every 10 points. */
const line = (id: string, count: number, closed = false) =>
  createPath(
    Array.from({ length: count }, (_, i) => makeAnchor(10 * i, 0, 10 * i - 3, 0, 10 * i + 3, 0)),
    closed,
    {},
    { id },
  );

/**
 * The view size matters to the paste tests: its middle is at (100, 50).
 */
const edit = (doc: Document) => {
  const editor = new Editor(doc, new Preferences(null));
  editor.view.set({ width: 200, height: 100 });
  return editor;
};
/** The anchors of every path in a document, as their numbers on the line. */
const runs = (nodes: Iterable<Node>) =>
  [...nodes].flatMap(node =>
    node.type === 'path' ? node.anchors.map(({ x }) => x / 10).join('') + (node.closed ? ' closed' : '') : [],
  );
const copied = () => runs(clipboardStore.data!.items.flatMap(item => item.nodes));

// The clipboard belongs to the module, not to an editor, so without this a test could paste what
// an earlier one copied.
beforeEach(() => {
  clipboardStore.data = null;
});
// The hooks are shared as well. The one that doubles pasted items would otherwise affect the tests
// after it.
afterEach(() => {
  clipboardHooks.length = 0;
});

describe('parts of paths', () => {
  // Columns: name, path with its selected anchors, expected copy, expected remainder. A selected
  // anchor takes the segments on both sides. Anchor 3 of 0123 takes 23 and leaves 012, whereas
  // anchor 1 of 012 takes everything, as no segment remains.
  test.each<[string, { count: number; closed?: boolean; anchors: number[] }, string[], string[]]>([
    ['the segments at two anchors of an open path', { count: 5, anchors: [1, 3] }, ['01234'], []],
    ['one end', { count: 4, anchors: [3] }, ['23'], ['012']],
    ['the middle of three', { count: 3, anchors: [1] }, ['012'], []],
    ['all but one of a closed path', { count: 4, closed: true, anchors: [0, 1, 2] }, ['0123 closed'], []],
    ['a corner of a closed path', { count: 5, closed: true, anchors: [0] }, ['401'], ['1234']],
  ])('%s', (_name, { count, closed, anchors }, copy, left) => {
    const doc = drawing([createGroup([], { id: 'g' }), line('p', count, closed)]);
    const editor = edit(doc);
    editor.selectAnchors('p', anchors);
    expect(copySelection(editor)).toBe(true);
    expect(copied()).toEqual(copy);
    // Copying alone must leave the document as it was.
    expect(runs(doc.nodes.values())).toEqual([`${'01234'.slice(0, count)}${closed ? ' closed' : ''}`]);
    deleteSelection(editor);
    expect(runs(doc.nodes.values())).toEqual(left);
    // A group that this has emptied goes as well.
    expect(doc.has('g')).toBe(left.length > 0);
  });

  test('a clicked segment opens a closed path, which stays the same one, and breaks an open one', () => {
    const doc = drawing(line('c', 4, true), line('o', 4));
    const editor = edit(doc);
    for (const id of ['c', 'o']) {
      editor.selectAnchors(id, [1, 2]);
      const set = editor.anchors.get(id)!;
      // Narrows the selection to the segment between anchors 1 and 2. The two anchors alone would
      // bring in the neighbouring segments too.
      editor.segment = { id, index: 1, node: doc.get(id)!, set };
      copySelection(editor);
      expect(copied()).toEqual(['12']);
      deleteSelection(editor);
    }
    // The closed path keeps its id but now starts at anchor 2. Its incoming handle moves from 17
    // to the anchor at 20, because the segment it shaped is gone, and the outgoing one stays at
    // 23.
    expect((doc.get('c') as PathNode).anchors[0]).toMatchObject({ x: 20, ix: 20, ox: 23 });
    expect(runs(doc.nodes.values())).toEqual(['2301', '01', '23']);
  });

  test('what is copied and what is left are as wide as they were', () => {
    const end = plug(pieceHooks, cutWidths);
    // The width falls evenly from 100 percent to 0 along five anchors. The cut at anchor 3 lies at
    // three quarters of the length, so both pieces have 25 percent there.
    const widthProfile = [0, 1].map(t => ({ t, l: 1 - t, r: 1 - t }));
    const editor = edit(drawing({ ...line('p', 5), widthProfile }));
    const widths = ({ widthProfile = [] }: Node) => widthProfile.map(({ l }) => Math.round(l * 100));
    editor.selectAnchors('p', [4]);
    copySelection(editor, { cut: true });
    expect(clipboardStore.data!.items.map(({ nodes }) => widths(nodes[0]))).toEqual([[25, 0]]);
    expect(editor.doc.leaves().map(widths)).toEqual([[100, 25]]);
    end();
  });

  // An empty anchor set differs from selecting the whole path: it yields nothing to copy or
  // delete.
  test('a path that was caught by none of its parts is neither copied nor deleted', () => {
    const editor = edit(drawing(line('p', 3)));
    editor.selectAnchors('p', []);
    expect(copySelection(editor)).toBe(false);
    deleteSelection(editor);
    expect(editor.doc.has('p')).toBe(true);
  });
});

test('deleting the clipping path shows all that it clipped', () => {
  const editor = edit(drawing([createGroup([], { id: 'g', clip: true }), line('a', 2), line('m', 2)]));
  editor.select(['m']);
  copySelection(editor, { cut: true });
  // The clipping path is the last child, so if the group went on clipping, a would take over that
  // role.
  expect(editor.doc.get('g')).toMatchObject({ clip: false, children: ['a'] });
  expect(editor.doc.undoLabel).toBe('Cut');
});

test('a member of a compound path is copied with the look that it had there', () => {
  const fill = { type: 'solid', color: '#123456' } as const;
  // The fill belongs to the compound path, so the copied member has to receive it to look the same
  // on its own.
  const editor = edit(drawing([createCompound([], { fill }, { id: 'c' }), line('a', 2), line('b', 2)]));
  editor.select(['a']);
  copySelection(editor);
  pasteClipboard(editor, 'place');
  expect(editor.selectedNodes()[0]).toMatchObject({ type: 'path', parent: 'layer', fill });
});

describe('pasting', () => {
  let editor: Editor;
  // Pasted objects get new ids but keep their names, so copies show up as A and C, and the unnamed
  // b by its id.
  const order = () => editor.doc.children('layer').map(node => node.name || node.id);
  const place = () => editor.nodeBounds(editor.topSelection()[0]);

  beforeEach(() => {
    editor = edit(
      drawing(rectPath('a', 0, 0, 10, 10), rectPath('b', 20, 0, 10, 10), rectPath('c', 40, 0, 10, 10)),
    );
    editor.doc.transact('Name', () => {
      for (const id of ['a', 'c']) editor.doc.update(id, { name: id.toUpperCase() });
    });
    editor.select(['a', 'c']);
    copySelection(editor);
  });

  test('goes into the middle of the view, to its old place, or next to the selection', () => {
    pasteClipboard(editor);
    // The copied objects span 50 by 10 with their centre at (25, 5). Moving that to (100, 50)
    // shifts them by 75 and 45.
    expect([order(), place()]).toEqual([['A', 'b', 'C', 'A', 'C'], { x: 75, y: 45, w: 10, h: 10 }]);
    editor.doc.undo();
    editor.select(['b']);
    pasteClipboard(editor, 'front');
    // The copies land directly above b at their old coordinates. With 'back' they go directly
    // below b, or to the bottom of the layer when nothing is selected.
    expect([order(), place()]).toEqual([['A', 'b', 'A', 'C', 'C'], { x: 0, y: 0, w: 10, h: 10 }]);
    editor.doc.undo();
    editor.select(['b']);
    pasteClipboard(editor, 'back');
    expect(order()).toEqual(['A', 'A', 'C', 'b', 'C']);
    editor.doc.undo();
    editor.clearSelection();
    pasteClipboard(editor, 'back');
    expect(order()).toEqual(['A', 'C', 'A', 'b', 'C']);
  });

  test('reaches every artboard at the same place', () => {
    const board = editor.doc.artboards[0];
    // The second artboard is a copy of the first at (700, 50), so the object at x 40 must also
    // appear at x 740.
    editor.doc.transact('Artboards', () =>
      editor.doc.updateRoot({ artboards: [board, { ...board, id: 'two', x: 700, y: 50 }] }),
    );
    pasteClipboard(editor, 'all');
    const boxes = editor.topSelection().map(id => editor.nodeBounds(id)!);
    expect(boxes.map(({ x, y }) => [x, y])).toEqual([
      [0, 0],
      [40, 0],
      [700, 50],
      [740, 50],
    ]);
  });

  test('avoids locked layers, and inserts nothing when there is no other', () => {
    const { doc } = editor;
    const free = doc.transact('Layers', () => {
      doc.update('layer', { locked: true });
      return doc.addLayer().id;
    });
    editor.activeLayerId = 'layer';
    pasteClipboard(editor, 'place');
    // The active layer is locked, so both objects go to the free one.
    expect(doc.children(free)).toHaveLength(2);
    doc.transact('Hide', () => doc.update(free, { hidden: true }));
    editor.activeLayerId = 'layer';
    const before = doc.nodes.size;
    expect(() => pasteClipboard(editor)).toThrow('All layers are locked or hidden.');
    // The failed paste must neither add nodes nor leave a transaction open.
    expect([doc.nodes.size, doc.tx]).toEqual([before, null]);
    editor.activeLayerId = free;
    expect(() => pasteClipboard(editor)).toThrow('The target layer is locked or hidden.');
  });
});

test('another document gets every picture that the copy needs, and what features make of the copy', () => {
  const source = edit(drawing(createImage('photo', 10, 10, undefined, { id: 'i' })));
  for (const id of ['photo', 'unused']) source.doc.assets.set(id, { data: `data:,${id}` });
  // Doubles the items in a new object, so the stored clipboard data stays unchanged. The same
  // source ids then occur twice, yet two separate objects must result.
  clipboardHooks.push({ paste: (_, data) => ({ ...data, items: [...data.items, ...data.items] }) });
  source.select(['i']);
  copySelection(source);
  const target = edit(drawing());
  pasteClipboard(target);
  // The asset that no copied object refers to stays behind.
  expect([...target.doc.assets.keys()]).toEqual(['photo']);
  expect(target.topSelection()).toHaveLength(2);
});

test('what is cut comes back as the same objects, once and only while they are gone', () => {
  const doc = drawing(
    [createGroup([], { id: 'g' }), rectPath('a', 0, 0, 10, 10)],
    rectPath('b', 20, 0, 10, 10),
  );
  const editor = edit(doc);
  editor.select(['g']);
  copySelection(editor, { cut: true });
  pasteClipboard(editor, 'front');
  expect(editor.topSelection()).toEqual(['g']);
  expect(doc.get('g')!.children).toEqual(['a']);
  // The group is back in the document by now, so a second paste with the same ids would collide.
  pasteClipboard(editor, 'front');
  expect(editor.topSelection()).not.toEqual(['g']);
  // These are a, b and the second copy of a.
  expect([...doc.nodes.values()].filter(({ type }) => type === 'path')).toHaveLength(3);
  // Undoes both pastes and the cut, which brings back the original group.
  for (let steps = 3; steps; steps--) doc.undo();
  expect(doc.get('g')!.children).toEqual(['a']);
  // A copy is something new, even where its original was deleted since.
  editor.select(['b']);
  copySelection(editor);
  deleteSelection(editor);
  pasteClipboard(editor);
  expect(doc.has('b')).toBe(false);
});
