import { beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createCompound, createGroup, createLayer } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { GroupNode, PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { reverseAnchors, signedArea } from '../../core/geometry/curves';
import { identityMatrix, scaleMatrix } from '../../core/geometry/matrix';
import { makeEffect } from '../../core/live/effect-types';
import { type ArrangeMode, arrangeSelection, sendToCurrentLayer } from './arrange';
import { clipGroupPart, makeClippingMask, releaseClippingMask } from './clipping-mask';
import { makeCompoundPath, releaseCompoundPath } from './compound-path';
import { groupSelection, ungroupAll, ungroupSelection } from './grouping';
import { lockOrHideArtworkAbove, lockOrHideOthers, showAll, unlockAll } from './lock-and-hide';
import { selectAll, selectInverse, selectSibling } from './select-objects';
import { applySelectionTransform, rotateSelection, transformAgain } from './transform-selection';
import { createTrimMarks } from './trim-marks';

const red = { type: 'solid', color: '#ff0000' } as const;
const rect = (id: string, x = 0, extra: Partial<PathNode> = {}) => rectPath(id, x, 0, 10, 10, extra);
const group = (id: string, extra: Partial<GroupNode> = {}) => createGroup([], { id, ...extra });

let doc: Document;
let editor: Editor;

function open(...nodes: Parameters<typeof drawing>): void {
  doc = drawing(...nodes);
  editor = new Editor(doc, new Preferences(null));
}

/** The children of a node; new ones, whose ids nobody knows, as their type. */
const inside = (id = 'layer'): string[] =>
  doc.children(id).map(node => (node.id.length > 3 ? node.type : node.id));
const path = (id: string) => doc.get(id) as PathNode;
const steps = () => doc.undoStack.map(step => step.label);
const selected = () => editor.topSelection();

describe('groups', () => {
  test('a group stands where its topmost object stood, in whatever layer', () => {
    open(rect('a'), rect('b'), rect('c'));
    doc.transact('Layer', () => doc.insert(rect('d'), doc.addLayer().id));
    editor.select(['d', 'a']);
    groupSelection(editor);
    expect(inside()).toEqual(['b', 'c']);
    expect(inside(selected()[0])).toEqual(['a', 'd']);
    expect(doc.layerOf(selected()[0])).toBe(doc.layers[1]);
    ungroupSelection(editor);
    expect(selected()).toEqual(['a', 'd']);
    expect(steps()).toEqual(['Layer', 'Group', 'Ungroup']);
  });

  test('Ungroup All dissolves plain groups however deep and spares live ones', () => {
    open([
      group('g1'),
      rect('a'),
      [group('g2'), rect('b')],
      [group('l', { live: { kind: 'x' } }), rect('c')],
    ]);
    editor.select(['g1']);
    ungroupAll(editor);
    expect(inside()).toEqual(['a', 'b', 'l']);
    expect(selected()).toEqual(['a', 'b', 'l']);
  });

  test('what was hidden, locked or faded with its group stays so without it', () => {
    open([
      group('g1', { opacity: 0.5 }),
      [
        group('g2', { hidden: true }),
        rect('a', 0, { opacity: 0.8 }),
        [group('g3', { locked: true, opacity: 0.5 }), rect('b')],
      ],
    ]);
    editor.select(['g1']);
    ungroupAll(editor);
    expect(doc.children('layer')).toMatchObject([
      { id: 'a', hidden: true, locked: false, opacity: 0.4 },
      { id: 'b', hidden: true, locked: true, opacity: 0.25 },
    ]);
  });

  test('the blend mode and the opacity mask of a group go on in what it held', () => {
    const [outer, inner] = ['o', 'i'].map(id => ({
      art: { root: id, nodes: [rectPath(id, 0, 0, 9, 9)] },
      transform: scaleMatrix(2),
    }));
    open([
      group('g1', { blendMode: 'multiply', opacityMask: outer }),
      rect('a'),
      rect('b', 0, { blendMode: 'screen', opacityMask: inner }),
    ]);
    editor.select(['g1']);
    ungroupSelection(editor);
    expect(doc.children('layer')).toMatchObject([
      { id: 'a', blendMode: 'multiply', opacityMask: outer },
      { id: 'b', blendMode: 'screen', opacityMask: inner },
    ]);
  });

  test('a single object takes the effects of its group over; those of several go with it', () => {
    const shadow = { effects: [makeEffect('dropShadow')!] };
    open([group('g1', shadow), rect('a')], [group('g2', shadow), rect('b', 40), rect('c', 80)]);
    editor.select(['g1', 'g2']);
    ungroupSelection(editor);
    expect(doc.children('layer').map(({ effects }) => effects?.length ?? 0)).toEqual([1, 0, 0]);
  });

  test('members of a compound path are grouped with it', () => {
    open([createCompound([], {}, { id: 'c' }), rect('a'), rect('b')], rect('d'));
    editor.select(['a', 'b']);
    groupSelection(editor);
    expect(inside('c')).toEqual(['a', 'b']);
    expect(inside()).toEqual(['group', 'd']);
  });
});

describe('stacking', () => {
  test.each<[ArrangeMode, string]>([
    ['front', 'a d b c'],
    ['forward', 'a d b c'],
    ['backward', 'b c a d'],
    ['back', 'b c a d'],
  ])('%s moves neighbors together', (mode, order) => {
    open(rect('a'), rect('b'), rect('c'), rect('d'));
    editor.select(['b', 'c']);
    arrangeSelection(editor, mode);
    expect(inside().join(' ')).toBe(order);
    // Further it doesn't go, and nothing is left to undo.
    arrangeSelection(editor, mode);
    expect(steps()).toHaveLength(1);
  });
});

describe('clip groups', () => {
  const clipped = () => open([group('g', { clip: true }), rect('a'), rect('b'), rect('m')], rect('x'));

  test('the clipping path stays on top, whatever is arranged or moved in', () => {
    clipped();
    editor.select(['a']);
    arrangeSelection(editor, 'front');
    expect(inside('g')).toEqual(['b', 'a', 'm']);
    editor.select(['a', 'b']);
    groupSelection(editor);
    expect(inside('g')).toEqual(['group', 'm']);
  });

  test('all of it grouped is clipped as before; without its clipping path it clips no longer', () => {
    clipped();
    editor.select(['a', 'b', 'm']);
    groupSelection(editor);
    expect([path('g'), doc.get(selected()[0])]).toMatchObject([{ clip: false }, { clip: true }]);
    clipped();
    editor.select(['m']);
    sendToCurrentLayer(editor, 'layer');
    expect(inside()).toEqual(['g', 'x', 'm']);
    expect(doc.get('g')).toMatchObject({ clip: false, children: ['a', 'b'] });
  });

  test('of what clipped together, no part goes on alone', () => {
    for (const mask of [group('n'), createCompound([], {}, { id: 'n' })]) {
      open([group('g', { clip: true }), rect('a'), [mask, rect('b'), rect('c')]]);
      editor.select(['n']);
      if (mask.type === 'group') ungroupSelection(editor);
      else releaseCompoundPath(editor);
      expect(doc.get('g')).toMatchObject({ clip: false, children: ['a', 'b', 'c'] });
    }
  });

  test('making and releasing a mask', () => {
    const stack = [{ type: 'fill', fill: red }] as const;
    open(rect('a', 0, { fill: red }), rect('m', 5, { fill: red, appearance: [...stack] }));
    editor.select(['a']);
    expect(() => makeClippingMask(editor)).toThrow('Select at least two objects');
    editor.select(['m', 'a']);
    makeClippingMask(editor);
    const [id] = selected();
    expect(doc.get(id)).toMatchObject({ clip: true, children: ['a', 'm'] });
    expect([path('a').fill, path('m').fill, path('m').appearance]).toEqual([red, null, undefined]);
    expect(clipGroupPart(editor)).toEqual({ part: 'contents', ids: ['a'] });
    editor.select(['a']);
    expect(clipGroupPart(editor)).toEqual({ part: 'mask', ids: ['m'] });
    releaseClippingMask(editor);
    expect([inside(), selected()]).toEqual([
      ['a', 'm'],
      ['a', 'm'],
    ]);
    expect(steps()).toEqual(['Make Clipping Mask', 'Release Clipping Mask', 'Ungroup']);
  });
});

test('a compound path cuts out what lies inside, and gives its look to the paths that it releases', () => {
  const outer = rectPath('o', 0, 0, 100, 100, { shape: { kind: 'rect', cx: 50, cy: 50, w: 100, h: 100 } });
  const inner = rectPath('i', 10, 10, 20, 20, { fill: red, opacity: 0.5 });
  const turned = rectPath('t', 50, 50, 20, 20);
  open(outer, [group('g'), [group('h'), { ...turned, anchors: reverseAnchors(turned.anchors) }, inner]]);
  editor.select(['o', 'g']);
  makeCompoundPath(editor);
  const [id] = selected();
  expect([inside(), inside(id)]).toEqual([['compound'], ['o', 't', 'i']]);
  expect(['o', 't', 'i'].map(each => Math.sign(signedArea(path(each).anchors)))).toEqual([1, -1, -1]);
  expect(path('o').shape).toBeUndefined();
  doc.transact('Paint', () => doc.update(id, { fill: red, opacity: 0.5 }));
  releaseCompoundPath(editor);
  expect(inside()).toEqual(['o', 't', 'i']);
  expect(path('o')).toMatchObject({ fill: red, opacity: 0.5 });
});

test('the brush and the mask of the topmost path are those of the compound path, and all that comes out of it', () => {
  const [thick, thin] = [{ id: 'thick' }, { id: 'thin' }];
  const opacityMask = { art: { root: 'm', nodes: [rect('m')] }, transform: identityMatrix() };
  open(rect('a', 0, { brush: thin, overprintFill: true }), rect('b', 50, { brush: thick, opacityMask }));
  editor.select(['a', 'b']);
  makeCompoundPath(editor);
  const [id] = selected();
  expect(doc.get(id)).toMatchObject({ brush: thick, opacityMask });
  doc.transact('Take Off', () => doc.update(id, { brush: undefined, opacityMask: undefined }));
  releaseCompoundPath(editor);
  expect(
    [path('a'), path('b')].map(
      ({ brush, overprintFill, opacityMask }) => brush ?? overprintFill ?? opacityMask,
    ),
  ).toEqual([undefined, undefined]);
});

test('text flows around a whole compound path, and no longer around single paths of it', () => {
  const textWrap = { offset: 6, invert: false };
  open(rect('a', 0, { textWrap }), rect('b', 50, { textWrap }));
  editor.select(['a', 'b']);
  makeCompoundPath(editor);
  const wraps = () => [...selected(), 'a', 'b'].map(id => doc.get(id)?.textWrap);
  expect(wraps()).toEqual([textWrap, undefined, undefined]);
  releaseCompoundPath(editor);
  expect(wraps()).toEqual([1, 2, 3, 4].map(() => textWrap));
});

test('locking and hiding spares what holds the selection, and skips layers out of reach', () => {
  open([group('g'), rect('a'), rect('b')], rect('c', 5), rect('d', 500), rect('e', 5, { hidden: true }));
  editor.select(['a']);
  expect(lockOrHideArtworkAbove(editor, 'locked')).toBe(1);
  expect(['b', 'c', 'd', 'e'].map(id => !!doc.get(id)!.locked)).toEqual([false, true, false, false]);
  lockOrHideOthers(editor, 'locked');
  expect(['g', 'c', 'd', 'e'].map(id => !!doc.get(id)!.locked)).toEqual([false, true, true, true]);
  doc.transact('Lock', () => doc.update('layer', { locked: true }));
  unlockAll(editor);
  expect(steps()).not.toContain('Unlock All');
  doc.transact('Unlock', () => doc.update('layer', { locked: false }));
  unlockAll(editor);
  expect(selected()).toEqual(['c', 'd', 'e']);
});

describe('objects in a sublayer', () => {
  const layer = (id: string, extra = {}) => ({ ...createLayer(id), id, ...extra });
  const flagged = (flag: 'hidden' | 'locked') =>
    doc
      .descendants('layer')
      .filter(node => node[flag])
      .map(({ id }) => id);

  beforeEach(() => {
    const sealed = [layer('no', { locked: true }), rect('z')] as const;
    open(
      rect('a'),
      [layer('in'), rect('b'), [group('g'), rect('c')], [layer('low'), rect('d')]],
      [...sealed],
    );
  });

  test('are what All, Inverse, the next one and Group take, and not the sublayer', () => {
    selectAll(editor);
    expect(selected()).toEqual(['a', 'b', 'g', 'd']);
    groupSelection(editor);
    expect(inside(selected()[0])).toEqual(['a', 'b', 'g', 'd']);
    doc.undo();
    editor.select(['c', 'd']);
    selectInverse(editor);
    expect(selected()).toEqual(['a', 'b']);
    selectSibling(editor, 1);
    selectSibling(editor, 1);
    expect(selected()).toEqual(['d']);
    selectSibling(editor, 1);
    expect(selected()).toEqual(['d']);
  });

  test.each([
    ['hidden', showAll],
    ['locked', unlockAll],
  ] as const)('become %s with all others and all artwork above, and come back with all', (flag, takeBack) => {
    const before = flagged(flag);
    editor.select(['b']);
    lockOrHideOthers(editor, flag);
    expect(flagged(flag).filter(id => !before.includes(id))).toEqual(['a', 'g', 'd']);
    takeBack(editor);
    expect(flagged(flag)).toEqual(before);
    editor.select(['a']);
    expect(lockOrHideArtworkAbove(editor, flag)).toBe(3);
    takeBack(editor);
    expect(flagged(flag)).toEqual(before);
  });
});

test('trim marks keep away from the corners of what they mark', () => {
  open(rect('a', 100));
  editor.select(['a']);
  const id = createTrimMarks(editor)!;
  const ends = doc
    .children(id)
    .map(node => (node as PathNode).anchors.map(({ x, y }) => `${x},${y}`).join(' '));
  expect(ends).toHaveLength(8);
  expect(ends.slice(0, 2)).toEqual(['94,0 76,0', '100,-6 100,-24']);
  expect(ends.at(-1)).toBe('110,16 110,34');
});

test('Transform Again goes about the middle of what is selected now, or about the point that somebody set', () => {
  open(rect('a'), rect('b', 100));
  const box = (id: string) => Object.values(editor.nodeBounds(id)!).map(Math.round);
  editor.select(['a']);
  rotateSelection(editor, 90);
  applySelectionTransform(editor, 'Scale', scaleMatrix(2, 2, 5, 5));
  editor.select(['b']);
  transformAgain(editor);
  expect(box('b')).toEqual([95, -5, 20, 20]);
  applySelectionTransform(editor, 'Scale', scaleMatrix(2, 2, 95, -5));
  editor.select(['a']);
  transformAgain(editor);
  expect(box('a')).toEqual([-105, -5, 40, 40]);
});
