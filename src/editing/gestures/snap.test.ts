/*
 * Checks how a pointer position or a dragged box is pulled to grid, guides, artwork and whole
 * points. Before each test a new editor gets two squares, and `context` gathers the places around
 * it without the dragged one. The tests then change the document or view options, gather again and
 * compare what `snapPoint` or `snapMove` returns. The order matters: a context gathered before a
 * change wouldn't be asked about it. The last test queries the index directly, to pin down ties.
 */
import { beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createCompound, createPath } from '../../core/document/create-node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { snapMove, snapPoint } from './snap';
import { collectSnapPoints, MAX_SNAP_POINTS, SnapPointIndex, snapPointProviders } from './snap-points';

/**
 * Replaced before each test, so view options and inserted objects don't carry over. `context`
 * reads the variable at the time of the call.
 */
let editor: Editor;

beforeEach(() => {
  editor = new Editor(
    drawing(rectPath('a', 100, 100, 50, 50), rectPath('moving', 300, 200, 20, 20)),
    new Preferences(null),
  );
  editor.view.set({ width: 600, height: 400 });
});

const context = () => collectSnapPoints(editor, new Set(['moving']));

test.each([
  ['the nearest place, with its name', [103, 102], { x: 100, y: 100, labels: ['anchor'], lines: 0 }],
  ['a place exactly at the tolerance', [125, 130], { x: 125, y: 125, labels: ['center'], lines: 0 }],
  ['the line of one place', [102, 300], { x: 100, y: 300, labels: [], lines: 1 }],
  ['the lines of two at once', [303, 148], { x: 300, y: 150, labels: ['intersect'], lines: 2 }],
  ['nothing that is far', [210, 260], { x: 210, y: 260, labels: [], lines: 0 }],
])('a point snaps to %s', (_name, [x, y], expected) => {
  // `at` also holds `snapped` and `place`, so the coordinates are picked out before the strict
  // comparison.
  const { labels, lines, ...at } = snapPoint(editor, x, y, context());
  expect({ x: at.x, y: at.y, labels: labels.map(({ text }) => text), lines: lines.length }).toEqual(expected);
});

test('a dot attracts to its middle, until it is seen large', () => {
  const dot = createPath(ellipseAnchors(210, 260, 1, 1), true, {});
  editor.doc.transact('Dot', () => editor.doc.insert(dot, editor.doc.layers[0].id, 0));
  // The middle is about 0.71 away. An anchor at (210.5, 260) would be nearer at 0.5, so this
  // result shows that the dot's anchors aren't offered at this size.
  expect(snapPoint(editor, 210, 260, context())).toMatchObject({ x: 210.5, y: 260.5 });
  editor.view.set({ zoom: 20, panX: -4000, panY: -5000 });
  // No single place is at (210, 260): x comes from the leftmost anchor and y from the topmost,
  // each aligned on its own axis.
  expect(snapPoint(editor, 210.1, 260.1, context())).toMatchObject({ x: 210, y: 260 });
});

test('the grid comes before all else, whole points come last', () => {
  editor.setViewOption('snapToPixel', true);
  // Rounding alone doesn't count as a snap, so `snapped` stays false.
  expect(snapPoint(editor, 210.4, 260.6, context())).toMatchObject({ x: 210, y: 261, snapped: false });
  // The box's edge is rounded, not the displacement: 10.2 + 200 = 210.2 becomes 210, which leaves
  // 199.8.
  expect(snapMove(editor, { x: 10.2, y: 0, w: 7, h: 7 }, 200, 230, null).dx).toBeCloseTo(199.8);
  editor.setViewOption('snapToGrid', true);
  // With steps of 9, 101 goes to 99, although the anchor at 100 is nearer.
  expect(snapPoint(editor, 101, 101, context())).toMatchObject({ x: 99, y: 99, lines: [] });
  expect(snapMove(editor, { x: 10, y: 10, w: 7, h: 7 }, 90, 91, context())).toMatchObject({ dx: 89, dy: 89 });
  // The grid begins at the corner of the active artboard, as the rulers do.
  const [board] = editor.doc.artboards;
  editor.doc.transact('Artboards', () =>
    editor.doc.updateRoot({ artboards: [board, { ...board, id: 'second', x: 632, y: 4 }] }),
  );
  editor.setActiveArtboard(1);
  // Counted from the origin (632, 4), x is 8 and rounds to one step of 9, giving 641. y is 9
  // already and stays.
  expect(snapPoint(editor, 640, 13, context())).toMatchObject({ x: 641, y: 13 });
});

test('guides attract from just within the tolerance, and only while they are shown', () => {
  editor.doc.transact('Guide', () => editor.doc.updateRoot({ guides: [{ axis: 'x', pos: 210 }] }));
  expect(snapPoint(editor, 214, 260, context()).x).toBe(210);
  // A guide exactly 5 away is out of reach, whereas a place at that distance still attracts.
  expect(snapPoint(editor, 215, 260, context()).x).toBe(215);
  editor.setViewOption('guides', false);
  expect(snapPoint(editor, 214, 260, context()).x).toBe(214);
});

