/*
 * Drives the drawing tools in a real editor through simulated pointer and key input and checks the
 * nodes that result. Each test gets a new `hand` with its own document, and the helpers read what
 * was drawn back from the layer "layer". `begin` leaves a drag open, so that a test can press keys
 * or move on before it releases, while `enter` goes through the dialog that a click opens. Many
 * tests also look at the undo steps, since a whole drag has to count as one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup } from '../../core/document/create-node';
import type { GroupNode, PathNode } from '../../core/document/node';
import type { LiveShape } from '../../core/geometry/types';
import { shapeDrawHooks } from './drawing-plane';

type Keys = Parameters<Hand['click']>[1];

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(drawing());
  // With guides and point snapping off, shapes end exactly at the coordinates that a test passes.
  hand.editor.setViewOption('alignmentGuides', false);
  hand.editor.setViewOption('snapToPoint', false);
});
afterEach(() => {
  hand.close();
  // The hooks outlive a test, so one left registered would also change the drags of the next.
  shapeDrawHooks.clear();
});

/**
 * The last child of the layer is the newest shape. It is undefined while the layer is empty, which
 * the tests for canceled drags rely on.
 */
const drawn = () => hand.editor.doc.children('layer').at(-1);
const shape = () => (drawn() as PathNode).shape;
const children = () => hand.editor.doc.children((drawn() as GroupNode).id) as PathNode[];

/** Begins a drag with a tool from (100, 100). */
function begin(tool: string, to: readonly [number, number], keys?: Keys): void {
  hand.app.setTool(tool);
  hand.press([100, 100]);
  hand.move(to, keys);
}

/** Clicks with a tool and answers its dialog. */
async function enter(tool: string, values: Record<string, string>, keys?: Keys): Promise<void> {
  hand.app.setTool(tool);
  hand.click([100, 100], keys);
  // The dialog isn't there right after the click, so this polls until it is.
  const dialog = await vi.waitFor(() => {
    expect(document.querySelector('dialog')).not.toBeNull();
    return document.querySelector('dialog')!;
  });
  for (const [label, value] of Object.entries(values)) {
    const row = [...dialog.querySelectorAll('.form-row, label')].find(each =>
      each.textContent?.startsWith(label),
    );
    const field = row!.querySelector('input')!;
    field.value = value;
    // Setting `value` from a script fires no event, so the form has to be told.
    field.dispatchEvent(new Event('change', { bubbles: true }));
  }
  dialog.querySelector<HTMLButtonElement>('.btn.primary')!.click();
  await expect.poll(() => document.querySelector('dialog')).toBeNull();
  // One more turn of the event loop lets code that waits for the answer of the dialog finish
  // before the test goes on.
  await new Promise(resolve => setTimeout(resolve));
}

// Guides are on here. If an edge were pulled to a guide, sides of 3 and 5 could collapse to zero.
test('what is smaller than the reach of a snap is not pulled flat', () => {
  const { editor } = hand;
  editor.doc.transact('Add', () => editor.doc.insert(rectPath('a', 60, 60, 80, 80), 'layer'));
  editor.setViewOption('alignmentGuides', true);
  begin('rectangle', [103, 105]);
  hand.release([103, 105]);
  expect(shape()).toMatchObject({ w: 3, h: 5 });
});

// The start is always (100, 100). Without keys it is a corner of the box: 60 by 20 has its center
// at (130, 110). Shift takes the longer side for both, still toward the pointer, so the square
// reaches from x 40 to 100 and from y 100 to 160. Alt makes the start the center, which doubles 60
// by 20 to 120 by 40. Polygon and star use the distance of 60 as their radius.
test.each<[string, readonly [number, number], Keys, Partial<LiveShape>]>([
  ['rectangle', [160, 120], {}, { kind: 'rect', cx: 130, cy: 110, w: 60, h: 20 }],
  ['rectangle', [40, 120], { shift: true }, { kind: 'rect', cx: 70, cy: 130, w: 60, h: 60 }],
  ['ellipse', [160, 120], { alt: true }, { kind: 'ellipse', cx: 100, cy: 100, w: 120, h: 40 }],
  ['polygon', [160, 100], {}, { kind: 'polygon', cx: 100, cy: 100, r: 60, sides: 6, angle: 90 }],
  ['star', [160, 100], { shift: true, alt: true }, { kind: 'star', r1: 60, points: 5, angle: 0 }],
  ['line', [160, 110], { shift: true, alt: true }, { kind: 'line', y1: 100, y2: 100 }],
])('%s dragged to %j with %j', (tool, to, keys, expected) => {
  begin(tool, to, keys);
  hand.release(to, keys);
  expect(shape()).toMatchObject(expected);
  expect(hand.editor.topSelection()).toEqual([drawn()!.id]);
  expect(hand.steps()).toHaveLength(1);
});

