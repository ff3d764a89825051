/*
 * Drives the Direct Selection, Group Selection and Lasso tools with simulated pointer input and
 * checks the selection, the document and the undo steps that result. Before each test, a fresh
 * drawing is opened with a live rectangle, a wavy path and a leaf inside two nested groups. A test
 * then clicks or drags at document coordinates and reads nodes back from the editor. The steps
 * within a test build on each other, since each starts from the selection and geometry that the
 * previous one left.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup, createImage, createPath, createText } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { cubicPoint, segmentAt } from '../../core/geometry/curves';
import { segmentHits, selectedSegment } from '../../editing/gestures/segment-selection';

let hand: Hand;

/** A wave: corner, smooth anchor in the middle, corner. */
const WAVE = [
  { x: 100, y: 300, ix: 100, iy: 300, ox: 100, oy: 250 },
  { x: 200, y: 300, ix: 200, iy: 350, ox: 200, oy: 250 },
  { x: 300, y: 300, ix: 300, iy: 300, ox: 300, oy: 300 },
];

beforeEach(async () => {
  hand = await startHand(
    drawing(
      rectPath('a', 100, 100, 100, 50, { shape: { kind: 'rect', cx: 150, cy: 125, w: 100, h: 50 } }),
      createPath(WAVE, false, { fill: null }, { id: 'wave' }),
      [
        createGroup([], { id: 'outer' }),
        [createGroup([], { id: 'inner' }), rectPath('leaf', 400, 100, 50, 50)],
      ],
    ),
  );
  // With guides and point snapping off, a drag moves by exactly the pointer distance, so the tests
  // can expect whole numbers.
  hand.editor.setViewOption('alignmentGuides', false);
  hand.editor.setViewOption('snapToPoint', false);
  hand.app.setTool('direct-selection');
});
afterEach(() => hand.close());

const path = (id: string) => hand.editor.doc.get(id) as PathNode;
const places = (id: string) => path(id).anchors.map(({ x, y }) => [x, y]);
/**
 * Sorting makes the result independent of the order of selection. It compares as strings, which is
 * right for the single-digit indexes used here.
 */
const anchors = (id: string) => [...hand.editor.selectedAnchors(id)].sort();

