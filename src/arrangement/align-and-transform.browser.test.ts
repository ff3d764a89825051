/*
 * Tests the Align and Transform panels and the command that resets a bounding box, on one small
 * drawing that is set up anew before each test. The `panel` helper opens a panel, waits until it
 * has loaded, and returns functions that find its controls by their labels. Selecting through the
 * editor is followed by an explicit `update()`, after which the tests read the state of the
 * controls and the document.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { frameAngleOf } from '../core/bounds/frame-angle';
import { createImage, createPath } from '../core/document/create-node';
import { lineAnchors } from '../core/geometry/shapes';
import { menuItems } from '../shell/commands/menu-items';
import { installArrangeFeatures } from './install';

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(
    drawing(
      rectPath('a', 0, 0, 20, 20),
      rectPath('b', 50, 10, 20, 20),
      rectPath('c', 200, 60, 20, 20),
      createImage('none', 40, 40, undefined, { id: 'image' }),
      createPath(lineAnchors(0, 0, 10, 10), false, {}, { id: 'turned', frameAngle: 30 }),
    ),
    installArrangeFeatures,
  );
});
afterEach(() => hand.close());

/**
 * Left edges of the three rectangles in a fixed order, so that an object that wrongly moved shows
 * up as well.
 */
const left = () => ['a', 'b', 'c'].map(id => hand.editor.nodeBounds(id)!.x);
const panel = async (id: string) => {
  hand.app.openPanel(id);
  const loaded = await hand.app.dock.panels.get(id)!.loaded();
  const control = (label: string) => loaded.el.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)!;
  return {
    control,
    text: () => loaded.el.querySelector('.panel-note')!.textContent,
    update: () => loaded.update(),
    // Assigning `value` from a script fires no event, so the field is focused first and blurred
    // last: leaving it is what commits the number.
    type(label: string, value: string) {
      control(label).focus();
      control(label).value = value;
      control(label).blur();
    },
    choose: (label: string) =>
      menuItems(hand.app, loaded.menu()).find(item => item.label === label)!.run!(hand.app),
  };
};

it('spaces objects out beside a key object, and evenly without one', async () => {
  const { editor, app } = hand;
  const align = await panel('align');
  editor.select(['a', 'b']);
  align.update();
  const space = () => align.control('Horizontal Distribute Space');
  expect([space().disabled, align.control('Distribute spacing').disabled]).toEqual([true, true]);
  align.choose('Align to Key Object');
  const note = 'Click a selected object to change the key object.';
  await vi.waitFor(() => expect([align.control('Align To').value, align.text()]).toEqual(['key', note]));
  align.type('Distribute spacing', '10');
  space().click();
  // `b` is the key object and stays at 50. `a` is 20 wide, so a gap of 10 puts it at 50 - 10 - 20
  // = 20. `c` isn't selected and stays at 200.
  await vi.waitFor(() => expect(left()).toEqual([20, 50, 200]));
  align.choose('Align to Artboard');
  align.control('Horizontal Align Right').click();
  await vi.waitFor(() => expect(left()).toEqual([580, 580, 200]));
  expect(app.alignKey).toBeNull();
});

it('shears to the angle that was typed, however sheared a picture is already', async () => {
  const { editor } = hand;
  const transform = await panel('transform');
  editor.select(['image']);
  transform.update();
  for (const angle of ['20', '-35', '90']) transform.type('Shear', angle);
  // The angles are absolute: −35 after 20 shows −35°, not −15°. 90 is refused, so it adds no third
  // step and the field shows the last valid angle.
  expect([transform.control('Shear').value, hand.steps()]).toEqual(['-35°', ['Shear', 'Shear']]);
  transform.choose('Transform Pattern Only');
  expect(transform.text()).toBe('Transforms patterns only.');
});

it('measures a turned object upright again', async () => {
  const { editor, app } = hand;
  editor.select(['turned']);
  expect(editor.selectionFrame()!.angle).toBe(30);
  await app.commands.run('object.resetBoundingBox');
  // Once the angle is 0 there is nothing left to reset, which disables the command.
  expect([frameAngleOf(editor.doc.get('turned')), app.commands.isEnabled('object.resetBoundingBox')]).toEqual(
    [0, false],
  );
});
