/*
 * Drives the pen, the anchor tools and the curvature tool with simulated pointer and key input and
 * checks the resulting paths, selection and undo steps. A shared `hand` holds the running app. It
 * is set up by `start` before each test and closed afterwards, so tests pass no state on to each
 * other. The small helpers read the document back as plain number arrays, which lets an
 * expectation show coordinates directly.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup, createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { lineAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';

type Place = readonly [x: number, y: number];

let hand: Hand;

/**
 * Must finish before `hand` is used. Alignment guides and point snapping are switched off so that
 * the exact coordinates in the tests aren't pulled toward nearby points.
 */
async function start(tool: string, ...nodes: Parameters<typeof drawing>): Promise<void> {
  hand = await startHand(drawing(...nodes));
  hand.editor.setViewOption('alignmentGuides', false);
  hand.editor.setViewOption('snapToPoint', false);
  hand.app.setTool(tool);
}
afterEach(() => hand.close());

/**
 * The live `shape` is stored along with the anchors so that a test can check that it goes away
 * once the path is no longer a plain line.
 */
const line = (id: string, ...[x1, y1, x2, y2]: [number, number, number, number]) =>
  createPath(lineAnchors(x1, y1, x2, y2), false, {}, { id, shape: { kind: 'line', x1, y1, x2, y2 } });
const clicks = (...places: Place[]) => {
  for (const place of places) hand.click(place);
};
/** The topmost path, or one by its id. */
const path = (id?: string) =>
  (id ? hand.editor.doc.get(id) : hand.editor.doc.children('layer').at(-1)) as PathNode;
const points = (id?: string) => path(id).anchors.map(({ x, y }) => [x, y]);
/**
 * Handle offsets relative to the anchor, incoming first and then outgoing. Zeros mean that the
 * handle lies on its anchor, as at a corner.
 */
const handles = ({ x, y, ix, iy, ox, oy }: Anchor) => [ix - x, iy - y, ox - x, oy - y];

