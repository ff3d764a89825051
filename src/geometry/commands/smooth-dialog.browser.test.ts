/*
 * Opens the Smooth dialog on a rectangle, moves the slider and leaves by a button, once with
 * Cancel and once with OK. The order matters, because Cancel must leave the original record in
 * place for the second run.
 */
import { afterEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { smoothDialog } from './smooth-dialog';

let close = () => {};
afterEach(() => close());

test('smoothing is seen at once, taken back by Cancel and one step after OK', async () => {
  const hand = await startHand(drawing(rectPath('a', 0, 0, 100, 50)));
  close = hand.close;
  const { doc } = hand.editor;
  const before = doc.get('a');
  hand.editor.select(['a']);
  const smooth = async (button: string) => {
    const closed = smoothDialog(hand.app);
    const slider = document.querySelector<HTMLInputElement>('[aria-label="Smoothing"]')!;
    slider.value = '30';
    // Setting `value` from a script fires no event, so the test sends it.
    slider.dispatchEvent(new Event('input'));
    expect(doc.get('a')).not.toBe(before);
    await pressInDialog(button);
    await closed;
    return [doc.get('a') === before, doc.tx, hand.steps()];
  };
  expect(await smooth('Cancel')).toEqual([true, null, []]);
  expect(await smooth('OK')).toEqual([false, null, ['Smooth']]);
});
