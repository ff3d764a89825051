/*
 * Tests the pencil, paintbrush, smooth tool and path eraser in a browser by drawing with a
 * simulated pointer. Each test gets a new document with a straight line, a trembling line and a
 * tiny rectangle in a group. The tests then read the resulting paths, the selection and the undo
 * steps. Several cases depend on what was selected before a stroke, because that decides whether a
 * path is continued, smoothed or erased.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { along, around, drawnByHand } from '../../../test/fixtures/hand-drawn';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Node, PathNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import type { Point } from '../../core/geometry/types';

type Keys = Parameters<Hand['click']>[1];

const line = createPath([makeAnchor(100, 100), makeAnchor(300, 100)], false, {}, { id: 'line' });
/** A line that nobody would call smooth. */
const rough = createPath(
  drawnByHand(along([20, 200], [420, 200]), { samples: 40, drift: 0, tremble: 3 }).map(({ x, y }) =>
    makeAnchor(x, y),
  ),
  false,
  {},
  { id: 'rough' },
);

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(
    drawing(line, rough, [createGroup([], { id: 'group' }), rectPath('inner', 400, 20, 4, 4)]),
  );
});
afterEach(() => hand.close());

/**
 * The cast checks nothing. For a removed node the result is undefined, which the eraser test
 * relies on.
 */
const node = (id: string) => hand.editor.doc.get(id) as PathNode;
/**
 * New paths are added at the end of the layer, so the last child is the latest one drawn.
 */
const drawn = () => hand.editor.doc.children('layer').at(-1) as Node as PathNode;
const selected = () => hand.editor.topSelection();

/**
 * Sets the tool before each stroke, so consecutive calls can switch between tools.
 */
function draw(tool: string, points: readonly Point[], keys?: Keys): void {
  hand.app.setTool(tool);
  hand.drag(
    points.map(({ x, y }) => [x, y] as const),
    keys,
  );
}

const places = (...list: [number, number][]) => list.map(([x, y]) => ({ x, y }));

