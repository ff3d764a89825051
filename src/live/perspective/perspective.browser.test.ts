/*
 * Drives the perspective tools with simulated pointer, key and dialog input in a running app and
 * checks what ends up in the document. Each test starts afresh with one plain rectangle and a
 * visible, snapping grid. Places are mostly given in plane coordinates and projected to the page,
 * so that a drag hits what is seen, while results are largely read back as the flat coordinates of
 * the stored paths. The lists of undo steps check that a gesture leaves a single entry under the
 * expected name.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createText } from '../../core/document/create-node';
import type { PathNode, TextNode } from '../../core/document/node';
import { measuredFrame } from '../../editing/gestures/measured-frame';
import { typeTransform } from '../../tools/properties/transform-section';
import { cornerWidgetTargets } from '../../tools/widgets/corner-targets';
import { attachToPlane } from './attach-to-plane';
import { perspectiveCamera, projectGridPoint } from './camera';
import { docPerspectiveGrid } from './document-grid';
import { allPerspectivePresets } from './grid-presets';
import { installPerspective } from './install';
import type { PerspectivePlane } from './perspective-grid';
import { isPerspectiveAttachment, type PerspectiveAttachment } from './perspective-group';
import { storeGrid } from './store-grid';
import { setPerspectiveView } from './view-state';

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(drawing(rectPath('plain', 250, 100, 40, 30)), installPerspective);
  // Stored presets are emptied so that the count of 7 in the dialog test does not depend on what
  // the preferences held before.
  hand.app.prefs.set('perspectivePresets', []);
  setPerspectiveView(hand.editor, { visible: true, snap: true });
});
afterEach(() => hand.close());

/**
 * Looked up at each call, since drags, dialogs and undo change which grid applies.
 */
const grid = () => docPerspectiveGrid(hand.editor.doc);
const groups = () => [...hand.editor.doc.nodes.values()].filter(isPerspectiveAttachment);
/** Where a place on a plane of the grid is seen. */
const at = (plane: PerspectivePlane, a: number, b: number, offset = 0): [number, number] => {
  // On a wall `a` is the distance from the corner and `b` the height above the ground: (60, 30) on
  // the right wall belongs to the flat place ox + 60, oy - 30. The assertion presumes a point that
  // the camera can see.
  const { x, y } = projectGridPoint(perspectiveCamera(grid()), plane, offset, a, b)!;
  return [x, y];
};
/**
 * The stop halfway gives the tool a move before the last one, as a real drag would.
 */
const drag = (from: [number, number], to: [number, number], keys = {}) =>
  hand.drag([from, [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2], to], keys);

test('shapes are drawn on the active plane, from grid line to grid line', () => {
  const { app, editor, steps } = hand;
  app.setTool('rectangle');
  // No grid is stored yet, so this place comes from the one that docPerspectiveGrid gives for a
  // document without its own.
  const [x, y] = at('right', 60, 30);
  // With no active plane the same drag must leave a plain rectangle and no group.
  setPerspectiveView(editor, { plane: 'none' });
  drag([x + 1, y - 1], at('right', 150, 120));
  expect(groups()).toEqual([]);

  setPerspectiveView(editor, { plane: 'right' });
  // The press is 1 off in both directions, and snapping has to bring it to (60, 30). That is why
  // the sides come out as 150 - 60 = 90 and 120 - 30 = 90.
  drag([x + 1, y - 1], at('right', 150, 120));
  const [group] = groups();
  expect(group.live).toMatchObject({ plane: 'right', offset: 0 });
  const { ox, oy } = grid();
  const box = geometricBounds(editor.doc, editor.doc.get(group.children[0]));
  expect(box).toMatchObject({ x: expect.closeTo(ox + 60), w: expect.closeTo(90), h: expect.closeTo(90) });
  expect(box!.y + box!.h).toBeCloseTo(oy - 30);
  expect([...editor.selection]).toEqual([group.id]);
  expect(steps()).toEqual(['Rectangle', 'Rectangle']);
  // The group and the stored grid go with one undo, so drawing, attaching and storing the grid
  // have to share a single step.
  editor.doc.undo();
  expect(groups()).toEqual([]);
  expect(editor.doc.root.perspective).toBeUndefined();
});

