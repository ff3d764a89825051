/*
 * Tries the joining, averaging, smoothing, aligning, distributing, transforming and moving
 * operations on small drawings held in memory. Most tests build an editor with `edit`, which
 * starts with the given nodes selected, narrow the selection if needed, call one operation and
 * read coordinates back with `points` or `lefts`. Where a test has several steps on one editor,
 * they share its document and selection, so a later expectation starts from the result of the
 * earlier operation.
 */
import { describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import { measuredFrame } from '../gestures/measured-frame';
import { type AlignOptions, alignObjects, type DistributeOptions, distributeObjects } from './align-objects';
import { averageAnchors, averageAndJoin } from './average-anchors';
import { joinPaths } from './join-paths';
import { moveSelectionBy } from './move-selection';
import { smoothAnchors } from './smooth-paths';
import { applySelectionTransform } from './transform-selection';

type Points = readonly (readonly [x: number, y: number])[];

const open = (id: string, ...points: Points) =>
  createPath(
    points.map(([x, y]) => makeAnchor(x, y)),
    false,
    {},
    { id },
  );
const edit = (...nodes: PathNode[]) => {
  const editor = new Editor(drawing(...nodes), new Preferences(null));
  editor.select(nodes.map(node => node.id));
  return editor;
};
const points = (editor: Editor, id: string) =>
  (editor.doc.get(id) as PathNode).anchors.map(({ x, y }) => [x, y]);
/**
 * The ids are fixed, so tests that draw only `a` and `b` must slice or index the result.
 */
const lefts = (editor: Editor) => ['a', 'b', 'c'].map(id => editor.nodeBounds(id)?.x);

describe('joining', () => {
  test('one path closes; ends that lie on each other become one anchor', () => {
    const apart = edit(open('a', [0, 0], [10, 0], [10, 10]));
    joinPaths(apart);
    expect(apart.doc.get('a')).toMatchObject({ closed: true, anchors: { length: 3 } });
    // The last anchor lies 0.001 from the first, so closing merges the two: four anchors become
    // three, and the first one's exact coordinates survive.
    const meeting = edit(open('a', [0, 0], [10, 0], [10, 10], [0, 0.001]));
    joinPaths(meeting);
    expect(points(meeting, 'a')).toEqual([
      [0, 0],
      [10, 0],
      [10, 10],
    ]);
  });

  test('outlines that are complete close, and the next one begins, also in a group', () => {
    // The halves share the corners (x, 0) and (x + 10, 10), so 3 + 3 anchors minus 2 shared ones
    // leave 4. The second square overlaps the first, but its nearest end is still 5 away, which
    // must not draw it into the first outline.
    const square = (id: string, x: number) => [
      open(`${id}1`, [x, 0], [x + 10, 0], [x + 10, 10]),
      open(`${id}2`, [x, 0], [x, 10], [x + 10, 10]),
    ];
    const group = createGroup([], { id: 'g' });
    const editor = new Editor(drawing([group, ...square('a', 0), ...square('b', 5)]), new Preferences(null));
    editor.select(['g']);
    joinPaths(editor);
    expect(editor.topSelection()).toEqual(['a1', 'b1']);
    for (const id of ['a1', 'b1'])
      expect(editor.doc.get(id)).toMatchObject({ closed: true, anchors: { length: 4 } });
  });

  test('two picked ends are joined, however far apart they are', () => {
    const editor = edit(open('a', [0, 0], [10, 0]), open('b', [11, 0], [50, 0]));
    editor.selectAnchors('a', [0]);
    editor.selectAnchors('b', [1], { add: true });
    joinPaths(editor);
    // Unpicked, the nearest ends would be 10 and 11. The picked ones are 0 and 50, so both paths
    // are turned round: 10, 0 and then 50, 11.
    expect(points(editor, 'a').map(([x]) => x)).toEqual([10, 0, 50, 11]);
  });

  test('the line has the arrowheads of its ends, as before it was cut', () => {
    const [bar, arrow] = [{ shape: 'bar' }, { shape: 'arrow' }];
    // `b` runs towards the joint at x = 10 and has to be reversed to continue `a`. Its start
    // arrowhead at x = 20 thereby becomes the end of the line, and the bar at the joint
    // disappears.
    const editor = edit(
      { ...open('a', [0, 0], [10, 0]), arrowStart: bar },
      { ...open('b', [20, 0], [10, 0]), arrowStart: arrow, arrowEnd: bar },
    );
    joinPaths(editor);
    expect(editor.doc.get('a')).toMatchObject({ arrowStart: bar, arrowEnd: arrow });
  });

  test('several are chained by their nearest ends, turned round where needed', () => {
    const editor = edit(
      open('a', [20, 0], [30, 0]),
      open('b', [60, 0], [41, 0]),
      open('c', [0, 0], [19.995, 0]),
    );
    joinPaths(editor);
    // `c` comes first because its end is 0.005 from the start of `a`, near enough to merge into
    // 19.995. `b` follows reversed, since its end at 41 is nearer to 30 than its start at 60. Six
    // anchors become five.
    expect(points(editor, 'a').map(([x]) => x)).toEqual([0, 19.995, 30, 41, 60]);
    expect(editor.doc.children('layer')).toHaveLength(1);
    expect(() => joinPaths(edit(rectPath('r', 0, 0, 1, 1)))).toThrow('Select an open path');
  });

  test('averaged ends meet, and nothing changes when the second half fails', () => {
    const editor = edit(open('a', [0, 0], [10, 0]), open('b', [20, 10], [40, 0]));
    editor.selectAnchors('a', [1]);
    editor.selectAnchors('b', [0], { add: true });
    averageAnchors(editor, 'v');
    expect([points(editor, 'a')[1], points(editor, 'b')[0]]).toEqual([
      [10, 5],
      [20, 5],
    ]);
    // This averages both axes: x becomes (10 + 20) / 2 = 15, y is 5 already, and the two ends
    // become a single anchor.
    averageAndJoin(editor);
    expect(points(editor, 'a')).toEqual([
      [0, 0],
      [15, 5],
      [40, 0],
    ]);
    const closed = edit(rectPath('r', 0, 0, 10, 10));
    expect(() => averageAndJoin(closed)).toThrow();
    // The corner is still at the origin, so the failed call leaves no averaged position behind.
    expect(points(closed, 'r')[0]).toEqual([0, 0]);
  });
});

test('smoothing turns handles first, then gets by with fewer anchors', () => {
  const wave = Array.from({ length: 60 }, (_, i) => makeAnchor(i, 10 * Math.sin(i / 6)));
  expect(smoothAnchors(wave, false, 0)).toEqual(wave);
  // At a middling strength the number of anchors stays and only handles grow; at full strength the
  // curve is fitted anew, with both end points kept.
  const turned = smoothAnchors(wave, false, 40);
  expect(turned).toHaveLength(60);
  expect(turned[10].ox).toBeGreaterThan(turned[10].x);
  const refitted = smoothAnchors(wave, false, 100);
  expect(refitted.length).toBeLessThan(30);
  expect([refitted[0].x, refitted.at(-1)!.x]).toEqual([0, 59]);
  // The 40 samples stop at 39 / 6.4 ≈ 6.09 radians, just short of a full turn, so the start isn't
  // repeated and the closing segment bridges the gap.
  const circle = Array.from({ length: 40 }, (_, i) =>
    makeAnchor(99 * Math.cos(i / 6.4), 99 * Math.sin(i / 6.4)),
  );
  expect(smoothAnchors(circle, true, 100).length).toBeLessThan(20);
});

describe('aligning', () => {
  const row = () =>
    edit(rectPath('a', 0, 0, 10, 10), rectPath('b', 15, 0, 20, 10), rectPath('c', 90, 0, 10, 10));

  // The objects are 10, 20 and 10 wide. Their common right edge is 100, that of the key object is
  // 35, and that of the fixture's artboard is 600; subtracting the widths gives the expected left
  // edges.
  test.each<[string, AlignOptions, number[]]>([
    ['to each other', {}, [90, 80, 90]],
    ['to the key object', { to: 'key', key: 'b' }, [25, 15, 25]],
    ['to the artboard', { to: 'artboard' }, [590, 580, 590]],
  ])('%s', (_name, options, expected) => {
    const editor = row();
    alignObjects(editor, 'right', options);
    expect(lefts(editor)).toEqual(expected);
    expect(editor.doc.undoLabel).toBe('Align');
  });

  test('one object alone aligns to the artboard', () => {
    const editor = row();
    editor.select(['b']);
    // Measured against itself, `b` would stay at 15. The unselected `a` and `c` don't move.
    alignObjects(editor, 'left');
    expect(lefts(editor)).toEqual([0, 0, 90]);
  });

  // For centers, the middle of 5 and 95 is 50, so `b` starts at 40. For even room, the span of 100
  // less 40 of widths leaves two gaps of 30, which also gives 40. With a key object, `b` stays at
  // 15 to 35 and `c` goes to 35 + 5 = 40.
  test.each<[string, Parameters<typeof distributeObjects>[1], DistributeOptions, number[]]>([
    ['centers', 'hcenter', {}, [0, 40, 90]],
    ['even room', 'hspace', {}, [0, 40, 90]],
    ['fixed room around the key object', 'hspace', { spacing: 5, key: 'b' }, [0, 15, 40]],
    ['left edges', 'left', {}, [0, 45, 90]],
  ])('distributes %s', (_name, mode, options, expected) => {
    const editor = row();
    distributeObjects(editor, mode, options);
    expect(lefts(editor)).toEqual(expected);
  });
});

test('alignment reaches selected points alone', () => {
  const editor = edit(open('a', [0, 0], [10, 30], [20, 5], [30, 34]), rectPath('b', 50, 20, 10, 10));
  editor.selectAnchors('a', [1, 3]);
  alignObjects(editor, 'bottom');
  // The reference is the lower of the two selected points, 30 and 34.
  expect(points(editor, 'a').map(([, y]) => y)).toEqual([0, 34, 5, 34]);
  editor.select(['b'], { add: true });
  alignObjects(editor, 'top');
  // The top of `b` at 20 is now the highest selected position. The unselected anchors at 0 and 5
  // are higher, but don't count.
  expect(points(editor, 'a').map(([, y]) => y)).toEqual([0, 20, 5, 20]);
  expect(editor.nodeBounds('b')).toMatchObject({ x: 50, y: 20 });
});

test('transforms and measures are of whole objects, also while single points are selected', () => {
  const editor = edit(rectPath('a', 0, 0, 10, 10), rectPath('b', 50, 20, 10, 10));
  editor.selectAnchors('a', [0]);
  editor.select(['b'], { add: true });
  expect(measuredFrame(editor)).toMatchObject({ x: 0, y: 0, w: 60, h: 30 });
  applySelectionTransform(editor, 'Move', translateMatrix(5, 0));
  // A left edge of 5 proves that the whole rectangle moved; with only the picked corner moved,
  // another corner would have kept it at 0.
  expect(lefts(editor).slice(0, 2)).toEqual([5, 55]);
});

test('arrow keys move what is selected: anchors, objects or copies', () => {
  const editor = edit(open('a', [0, 0], [10, 0]), rectPath('b', 50, 0, 10, 10));
  editor.select(['b']);
  editor.selectAnchors('a', [1], { add: true });
  moveSelectionBy(editor, 5, 0);
  expect(points(editor, 'a')).toEqual([
    [0, 0],
    [15, 0],
  ]);
  // A move that includes single anchors isn't stored as the last transform, whereas the copying
  // move of a whole object below is.
  expect([lefts(editor)[1], editor.lastTransform]).toEqual([55, null]);
  editor.select(['b']);
  moveSelectionBy(editor, 0, 10, { copy: true });
  const [copy] = editor.topSelection();
  expect([editor.nodeBounds('b')?.y, editor.nodeBounds(copy)?.y]).toEqual([0, 10]);
  expect(editor.lastTransform).toMatchObject({ matrix: [1, 0, 0, 1, 0, 10], copy: true });
});