describe('anchors', () => {
  test('one click takes one, a drag moves all that are selected', () => {
    hand.hover([150, 125]);
    hand.click([100, 100]);
    expect(anchors('a')).toEqual([0]);
    hand.click([200, 100], { shift: true });
    // The press lands on an anchor that is already selected, so the selection stays and both
    // anchors move by (10, -20).
    hand.drag([
      [100, 100],
      [110, 80],
    ]);
    expect(anchors('a')).toEqual([0, 1]);
    expect(places('a')).toEqual([
      [110, 80],
      [210, 80],
      [200, 150],
      [100, 150],
    ]);
    // The moved corners no longer match the rectangle's parameters, so the path stops being a live
    // shape.
    expect(path('a').shape).toBeUndefined();
    // Without a drag, the same press narrows the selection to the clicked anchor. Clicks leave no
    // undo step, so the list below holds the drag alone.
    hand.click([110, 80]);
    expect(anchors('a')).toEqual([0]);
    expect(hand.steps()).toEqual(['Move']);
  });

  test('labels that are selected as a whole move along', () => {
    const { editor } = hand;
    editor.doc.transact('Type', () =>
      editor.doc.insert(createText('Berlin', 210, 100, { id: 'label' }), 'layer'),
    );
    editor.select(['a', 'label']);
    const { x, y } = editor.nodeBounds('label')!;
    hand.drag([
      [100, 100],
      [110, 80],
    ]);
    expect(places('a')[0]).toEqual([110, 80]);
    expect(editor.nodeBounds('label')).toMatchObject({ x: x + 10, y: y - 20 });
  });

  test('a drag that ends where it began changes nothing, not even a live shape', () => {
    const before = path('a');
    hand.click([100, 100]);
    // The detour over (130, 80) reshapes the path during the drag. At the end its anchors equal
    // the original ones again, so the live shape is restored and the transaction leaves nothing to
    // undo.
    hand.drag([
      [100, 100],
      [130, 80],
      [100, 100],
    ]);
    expect([path('a'), hand.steps()]).toEqual([before, []]);
    expect(path('a').shape).toBeDefined();
  });

  test('hundreds of whole paths move as a picture until the drag ends, and hovering them paints nothing', () => {
    const { editor } = hand;
    // Columns repeat after 20 and rows after 21, which gives 420 distinct cells, so the 401
    // squares never overlap. Each is 6 wide in a cell of 8.
    const many = Array.from({ length: 401 }, (_, i) =>
      rectPath(`m${i}`, 500 + (i % 20) * 8, 8 * (i % 21), 6, 6),
    );
    editor.doc.transact('Add', () => {
      for (const each of many) editor.doc.insert(each, 'layer');
    });
    editor.select(many.map(({ id }) => id));
    let painted = 0;
    editor.on('overlay', () => void painted++);
    // These points are the centers of m0, m1 and m2, all of them selected.
    for (const x of [503, 511, 519]) hand.hover([x, 3 + (x - 503)]);
    expect(painted).toBe(0);

    hand.press([503, 3]);
    hand.move([523, 13]);
    // During the drag, the offset (20, 10) exists just as the preview's translation matrix. The
    // anchors in the document are still the old ones, as the next check shows.
    expect([path('m0'), editor.dragPreview?.matrix]).toEqual([editor.doc.get('m0'), [1, 0, 0, 1, 20, 10]]);
    expect(places('m0')[0]).toEqual([500, 0]);
    // Canceling has to drop the preview as well, or the picture would stay displaced from the
    // unchanged paths.
    hand.app.input.currentTool()!.cancel();
    expect([places('m0')[0], editor.dragPreview]).toEqual([[500, 0], null]);
    hand.drag([
      [503, 3],
      [523, 13],
    ]);
    // The document is written at the end of the drag. For example, m7 starts at (500 + 7 * 8, 7 *
    // 8) = (556, 56) and ends at (576, 66).
    expect([places('m0')[0], places('m7')[0], editor.dragPreview]).toEqual([[520, 10], [576, 66], null]);
    expect(hand.steps()).toEqual(['Add', 'Move']);
  });

  test('a Shift click takes one away, also from a path selected as a whole', () => {
    hand.editor.select(['a']);
    hand.click([200, 150], { shift: true });
    expect(anchors('a')).toEqual([0, 1, 3]);
  });

  test('a marquee selects those inside; where there are none, the segments that it crosses', () => {
    hand.drag([
      [80, 80],
      [120, 200],
    ]);
    expect(anchors('a')).toEqual([0, 3]);
    // This marquee contains no corner but crosses the top edge, which is segment 0 between anchors
    // 0 and 1.
    hand.drag([
      [140, 90],
      [160, 110],
    ]);
    expect(anchors('a')).toEqual([]);
    expect(hand.editor.selection.has('a')).toBe(true);
    expect(segmentHits(hand.editor, 'a')).toEqual([0]);
    // Dragging the selected segment moves both of its ends. The drag replaces the path, so the
    // remembered segment must be carried over to the new one to stay selected.
    hand.drag([
      [150, 100],
      [150, 90],
    ]);
    expect(places('a').slice(0, 2)).toEqual([
      [100, 90],
      [200, 90],
    ]);
    expect(segmentHits(hand.editor, 'a')).toEqual([0]);
    hand.drag(
      [
        [80, 80],
        [120, 200],
      ],
      { shift: true },
    );
    expect(anchors('a')).toEqual([0, 3]);
    // This smaller marquee holds anchor 0, now at (100, 90), but not anchor 3 at (100, 150). Shift
    // toggles, so anchor 0 is dropped.
    hand.drag(
      [
        [80, 80],
        [120, 120],
      ],
      { shift: true },
    );
    expect(anchors('a')).toEqual([3]);
  });
});

