import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { GroupNode } from '../../core/document/node';
import { applyStyleToSelection, commonStyleValue } from '../../editing/operations/apply-paint';
import { installBlends } from './install';

let hand: Hand;
afterEach(() => hand.close());

const solid = (color: string) => ({ type: 'solid' as const, color });
const begin = async () => {
  hand = await startHand(
    drawing(
      rectPath('a', 0, 0, 40, 40, { fill: solid('#000000') }),
      rectPath('b', 200, 0, 40, 40, { fill: solid('#ffffff') }),
      rectPath('c', 0, 200, 40, 40, { fill: solid('#00ff00') }),
    ),
    installBlends,
  );
};
const layer = () => hand.editor.doc.children('layer');
const blend = () => layer().find(node => node.type === 'group') as GroupNode;

test('two clicks with the Blend tool join two objects, and a click on a step selects the blend', async () => {
  await begin();
  hand.app.setTool('blend');
  hand.click([20, 20]);
  hand.click([20, 20]);
  hand.click([500, 300]);
  hand.click([20, 20]);
  hand.tapMod();
  hand.click([220, 20]);
  await expect.poll(() => hand.steps()).toEqual(['Make Blend']);
  expect(blend().children).toEqual(['a', 'b']);
  hand.app.setTool('selection');
  hand.editor.clearSelection();
  hand.click([120, 20]);
  expect(hand.editor.topSelection()).toEqual([blend().id]);
  hand.editor.isolation = blend().id;
  hand.app.setTool('blend');
  hand.hover([20, 220]);
  expect(hand.editor.hover).toBeNull();
  hand.hover([20, 20]);
  expect(hand.editor.hover).toBe('a');
});

test('the whole blend is painted without the path that its steps follow', async () => {
  await begin();
  const { app, editor } = hand;
  editor.select(['a', 'b']);
  await app.commands.run('blend.make');
  editor.select([blend().id, 'c']);
  await app.commands.run('blend.replaceSpine');
  const red = solid('#ff0000');
  applyStyleToSelection(editor, { fill: red, stroke: red });
  expect(editor.doc.get('c')).toMatchObject({ fill: null, stroke: null });
  expect(commonStyleValue(editor, 'fill')).toEqual(red);
  editor.select(['c']);
  applyStyleToSelection(editor, { stroke: red });
  expect(editor.doc.get('c')).toMatchObject({ stroke: red });
  // Outside of the blend it is a path like others again.
  editor.doc.transact('Move', () => editor.doc.move('c', 'layer'));
  expect(editor.doc.get('c')).toMatchObject({ fill: solid('#00ff00'), blendSpine: undefined });
});

test('options show on the blend while they are chosen; the panel changes it in one step a drag', async () => {
  await begin();
  const { app, editor } = hand;
  const first = app.commands.run('blend.options');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('No blend is selected'));
  await pressInDialog('Cancel');
  await first;
  editor.select(['a', 'b']);
  await app.commands.run('blend.make');
  const done = app.commands.run('blend.options');
  const field = async <T extends Element>(selector: string) =>
    vi.waitFor(() => {
      const found = topDialog()?.querySelector<T>(selector);
      if (!found) throw new Error(`No ${selector}`);
      return found;
    });
  const spacing = await field<HTMLSelectElement>('select');
  (await field<HTMLInputElement>('input[type=checkbox]')).click();
  spacing.value = 'steps';
  spacing.dispatchEvent(new Event('change', { bubbles: true }));
  expect(blend().blend).toMatchObject({ spacing: 'steps' });
  await pressInDialog('Cancel');
  await done;
  expect(blend().blend).toMatchObject({ spacing: 'smooth' });

  app.openPanel('blend');
  await vi.waitFor(() => expect(document.querySelector('[aria-label=Strength]')).toBeTruthy());
  const slider = document.querySelector<HTMLInputElement>('[aria-label=Strength]')!;
  expect(slider.disabled).toBe(true);
  const easing = document.querySelector<HTMLSelectElement>('[aria-label="Spacing curve"]')!;
  easing.value = 'in';
  easing.dispatchEvent(new Event('change'));
  for (const value of ['60', '70', '80']) {
    slider.value = value;
    slider.dispatchEvent(new Event('input'));
  }
  expect(blend().blend).toMatchObject({ easing: 'in', easeAmount: 0.8 });
  expect(hand.steps()).toEqual(['Make Blend', 'Blend Options', 'Blend Options']);
});