test('the handles change the grid, and take art along with its plane', () => {
  const { app, editor, key, steps } = hand;
  setPerspectiveView(editor, { plane: 'floor' });
  app.setTool('rectangle');
  drag(at('floor', 60, 60), at('floor', 90, 120));
  app.setTool('perspective-grid');
  const { extent, horizon, px, vr } = grid();

  // The right vanishing point is pulled far to the left of `px`, but has to stop 2 to the right of
  // it.
  drag([vr!, horizon], [0, horizon]);
  expect(grid().vr).toBe(px! + 2);
  editor.doc.undo();
  // The handle of the floor sits halfway along both of its extents. The same place at offset 60 is
  // where it must be dropped to raise the plane by 60.
  const handle = at('floor', extent.right / 2, extent.left / 2);
  const raised = at('floor', extent.right / 2, extent.left / 2, 60);
  // With both keys held the art is copied to the moved plane: one group stays at offset 0 and
  // another appears at 60.
  drag(handle, raised, { shift: true, alt: true });
  expect(grid().planes.floor).toBe(60);
  expect(
    groups()
      .map(({ live }) => live.offset)
      .sort(),
  ).toEqual([0, 60]);
  // The drag of the vanishing point was undone and therefore does not count as a step.
  expect(steps()).toEqual(['Rectangle', 'Move Plane and Objects']);

  // Escape in the middle of a drag brings everything back.
  const before = editor.doc.root.perspective;
  // The ground point is a handle too. There is no release here, so the drag is still running when
  // Escape comes.
  hand.press(at('right', 0, 0));
  hand.move([500, 200]);
  expect(grid().ox).not.toBe(before!.ox);
  expect(key('Escape')).toBe(true);
  // Identity is compared, not equality: cancelling has to restore the very object that was stored,
  // not write an equal one.
  expect(editor.doc.root.perspective).toBe(before);

  setPerspectiveView(editor, { lock: true });
  drag(at('right', 0, 0), [500, 200]);
  expect(editor.doc.root.perspective).toBe(before);
  // With no drag to cancel, Escape hides the grid instead.
  expect(key('Escape')).toBe(true);
  expect(editor.perspective!.visible).toBe(false);
});

test('the selection tool attaches plain objects and moves them in the scene', () => {
  const { app, editor, key, steps } = hand;
  setPerspectiveView(editor, { plane: 'right', snap: false });
  app.setTool('perspective-select');
  // The press is inside the plain rectangle, which spans 250 to 290 and 100 to 130. One drag both
  // attaches and moves it.
  drag([260, 115], [380, 130]);
  const [group] = groups();
  expect(group.children).toEqual(['plain']);
  // The path gives its flat width on the plane, and the group gives the width that is seen.
  // Comparing the two tells a move in the scene from a change of size.
  const width = () => geometricBounds(editor.doc, editor.doc.get('plain'))!.w;
  const flat = width();
  const seen = () => geometricBounds(editor.doc, editor.doc.get(group.id))!;
  const middle = (): [number, number] => [seen().x + seen().w / 2, seen().y + seen().h / 2];
  expect(middle()[0]).toBeGreaterThan(350);

  const [x, y] = middle();
  const near = seen().w;
  // Going right along the right wall leads away from the eye, so the art looks narrower while its
  // flat width stays.
  drag([x, y], [x + 150, y]);
  expect(width()).toBeCloseTo(flat);
  expect(seen().w).toBeLessThan(near);

  // With 5 held the plane moves, and not the art on it.
  const place = (editor.doc.get('plain') as PathNode).anchors[0];
  const from = middle();
  // The drag is spelled out because 5 has to be pressed between the press and the first move.
  hand.press(from);
  key('5');
  hand.move([from[0] - 4, from[1]]);
  hand.move([from[0] - 30, from[1]]);
  hand.move([from[0] - 40, from[1]]);
  hand.release([from[0] - 40, from[1]]);
  // Letting go of 5 is sent to the window by hand, so that the later arrows and drags move the art
  // again.
  window.dispatchEvent(new KeyboardEvent('keyup', { key: '5' }));
  expect((editor.doc.get(group.id) as PerspectiveAttachment).live.offset).not.toBe(0);
  expect((editor.doc.get('plain') as PathNode).anchors[0].x).toBeCloseTo(place.x);

  // Each arrow press moves by 1 on the plane, not on the page.
  for (let i = 0; i < 3; i++) key('ArrowRight');
  expect((editor.doc.get('plain') as PathNode).anchors[0].x).toBeCloseTo(place.x + 3);
  drag(middle(), [middle()[0] + 30, middle()[1]], { alt: true });
  expect(groups()).toHaveLength(2);
  // Three drags and three arrow presses give four moves, so the arrow presses are gathered into
  // one step.
  expect(steps()).toEqual(['Move', 'Move', 'Move', 'Move', 'Duplicate']);
});