describe('handles and segments', () => {
  test('the other handle of a smooth anchor turns along, but not with Alt and not at a corner', () => {
    hand.editor.selectAnchors('wave', [1]);
    hand.drag([
      [200, 250],
      [250, 300],
    ]);
    // The out handle turned by 90 degrees around (200, 300), so the in handle swings from below
    // the anchor to its left, still 50 away.
    expect(path('wave').anchors[1]).toMatchObject({ ox: 250, oy: 300, ix: 150, iy: 300 });
    hand.drag(
      [
        [250, 300],
        [200, 250],
      ],
      { alt: true },
    );
    // With Alt, the in handle keeps its place at (150, 300), so the two handles are no longer in
    // line.
    expect(path('wave').anchors[1]).toMatchObject({ ox: 200, oy: 250, ix: 150, iy: 300 });
    expect(hand.steps()).toEqual(['Move Handle', 'Move Handle']);
  });

  test('a curve follows the pointer where it was taken', () => {
    // Reads the path anew at each call, so after the drag it gives the point on the bent curve.
    const at = (t: number) => cubicPoint(segmentAt(path('wave').anchors, 0), t);
    const { x, y } = at(0.3);
    hand.drag([
      [x, y],
      [x + 10, y - 20],
    ]);
    // At 0.3 the curve starts at (121.6, 287.4), so it should now pass near (131.6, 267.4). A
    // precision of 0 allows a difference below 0.5. The anchors stay, as bending changes handles
    // alone.
    expect(at(0.3).x).toBeCloseTo(x + 10, 0);
    expect(at(0.3).y).toBeCloseTo(y - 20, 0);
    expect(places('wave')).toEqual([
      [100, 300],
      [200, 300],
      [300, 300],
    ]);
    expect(hand.steps()).toEqual(['Reshape']);
  });

  test('a clicked segment counts until something changes; a straight one moves with its ends', () => {
    hand.click([150, 100]);
    expect(selectedSegment(hand.editor)).toMatchObject({ id: 'a', index: 0 });
    hand.drag([
      [150, 100],
      [150, 80],
    ]);
    expect(places('a')).toEqual([
      [100, 80],
      [200, 80],
      [200, 150],
      [100, 150],
    ]);
    // Unlike segments taken by a marquee, a clicked one is forgotten once its path changes.
    expect(selectedSegment(hand.editor)).toBeNull();
  });

  test('a drag is undone by Escape', () => {
    const before = path('wave');
    hand.editor.selectAnchors('wave', [1]);
    hand.press([200, 250]);
    hand.move([250, 300]);
    hand.key('Escape');
    // Compares by identity: Escape brings back the very same node, not an equal copy. The
    // transaction must also be closed, or it would still be open for the next change.
    expect(path('wave')).toBe(before);
    expect(hand.editor.doc.tx).toBeNull();
  });
});

describe('groups', () => {
  test('every click goes one group up, also with Alt from the Direct Selection tool', () => {
    const clicks = (keys: object) =>
      [1, 2, 3, 4].map(() => {
        hand.click([425, 125], keys);
        return [...hand.editor.selection];
      });
    // The fourth click changes nothing, because the parent of the outermost group is a layer and
    // not a group.
    const expected = [['leaf'], ['leaf', 'inner'], ['leaf', 'inner', 'outer'], ['leaf', 'inner', 'outer']];
    expect(clicks({ alt: true })).toEqual(expected);
    hand.editor.clearSelection();
    hand.click([425, 125], { alt: true });
    // A click and a double click together reach the inner group, not the outer one.
    hand.doubleClick([425, 125], { alt: true });
    expect([...hand.editor.selection]).toEqual(expected[1]);
    hand.editor.clearSelection();
    hand.app.setTool('group-selection');
    expect(clicks({})).toEqual(expected);
    hand.drag(
      [
        [425, 125],
        [425, 225],
      ],
      { alt: true },
    );
    expect(hand.steps()).toEqual(['Move']);
    // The layer held the rectangle, the wave and the outer group. The Alt drag adds a copy of the
    // whole outer group as the fourth child.
    expect(hand.editor.doc.get('layer')?.children).toHaveLength(4);
  });
});