describe('the pen', () => {
  beforeEach(() => start('pen'));

  test('clicks make corners, drags smooth points, and a click on the first point closes', () => {
    clicks([100, 100], [200, 100]);
    hand.drag([
      [200, 200],
      [200, 230],
      [180, 240],
    ]);
    expect(hand.editor.selectedAnchors(path().id)).toEqual(new Set([2]));
    // The press is 2 units off the first point in each direction and still closes the path. The
    // handle is measured from the anchor, not from the press: (120, 80) minus (100, 100) gives 20,
    // -20, and the incoming one mirrors it.
    hand.drag([
      [102, 98],
      [120, 80],
    ]);
    expect(path()).toMatchObject({ closed: true, anchors: { length: 3 } });
    expect(path().anchors.map(handles)).toEqual([
      [-20, 20, 20, -20],
      [0, 0, 0, 0],
      [20, -40, -20, 40],
    ]);
    expect(hand.steps()).toEqual(['Pen', 'Pen', 'Pen', 'Pen']);
    // After Undo it is drawn on.
    hand.editor.doc.undo();
    // Undo has taken back only the closing step, so the three points are open again and this click
    // adds a fourth.
    hand.click([100, 200]);
    expect(path()).toMatchObject({ closed: false, anchors: { length: 4 } });
  });

  test('Alt breaks the handles apart, Shift keeps to directions, Space moves the point', () => {
    hand.press([100, 100]);
    hand.move([120, 100], { alt: true });
    hand.app.input.spaceDown = true;
    // With Space down, the move by (10, 10) shifts the anchor from (100, 100) to (110, 110) and
    // carries the outgoing handle from x 120 to 130. Because of Alt, the incoming handle stays on
    // the anchor.
    hand.move([130, 110], { alt: true });
    hand.app.input.spaceDown = false;
    hand.release([130, 110]);
    expect(path().anchors[0]).toMatchObject({ x: 110, y: 110, ix: 110, ox: 130 });
    // From (110, 110) the pointer is 100 across and 20 down, which is nearest to horizontal, so y
    // becomes 110.
    hand.click([210, 130], { shift: true });
    expect(points()[1][1]).toBeCloseTo(110);
    // Back on the last point, a drag pulls out the handle ahead alone.
    const [x, y] = points()[1] as [number, number];
    hand.drag([
      [x, y],
      [x, y + 30],
    ]);
    expect(handles(path().anchors[1])).toEqual([0, 0, 0, 30]);
  });

  test('on the grid, points and handles snap, and what snapping brings together closes', () => {
    const { editor } = hand;
    // One subdivision per 100 units makes multiples of 100 the only grid positions, so (90, 110)
    // lands on (100, 100).
    editor.doc.transact('Grid', () => editor.doc.updateRoot({ grid: { spacing: 100, subdivisions: 1 } }));
    editor.setViewOption('snapToGrid', true);
    clicks([90, 110], [190, 90]);
    hand.drag([
      [210, 210],
      [290, 220],
    ]);
    expect(path().anchors[2]).toMatchObject({ x: 200, y: 200, ox: 300, oy: 200 });
    // The pointer is 50 units from the first point, but it snaps to (100, 100), and the closing
    // goes by the snapped position.
    hand.click([140, 70]);
    expect(path()).toMatchObject({ closed: true, anchors: { length: 3 } });
  });

  test('Escape and another tool end a path; a single point is none', () => {
    hand.click([100, 100]);
    expect(hand.key('Escape')).toBe(true);
    expect(hand.editor.doc.children('layer')).toEqual([]);
    // Removing the lone point is a step of its own. The second Escape finds nothing to end and is
    // left unhandled.
    expect([hand.steps(), hand.key('Escape')]).toEqual([['Pen', 'Delete'], false]);
    clicks([100, 100], [200, 100]);
    hand.app.setTool('selection');
    expect([...hand.editor.anchors]).toEqual([]);
    expect(hand.editor.topSelection()).toEqual([path().id]);
  });

  test('Undo during a drag takes back the point that is being placed', async () => {
    clicks([100, 100], [200, 100]);
    hand.press([200, 200]);
    hand.move([230, 200]);
    // Runs while the button is still down. Of the three points only the first remains, and the
    // later release must not bring one back. The next click continues the same path.
    await hand.app.commands.run('edit.undo');
    hand.release([230, 200]);
    expect(points()).toEqual([[100, 100]]);
    hand.click([100, 200]);
    expect(points()).toHaveLength(2);
  });

  test('a locked layer takes no path', () => {
    hand.editor.doc.transact('Lock', () => hand.editor.doc.update('layer', { locked: true }));
    hand.click([100, 100]);
    expect(hand.app.root.textContent).toContain('The target layer is locked or hidden.');
    expect(hand.steps()).toEqual(['Lock']);
  });
});