test('what is on a plane has no corner widgets, which would stand at its flat places', () => {
  const { app, editor } = hand;
  app.setTool('selection');
  editor.select(['plain']);
  expect(cornerWidgetTargets(app)).toHaveLength(4);
  editor.doc.transact('Attach', () => attachToPlane(editor.doc, ['plain'], 'right'));
  // The path itself is selected here, not the group around it, since the path is what offered four
  // corners before.
  editor.select(['plain']);
  expect(cornerWidgetTargets(app)).toEqual([]);
});

test('the anchors of art on a plane are selected and dragged where they are seen', () => {
  const { app, editor, steps } = hand;
  const { doc } = editor;
  setPerspectiveView(editor, { plane: 'right', snap: false });
  app.setTool('rectangle');
  setPerspectiveView(editor, { snap: true });
  drag(at('right', 60, 60), at('right', 120, 120));
  const [{ id, children }] = groups();
  const { ox, oy } = grid();
  // Anchors are written as distance from the corner and height above the ground, rounded to hide
  // small errors of projection.
  const corners = () =>
    (doc.get(children[0]) as PathNode).anchors.map(({ x, y }) => [x - ox, oy - y].map(Math.round).join());
  expect(corners()).toEqual(['60,120', '120,120', '120,60', '60,60']);

  app.setTool('direct-selection');
  // Only the second corner is pressed, so it alone moves, by 30 along the wall and 60 up.
  drag(at('right', 120, 120), at('right', 150, 180));
  expect(corners()).toEqual(['60,120', '150,180', '120,60', '60,60']);
  // A segment moves with its ends, and a marquee takes the anchors in it.
  hand.hover(at('right', 90, 60));
  // The lower side is pressed at its middle, and both of its ends go down by 10.
  drag(at('right', 90, 60), at('right', 90, 50));
  expect(corners()).toEqual(['60,120', '150,180', '120,50', '60,50']);
  editor.clearSelection();
  const [x, y] = at('right', 60, 120);
  // The marquee reaches 9 to each side of the first corner as it is seen, too little to take in
  // another.
  drag([x - 9, y - 9], [x + 9, y + 9]);
  expect([...editor.anchors].map(([path, indexes]) => [path, ...indexes])).toEqual([[children[0], 0]]);
  expect(steps()).toEqual(['Rectangle', 'Move', 'Move']);
  doc.undo();
  doc.undo();
  expect(corners()).toEqual(['60,120', '120,120', '120,60', '60,60']);

  // Sizes and places are those on the plane.
  editor.selectAnchors(children[0], [1]);
  expect(measuredFrame(editor)).toMatchObject({ w: expect.closeTo(60), h: expect.closeTo(60) });
  // The width grows about the middle: 60 to 120 has its centre at 90, so a width of 80 runs from
  // 50 to 130.
  typeTransform(editor, 'w', 80);
  expect(corners()).toEqual(['50,120', '130,120', '130,60', '50,60']);
  // Rotating works on whole objects, so picking the tool turns the chosen anchor into a selection
  // of its group.
  app.setTool('rotate');
  expect([...editor.selection]).toEqual([id]);
});

test('many objects on a wall are dragged as they will be seen', () => {
  const { app, editor } = hand;
  setPerspectiveView(editor, { plane: 'right', snap: false });
  const ids = editor.doc.transact('Attach', () => {
    // The copies are 6 wide and stand 8 apart, from 320 to 558, so they reach well into the depth
    // of the wall.
    const copies = Array.from({ length: 30 }, (_, i) => rectPath(`c${i}`, 320 + 8 * i, 200, 6, 40));
    for (const copy of copies) editor.doc.insert(copy, 'layer');
    return attachToPlane(
      editor.doc,
      copies.map(({ id }) => id),
      'right',
    );
  });
  editor.select(ids);
  app.setTool('selection');
  const box = editor.selectionBounds(false)!;
  const from: [number, number] = [323, 220];
  hand.press(from);
  hand.move([from[0] + 40, from[1]]);
  hand.move([from[0] + 90, from[1]]);
  const shown = editor.selectionBounds(false)!;
  expect(shown.w).toBeLessThan(box.w);
  hand.release([from[0] + 90, from[1]]);
  // The bounds shown during the drag must equal the final ones exactly, which catches a preview
  // that is merely shifted and not projected again.
  expect(editor.selectionBounds(false)).toEqual(shown);
});