test('a lasso selects what it encloses, with Alt it takes that away', () => {
  hand.app.setTool('lasso');
  const around = [
    [190, 90],
    [210, 90],
    [210, 160],
    [190, 160],
  ] as const;
  hand.drag(around);
  expect(anchors('a')).toEqual([1, 2]);
  hand.drag(
    [
      [90, 90],
      [110, 90],
      [110, 110],
      [90, 110],
    ],
    { shift: true },
  );
  expect(anchors('a')).toEqual([0, 1, 2]);
  hand.drag(around, { alt: true });
  expect(anchors('a')).toEqual([0]);
  hand.drag(
    [
      [90, 90],
      [110, 90],
      [110, 110],
      [90, 110],
    ],
    { alt: true },
  );
  // Once its last selected anchor is taken away, the path itself leaves the selection too.
  expect([...hand.editor.selection]).toEqual([]);
});

test('a lasso leaves what lies beside its loop', () => {
  const { app, editor } = hand;
  const line = [
    { x: 390, y: 120 },
    { x: 300, y: 270 },
  ].map(({ x, y }) => ({ x, y, ix: x, iy: y, ox: x, oy: y }));
  editor.doc.transact('Neighbors', () => {
    editor.doc.insert(createPath(line, false, {}, { id: 'line' }), 'layer');
    editor.doc.insert(createText('Inside', 60, 60, { id: 'inside' }), 'layer');
    editor.doc.insert(createText('Beside', 300, 260, { id: 'beside' }), 'layer');
    editor.doc.insert(createGroup([], { id: 'crop', clip: true }), 'layer');
    editor.doc.insert(createImage('photo', 3000, 3000, undefined, { id: 'photo' }), 'crop');
    editor.doc.insert(rectPath('mask', 100, 50, 20, 20), 'crop');
  });
  // The slanted side runs from (400, 20) to (40, 280). The line and the text "Beside" start within
  // the triangle's bounding box but beyond that side, so testing the box alone would wrongly
  // include them.
  const triangle = [
    [40, 20],
    [400, 20],
    [40, 280],
  ] as const;
  app.setTool('lasso');
  hand.drag(triangle);
  expect([...editor.selection].sort()).toEqual(['a', 'inside', 'mask', 'photo']);
  editor.select(['a', 'inside', 'beside', 'line']);
  hand.drag(triangle, { alt: true });
  expect([...editor.selection].sort()).toEqual(['beside', 'line']);
});

test.each(['direct-selection', 'group-selection', 'lasso'])('%s stays in what is isolated', id => {
  const { app, editor } = hand;
  editor.isolation = 'inner';
  app.setTool(id);
  // The loop surrounds the whole drawing for the lasso. Its last point lies diagonally opposite
  // the first, so the same drag also spans a marquee over everything for the other two tools.
  hand.drag([
    [50, 50],
    [500, 50],
    [500, 400],
    [50, 400],
    [50, 60],
    [499, 399],
  ]);
  expect([...editor.selection]).toEqual(['leaf']);
  // A click with the lasso clears the selection, so the click checks below don't apply to it.
  if (id === 'lasso') return;
  // Three clicks would otherwise climb to the outer groups, but the climb stops below the isolated
  // group.
  for (const _ of 'abc') hand.click([425, 125]);
  expect([...editor.selection]).toEqual(['leaf']);
  // This is the rectangle's top edge, which lies outside the isolated group: it gets no hover, and
  // clicking it counts as clicking empty space.
  hand.hover([150, 100]);
  hand.click([150, 100]);
  expect([editor.hover, editor.selection.size]).toEqual([null, 0]);
});