test('a drag takes Space, arrows and Escape', () => {
  begin('rounded-rectangle', [140, 140]);
  const radii = () => (shape() as { radii: number[] }).radii[0];
  // The corners of a 40 by 40 box can have a radius of at most 20, which ArrowRight sets at once,
  // and ArrowLeft sets 0. A key that isn't handled would put false in the list.
  expect(['ArrowUp', 'ArrowRight', 'ArrowLeft'].map(key => hand.key(key) && radii())).toEqual([13, 20, 0]);
  // With Space held, the move by (10, 20) shifts the shape instead of resizing it: the center goes
  // from (120, 120) to (130, 140).
  hand.app.input.spaceDown = true;
  hand.move([150, 160]);
  hand.app.input.spaceDown = false;
  expect(shape()).toMatchObject({ cx: 130, cy: 140, w: 40, h: 40 });
  expect(hand.key('Escape')).toBe(true);
  // The button is still down after Escape, so its release must not bring the shape back or record
  // a step.
  hand.release([150, 160]);
  expect([drawn(), hand.steps(), hand.editor.feedback]).toEqual([undefined, [], null]);
});

test('with Mod held a star keeps its inner radius, and afterwards the proportion', () => {
  begin('star', [140, 100]);
  const inner = () => (shape() as { r2: number }).r2;
  // The outer radius doubles from 40 to 80 while the inner one stays at 20. Without Mod the ratio
  // of one half applies again, so 40 gives 20 and 80 gives 40.
  hand.move([180, 100], { mod: true });
  expect(inner()).toBe(20);
  hand.move([140, 100]);
  expect(inner()).toBe(20);
  hand.move([180, 100]);
  expect(inner()).toBe(40);
});

test('the trail key leaves a shape behind every few pixels, as one undo step', () => {
  const press = (type: string) =>
    window.dispatchEvent(new KeyboardEvent(type, { code: 'Backquote', key: '`' }));
  press('keydown');
  begin('rectangle', [110, 110]);
  // Four positions are passed with the key down, yet only three shapes are selected at the end, so
  // a move that is too short leaves nothing behind.
  for (const x of [111, 114, 118]) hand.move([x, 110]);
  press('keyup');
  hand.move([130, 130]);
  hand.release([130, 130]);
  expect(hand.editor.topSelection()).toHaveLength(3);
  expect(hand.steps()).toEqual(['Rectangle']);
});

test('grids are redrawn in place while keys add lines', () => {
  begin('rect-grid', [200, 200]);
  const id = drawn()!.id;
  expect(children()).toHaveLength(9);
  // One line more and two fewer turn 9 children into 8. The group keeps its id throughout.
  hand.key('ArrowUp');
  hand.key('ArrowLeft');
  hand.key('ArrowLeft');
  expect([drawn()!.id, children().length]).toEqual([id, 8]);
  const [first] = children();
  hand.move([300, 300]);
  // A move that doesn't change the number of lines updates the existing children, so their ids
  // stay.
  expect(children()[0].id).toBe(first.id);
  hand.release([300, 300]);
  expect(hand.steps()).toEqual(['Rectangular Grid']);
});

test('an arc can be closed and turned over while it is drawn; closed it is filled', () => {
  begin('arc', [200, 200]);
  expect(drawn()).toMatchObject({ closed: false, fill: null });
  hand.key('c');
  expect(drawn()).toMatchObject({ closed: true, fill: { type: 'solid' }, anchors: { length: 3 } });
  const bulge = () => (drawn() as PathNode).anchors[0].ox > 100;
  // The array is evaluated from left to right, so the key is pressed between the two readings.
  expect([bulge(), hand.key('x'), bulge()]).toEqual([true, true, false]);
});