test('a grid is defined in a dialog, which shows it at once and takes it back', async () => {
  const { app, editor, steps } = hand;
  editor.doc.transact('Units', () => editor.doc.updateRoot({ units: 'mm' }));
  setPerspectiveView(editor, { visible: false });
  const open = async () => {
    // An async function that returns a promise settles with it, so awaiting `open()` would wait
    // until the dialog is closed. Callers keep the promise, wait for the dialog separately and
    // await the promise after pressing a button.
    const done = app.commands.run('perspective.define');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Define Perspective Grid'));
    return done;
  };
  const choose = (label: string, value: string) => {
    const row = [...topDialog()!.querySelectorAll('.form-row')].find(each =>
      each.textContent.startsWith(label),
    )!;
    const field = row.querySelector('select, input') as HTMLInputElement;
    field.value = value;
    // Setting a value from a script fires no event, so the change has to be sent for the dialog to
    // notice it.
    field.dispatchEvent(new Event('change', { bubbles: true }));
  };
  let done = open();
  await vi.waitFor(() => expect(topDialog()).toBeTruthy());
  choose('Preset', "Three Point, Worm's Eye");
  // The grid already follows the preset while the dialog is open. Cancel must then restore both
  // the type and the hidden state.
  expect(grid()).toMatchObject({ type: 'three', v3: { y: grid().oy - 1500 } });
  pressInDialog('Cancel');
  await done;
  expect(grid().type).toBe('two');
  expect(editor.perspective!.visible).toBe(false);

  done = open();
  await vi.waitFor(() => expect(topDialog()).toBeTruthy());
  choose('Scale', '50');
  pressInDialog('OK');
  expect(topDialog()!.querySelector('.form-error')!.textContent).toContain('closer than 1 pt');
  choose('Scale', '10');
  pressInDialog('OK');
  await done;
  expect(grid()).toMatchObject({ units: 'mm', scale: 10, cell: 3, every: 30 });
  // Neither the cancelled preset nor the refused scale leaves a step.
  expect(steps()).toEqual(['Units', 'Define Perspective Grid']);

  // Who only looks changes nothing, however odd the angle.
  editor.doc.transact('Grid', () => storeGrid(editor.doc, { ...grid(), vl: -177.7 }));
  const before = grid();
  done = open();
  await vi.waitFor(() => expect(topDialog()).toBeTruthy());
  pressInDialog('OK');
  await done;
  // Rounding the angle on its way through the form would shift both vanishing points.
  expect(grid().vl).toBeCloseTo(before.vl!);
  expect(grid().vr).toBeCloseTo(before.vr!);
  expect(allPerspectivePresets(app.prefs)).toHaveLength(7);
});

test('text on a wall is edited in a dialog and keeps the look of its letters', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  // The first run covers "Hello " with its space, and the second covers "world" in red.
  const runs = [{ len: 6 }, { len: 5, fill: { type: 'solid' as const, color: '#ff0000' } }];
  doc.transact('Text', () => doc.insert(createText('Hello world', 320, 250, { id: 'text', runs }), 'layer'));
  editor.select(['text']);
  setPerspectiveView(editor, { plane: 'right' });
  await app.commands.run('perspective.attach');
  const done = app.commands.run('perspective.editText');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Edit Text in Perspective'));
  const area = topDialog()!.querySelector('textarea')!;
  area.value = 'Hello brave world';
  area.dispatchEvent(new Event('input', { bubbles: true }));
  // The document follows the typing before OK is pressed.
  expect((doc.get('text') as TextNode).text).toBe('Hello brave world');
  pressInDialog('OK');
  await done;
  const text = doc.get('text') as TextNode;
  expect(text.text).toBe('Hello brave world');
  // The new word goes in between the runs, so the last five letters have to keep their red.
  expect(text.runs!.at(-1)).toMatchObject({ len: 5, fill: { color: '#ff0000' } });
});