describe('pencil and paintbrush', () => {
  test('a line that meets its start is closed, one that is led on stays the same path', () => {
    draw('pencil', drawnByHand(around(200, 250, 60)));
    expect(drawn()).toMatchObject({ closed: true, fill: null, stroke: { color: '#000000' } });
    expect(drawn().anchors.length).toBeLessThan(9);
    expect([hand.steps(), selected()]).toEqual([['Pencil'], [drawn().id]]);

    hand.editor.select(['line']);
    // Begins 5 away from the line's end at (100, 100), close enough to continue it.
    draw('pencil', places([103, 104], [80, 160], [60, 220]));
    const { anchors, closed } = node('line');
    expect(closed).toBe(false);
    // The line was extended at its first anchor, so its points now run from the far end at 300
    // through 100 to the new end.
    expect(anchors.map(({ x }) => Math.round(x))).toEqual([300, 100, 60]);
    expect(selected()).toEqual(['line']);
  });

  // The stroke has the same two legs in both cases. Alt closes the path without adding an anchor.
  test.each<[Keys, number, boolean]>([
    [{}, 3, false],
    [{ alt: true }, 3, true],
  ])('a corner drawn with %j has %i anchors, closed: %s', (keys, count, closed) => {
    draw('pencil', drawnByHand(along([20, 250], [20, 380], [200, 380])), keys);
    expect(drawn().closed).toBe(closed);
    expect(drawn().anchors).toHaveLength(count);
  });

  test('nothing comes of a click, of Escape and of a locked layer', () => {
    for (const tool of ['paintbrush', 'pencil']) {
      hand.app.setTool(tool);
      hand.click([50, 50]);
    }
    // The pencil is still active from the loop. The release after Escape must not finish the
    // stroke.
    hand.press([50, 50]);
    hand.move([90, 90]);
    hand.key('Escape');
    hand.release([90, 90]);
    hand.editor.doc.transact('Lock', () => hand.editor.doc.update('layer', { locked: true }));
    hand.drag([
      [50, 50],
      [90, 90],
    ]);
    // Locking the layer is itself an undo step and the only one, so none of the attempts before or
    // after it left a trace.
    expect(hand.steps()).toEqual(['Lock']);
    expect(hand.app.toastHost.textContent).toContain('The target layer is locked or hidden.');
  });

  test.each(['pencil', 'paintbrush'])('%s: a path is led on once somebody has selected it', tool => {
    const count = () => hand.editor.doc.children('layer').length;
    const before = count();
    // A "k" in three strokes that touch each other.
    draw(tool, places([50, 250], [50, 290]));
    // Begins about 2 from the end of the first stroke, which is selected merely because it was
    // just drawn, so a new path results.
    draw(tool, places([51, 288], [70, 250]));
    draw(tool, places([69, 252], [60, 270], [72, 290]), { pointerType: 'touch' });
    expect(count()).toBe(before + 3);
    // What is selected again by undo was still only drawn.
    hand.editor.doc.undo();
    // Undo left two of the three strokes, so a count of three again shows that this one became a
    // path of its own.
    draw(tool, places([69, 252], [90, 250]));
    expect(count()).toBe(before + 3);

    hand.app.setTool('selection');
    // Clicks the latest path, which now counts as selected by the user.
    hand.click([80, 251]);
    // Each stroke begins about 3 from the path's current end. The second one shows that the path
    // can still be continued after the first.
    for (const [x, y] of [
      [90, 250],
      [120, 270],
    ] as const)
      draw(tool, places([x + 2, y + 2], [x + 30, y + 20]));
    expect([count(), selected()]).toEqual([before + 3, [drawn().id]]);
    // The path now reaches from 69 to 150, which is 81 wide.
    expect(hand.editor.nodeBounds(drawn().id)).toMatchObject({ w: expect.closeTo(81, 0) });
  });

  test('every short stroke counts, however quickly one follows another', () => {
    hand.app.setTool('paintbrush');
    Object.assign(hand.app.tool!, { keepSelected: false });
    // Pointer events use window coordinates, so the position of the canvas has to be added.
    const { left, top } = hand.app.canvasHost.getBoundingClientRect();
    // Runs four times without waiting in between, so each stroke begins right after the previous
    // one ends.
    for (const _ of 'abcd')
      for (const [type, x, y] of [
        ['pointerdown', 50, 250],
        ['pointermove', 52, 254],
        ['pointerup', 52, 254],
      ] as const) {
        const place = { clientX: left + x, clientY: top + y, pointerId: 1, pointerType: 'pen' };
        hand.app.canvasHost.dispatchEvent(new PointerEvent(type, place));
      }
    expect(hand.steps()).toEqual(Array(4).fill('Paintbrush'));
  });

  test('the brush paints round strokes as wide as the brackets say', () => {
    hand.app.setTool('paintbrush');
    Object.assign(hand.app.tool!, { keepSelected: false });
    // The key reports that it was handled, and the width stops at 0.25 instead of reaching zero.
    // The other bracket then adds 1, which gives the 1.25 below.
    expect([hand.key('['), hand.editor.style.strokeWidth]).toEqual([true, 0.25]);
    hand.key(']');
    draw('paintbrush', places([10, 300], [50, 320], [90, 300]));
    const look = { fill: null, strokeWidth: 1.25, strokeCap: 'round', strokeJoin: 'round' };
    expect(drawn()).toMatchObject(look);
    // With `keepSelected` off, the finished stroke is not selected.
    expect([hand.steps(), selected()]).toEqual([['Paintbrush'], []]);
  });
});