describe('the pen on paths that exist', () => {
  beforeEach(() => start('pen', line('a', 100, 100, 200, 100), line('b', 300, 100, 400, 100)));

  test('goes on from either end and joins others, which then are no live lines', () => {
    // The scales serve as labels that tell which arrowhead ended up where: 100 at both starts and
    // 50 at the end of `a`.
    const arrow = { shape: 'triangle', scale: 100 };
    hand.editor.doc.transact('Arrowheads', () => {
      for (const id of ['a', 'b']) hand.editor.doc.update(id, { arrowStart: arrow });
      hand.editor.doc.update('a', { arrowEnd: { ...arrow, scale: 50 } });
    });
    // The first click picks up `a` at its start, so its points come out reversed, and the last
    // click reaches the end of `b`. The free ends are then the old end of `a`, scale 50, and the
    // old start of `b`, scale 100.
    clicks([100, 100], [100, 200], [400, 100]);
    expect(hand.editor.doc.has('b')).toBe(false);
    // Those at the far ends stay there, and none is left in between.
    expect([path('a').arrowStart?.scale, path('a').arrowEnd?.scale]).toEqual([50, 100]);
    expect([points('a'), path('a').shape, path('a').closed]).toEqual([
      [
        [200, 100],
        [100, 100],
        [100, 200],
        [400, 100],
        [300, 100],
      ],
      undefined,
      false,
    ]);
    expect(hand.editor.topSelection()).toEqual(['a']);
    // Joining finished the path, so this click starts a new one.
    hand.click([50, 300]);
    expect(points()).toEqual([[50, 300]]);
  });

  test('adds and removes points on the selected one, unless Shift is held', () => {
    hand.editor.select(['a']);
    hand.hover([150, 101]);
    expect(hand.app.tool!.cursor).toContain('plus');
    // The click is 1 unit off the line, yet the new point lies exactly on it at y 100.
    hand.click([150, 101]);
    expect(points('a')[1]).toEqual([150, 100]);
    hand.hover([150, 100]);
    expect(hand.app.tool!.cursor).toContain('minus');
    hand.click([150, 100]);
    expect(points('a')).toHaveLength(2);
    hand.click([150, 100], { shift: true });
    expect(points()).toEqual([[150, 100]]);
    expect(hand.steps()).toEqual(['Add Anchor Point', 'Delete Anchor Point', 'Pen']);
  });

  test('a selected anchor stays selected while others come and go before it', () => {
    // Anchors are selected by index, so an insertion before the selected one has to raise 1 to 2,
    // and a removal has to lower it again.
    hand.editor.selectAnchors('a', [1]);
    hand.click([150, 101]);
    expect([...hand.editor.selectedAnchors('a')]).toEqual([2]);
    hand.click([150, 100]);
    expect([...hand.editor.selectedAnchors('a')]).toEqual([1]);
  });
});

describe('the anchor tools', () => {
  // The rectangle is the only child of group `g`, which lets a test check what happens to a group
  // that becomes empty.
  beforeEach(() => start('anchor-point', [createGroup([], { id: 'g' }), rectPath('r', 100, 100, 90, 90)]));

  test('turn corners into smooth points and back, and pull handles', () => {
    hand.click([190, 100]);
    const smooth = handles(path('r').anchors[1]);
    // The handles run parallel to the line between the neighbors (100, 100) and (190, 190). Each
    // is about 30 long, a third of a side.
    expect(smooth.map(Math.round)).toEqual([-21, -21, 21, 21]);
    hand.press([190 + smooth[2], 100 + smooth[3]]);
    hand.move([250, 100]);
    hand.release([250, 100]);
    expect(handles(path('r').anchors[1]).map(Math.round)).toEqual([-21, -21, 60, 0]);
    hand.click([190, 100]);
    expect(handles(path('r').anchors[1])).toEqual([0, 0, 0, 0]);
  });

  test('add points, and delete them until nothing is left', () => {
    hand.app.setTool('add-anchor');
    hand.click([145, 102]);
    expect([points('r')[1], [...hand.editor.selectedAnchors('r')]]).toEqual([[145, 100], [1]]);
    hand.app.setTool('delete-anchor');
    // Five points less three leaves two. Deleting one more would leave a single point, so the path
    // goes, and its emptied group with it.
    clicks([145, 100], [100, 100], [190, 100]);
    expect(points('r')).toHaveLength(2);
    hand.click([190, 190]);
    expect(hand.editor.doc.has('g')).toBe(false);
  });
});

test('the curvature tool leads a curve through its points and bends it at corners', async () => {
  await start('curvature');
  clicks([100, 200], [200, 100]);
  // Alt makes this point a corner without handles. The double-click below turns it into a curve
  // point.
  hand.click([300, 200], { alt: true });
  expect(path().anchors.map(anchor => handles(anchor).some(Boolean))).toEqual([true, true, false]);
  hand.doubleClick([300, 200]);
  expect(handles(path().anchors[2]).some(Boolean)).toBe(true);
  hand.drag([
    [200, 100],
    [200, 50],
  ]);
  expect([points()[1], points().length]).toEqual([[200, 50], 3]);
  hand.click([100, 200]);
  expect(path()).toMatchObject({ closed: true });
  expect(hand.editor.topSelection()).toEqual([path().id]);
});