test('of guides and artwork the nearest to the pointer attracts, on each axis', () => {
  const guides = [
    { axis: 'x', pos: 300 },
    { axis: 'x', pos: 309 },
    { axis: 'y', pos: 260 },
  ] as const;
  editor.doc.transact('Guides', () => {
    editor.doc.updateRoot({ guides: [...guides] });
    editor.doc.insert(rectPath('beside', 304.5, 20, 50, 50), editor.doc.layers[0].id, 0);
  });
  // The count of lines tells the sources apart: artwork that aligns a point adds a line, a guide
  // adds none.
  const at = (x: number, y: number) => {
    const { lines, ...point } = snapPoint(editor, x, y, context());
    return [point.x, point.y, lines.length];
  };
  expect(at(300.5, 261)).toEqual([300, 260, 0]);
  // The guide at 300 is 3.5 away, so only artwork closer than that is searched. The edge at 304.5
  // is 1 away and wins.
  expect(at(303.5, 230)).toEqual([304.5, 230, 1]);
  expect(at(308, 230)).toEqual([309, 230, 0]);
  // An anchor lies in reach of their crossing, too.
  editor.doc.transact('Near', () =>
    editor.doc.insert(rectPath('near', 303, 263, 50, 50), editor.doc.layers[0].id, 0),
  );
  // The crossing is 0.71 away and the anchor 3.54, so the guides win. In the next call it is 3.2
  // against 1.12, and the anchor does.
  expect(at(300.5, 260.5)).toEqual([300, 260, 0]);
  expect(at(302.5, 262)).toEqual([303, 263, 0]);
});

test('a box aligns its closest edge or middle, and says with what', () => {
  const box = { x: 300, y: 200, w: 20, h: 20 };
  const { dx, dy, lines } = snapMove(editor, box, -203, 30, context());
  expect([dx, dy]).toEqual([-200, 30]);
  // The line runs from the anchor at y 100 to the bottom of the moved box, 200 + 30 + 20 = 250.
  expect(lines).toEqual([{ x1: 100, y1: 100, x2: 100, y2: 250 }]);
  // Here the middle is closest: 300 - 188 + 10 = 122 lies 3 before the center at 125.
  expect(snapMove(editor, box, -188, 30, context()).dx).toBe(-185);
  editor.setViewOption('alignmentGuides', false);
  // Either option is enough to align the box, but without alignment guides the lines are dropped.
  expect(snapMove(editor, box, -203, 30, context())).toMatchObject({ dx: -200, lines: [] });
  editor.setViewOption('snapToPoint', false);
  expect(snapMove(editor, box, -203, 30, context()).dx).toBe(-203);
});

test('the corners of the bleed attract points and boxes', () => {
  const { doc } = editor;
  doc.transact('Bleed', () => doc.updateRoot({ bleed: { top: 9, right: 9, bottom: 9, left: 9 } }));
  const [{ x, y }] = doc.artboards;
  expect(snapPoint(editor, x - 8, y - 11, context())).toMatchObject({ x: x - 9, y: y - 9 });
  const box = { x: 300, y: 200, w: 50, h: 50 };
  // The box's corner arrives at (x - 11, y - 7), 2 off the bleed on both axes.
  expect(snapMove(editor, box, x - 311, y - 207, context())).toMatchObject({ dx: x - 309, dy: y - 209 });
});

test('the tolerance is one of the screen', () => {
  editor.view.set({ zoom: 10, panX: -900, panY: -900 });
  expect(snapPoint(editor, 100.3, 100.3, context()).x).toBe(100);
  expect(snapPoint(editor, 102, 102, context()).x).toBe(102);
});

test('what is hidden or dragged doesn’t attract; features add places until there are enough', () => {
  editor.doc.transact('Hide', () => editor.doc.update('a', { hidden: true }));
  const provide = (_editor: Editor, points: { x: number; y: number; kind: string; label?: string }[]) => {
    // Runs once more than the limit, so `late` would throw if it were still asked.
    for (let i = 0; i <= MAX_SNAP_POINTS; i++)
      points.push({ x: 210, y: 260, kind: 'glyph', label: 'baseline' });
  };
  const late = () => {
    throw new Error('asked although there are enough');
  };
  snapPointProviders.add(provide).add(late);
  const found = context();
  // The registry is shared by the whole module, so it is emptied as soon as the places are
  // gathered.
  snapPointProviders.clear();
  expect(snapPoint(editor, 100, 100, found).x).toBe(100);
  expect(snapPoint(editor, 101, 101, found)).toMatchObject({ x: 101, labels: [] });
  expect(snapPoint(editor, 211, 261, found)).toMatchObject({
    x: 210,
    y: 260,
    labels: [{ text: 'baseline' }],
  });
});

test('a member of a compound path that is dragged doesn’t snap back, while the others attract', () => {
  const compound = createCompound([], {}, { id: 'compound' });
  const members = [rectPath('dragged', 400, 300, 30, 30), rectPath('other', 500, 300, 30, 30)];
  const { view } = editor;
  editor = new Editor(drawing([compound, ...members]), new Preferences(null));
  // `view` still belongs to the replaced editor, whose size the new one takes over.
  editor.view.set({ width: view.width, height: view.height });
  const found = collectSnapPoints(editor, new Set(['dragged']));
  expect([401, 501].map(x => snapPoint(editor, x, 331, found).labels[0]?.text)).toEqual([
    undefined,
    'anchor',
  ]);
});

test('places are gathered again when more has changed than what is dragged', () => {
  const first = context();
  const move = (id: string) =>
    editor.doc.transact('Move', () =>
      editor.doc.update(id, { anchors: rectPath('', 200, 200, 9, 9).anchors }),
    );
  move('moving');
  // The same object must come back, as only the excluded path has changed.
  expect(context()).toBe(first);
  move('a');
  expect(snapPoint(editor, 201, 201, context()).x).toBe(200);
});

test('of places equally far the index takes the last by distance and the first by line', () => {
  const points = [5, 15].map(x => ({ x, y: 0, kind: 'anchor' }));
  const index = new SnapPointIndex(points);
  // Both points are 5 away. `nearest` includes the limit, while `alignX` needs a distance below
  // it, hence null at 5 and a match at 6.
  expect(index.nearest(10, 0, 5)).toBe(points[1]);
  expect(index.alignX(10, 5)).toBeNull();
  expect(index.alignX(10, 6)).toBe(points[0]);
});