test('smoothing takes anchors away only where the pointer passes, in one step', () => {
  hand.editor.select(['rough']);
  const before = node('rough').anchors;
  // Goes over part of the stretch twice within one drag.
  draw('smooth', places([200, 200], [300, 200], [210, 200]));
  const { anchors } = node('rough');
  expect(anchors.length).toBeLessThan(before.length - 5);
  // The anchors ahead of and behind the smoothed stretch must be exactly the old ones, not merely
  // close to them.
  expect(anchors.slice(0, 10)).toEqual(before.slice(0, 10));
  expect(anchors.slice(-5)).toEqual(before.slice(-5));
  hand.editor.doc.undo();
  // Compares identity: undo brings back the same array, so smoothing must not have changed it in
  // place.
  expect(node('rough').anchors).toBe(before);
});

test('smoothing a closed path across its start changes only that place', () => {
  const ring = createPath(
    drawnByHand(around(500, 250, 80), { samples: 60, tremble: 3 })
      .slice(1)
      .map(({ x, y }) => makeAnchor(x, y)),
    true,
    {},
    { id: 'ring' },
  );
  hand.editor.doc.transact('Add', () => hand.editor.doc.insert(ring, 'layer'));
  hand.editor.select(['ring']);
  draw('smooth', places([577, 225], [580, 250], [577, 275]));
  const { anchors, closed } = node('ring');
  expect(closed).toBe(true);
  expect(anchors.length).toBeLessThan(57);
  // Anchors near both ends of the list may change, because the stroke crosses the place where the
  // ring starts. The rest must survive, though their index may differ.
  for (const kept of ring.anchors.slice(12, -12)) expect(anchors).toContainEqual(kept);
});

test('the path eraser leaves pieces with the same look in the same place, or nothing', () => {
  hand.editor.select(['line']);
  // Crosses the line at 150 and 200. The stretch between the crossings runs 50 below it and erases
  // nothing.
  draw('path-eraser', places([150, 50], [150, 150], [200, 150], [200, 50]));
  // The pieces take the place of the line at the front of the layer, before the trembling line and
  // the group.
  const pieces = hand.editor.doc.children('layer').slice(0, 3) as PathNode[];
  expect(pieces.map(({ anchors }) => anchors.map(({ x }) => Math.round(x)))).toEqual([
    [100, 144],
    [156, 194],
    [206, 300],
  ]);
  expect(selected()).toEqual(pieces.map(({ id }) => id));
  expect(hand.steps()).toEqual(['Erase']);

  hand.editor.select(['inner']);
  // The rectangle is 4 wide and its corners are less than 3 from this point, so all of it
  // disappears. Its group is then empty and goes too.
  hand.click([402, 22]);
  expect(node('group')).toBeUndefined();
});

test('the path eraser follows rounded corners as they are drawn', () => {
  const corner = { r: 30, type: 'round' } as const;
  // The remainder is 0 for the first and last point, and spreading 0 adds nothing. The two points
  // in the middle get the rounding.
  const bent = places([500, 400], [500, 300], [600, 300], [600, 500]).map(({ x, y }, i) => ({
    ...makeAnchor(x, y),
    ...(i % 3 && { corner }),
  }));
  const { doc } = hand.editor;
  doc.transact('Bent', () => doc.insert(createPath(bent, false, {}, { id: 'bent' }), 'layer'));
  hand.editor.select(['bent']);
  hand.app.setTool('path-eraser');
  // In the middle of the first rounding, 12 points away from its corner.
  hand.click([508.8, 308.8]);
  const pieces = doc.children('layer').slice(-2) as PathNode[];
  // The roundings count as real curves here. The first piece has its start, the beginning of the
  // arc and the cut. The second has the cut, the end of that arc, both ends of the other arc and
  // the last point.
  expect(pieces.map(({ anchors }) => anchors.length)).toEqual([3, 5]);
  // The arcs are now part of the outline, so corner data left on an anchor would round it a second
  // time.
  expect(pieces.some(({ anchors }) => anchors.some(({ corner }) => corner))).toBe(false);
});