test('up and down change the decay of a spiral while Mod is held', () => {
  begin('spiral', [160, 100]);
  const size = () => hand.editor.nodeBounds(drawn()!.id)!.w;
  const before = size();
  // The first move with Mod only sets the starting point. The second is 40 pixels higher, which
  // adds 40 / 4 = 10 to the default decay of 80. The width stays below 130 because the radius is
  // still 60, although the pointer is now 200 away.
  hand.move([300, 140], { mod: true });
  hand.move([300, 100], { mod: true });
  expect(hand.app.prefs.get('toolOptions.spiral')).toMatchObject({ decay: 90 });
  expect([size() > before, size() < 130]).toEqual([true, true]);
});

describe('by numbers', () => {
  test('a click asks for the size; with Alt it is the center', async () => {
    await enter('rectangle', { Width: '50', Height: '1 in' });
    // The click is the top left corner, and an inch is 72 points, so the center is at (100 + 25,
    // 100 + 36).
    expect(shape()).toMatchObject({ cx: 125, cy: 136, w: 50, h: 72 });
    await enter('ellipse', { Width: '50', Height: '50' }, { alt: true });
    expect(shape()).toMatchObject({ cx: 100, cy: 100 });
    // A radius of 0 creates nothing, hence no third step.
    await enter('polygon', { Radius: '0' });
    expect(hand.steps()).toEqual(['Rectangle', 'Ellipse']);
  });

  test('options are kept within what a shape bears', async () => {
    // A decay of 120 is stored as 99. Two quarter turns need three anchors.
    await enter('spiral', { Decay: '120', Segments: '2' });
    expect(hand.app.prefs.get('toolOptions.spiral')).toMatchObject({ decay: 99, segments: 2 });
    expect((drawn() as PathNode).anchors).toHaveLength(3);
    await enter('line', { Length: '10', Angle: '90' });
    // Angles run counterclockwise while y points down, so 90 degrees leads up from y 100 to 90.
    expect(shape()).toMatchObject({ x1: 100, y1: 100, x2: 100, y2: 90 });
    await enter('polar-grid', { 'Concentric Dividers': '2', 'Radial Dividers': '0', 'Create Compound': '' });
    expect(children()).toHaveLength(3);
  });
});

test.each(['rectangle', 'line', 'rect-grid', 'pen'])(
  '%s: what is deleted while it is drawn leaves no step',
  async tool => {
    begin(tool, [200, 200]);
    await hand.app.commands.run('edit.clear');
    // The pointer goes on after the shape is gone. This must neither recreate it nor leave a
    // transaction open.
    hand.move([220, 220]);
    hand.release([220, 220]);
    expect([drawn(), hand.steps(), hand.editor.doc.tx]).toEqual([undefined, [], null]);
  },
);

test('in an isolated clip group new shapes stay below the clipping path', () => {
  const { doc } = hand.editor;
  doc.transact('Clip', () => {
    doc.insert(createGroup([], { id: 'g', clip: true }), 'layer');
    doc.insert(rectPath('m', 0, 0, 300, 300), 'g');
  });
  hand.editor.isolation = 'g';
  begin('rectangle', [200, 200]);
  hand.release([200, 200]);
  // The last child of a clip group is its clipping path. A shape inserted above "m" would take
  // over that role.
  expect(doc.get('g')!.children!.at(-1)).toBe('m');
});

test('a drawing plane maps the drag and takes what is drawn', () => {
  shapeDrawHooks.add(() => ({
    // Doubling maps the drag from 100 to 120 onto 200 to 240, so the width is 40 and the center
    // 220. From x 150 on there is no point on the plane, and the shape keeps its last size.
    toPlane: (x, y) => (x < 150 ? { x: 2 * x, y: 2 * y } : null),
    insert: (doc, node, layer, descendants) =>
      doc.insert({ ...node, name: 'on plane' }, layer, 0, descendants).id,
  }));
  begin('rectangle', [120, 120]);
  hand.move([200, 120]);
  hand.release([200, 120]);
  expect(drawn()).toMatchObject({ name: 'on plane', shape: { cx: 220, w: 40 } });
});
