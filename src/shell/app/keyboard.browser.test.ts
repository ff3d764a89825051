import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { IS_MAC } from '../../base/platform';
import type { PathNode } from '../../core/document/node';
import { transactionsEnded } from '../../editing/operations/results';
import { transformAgain } from '../../editing/operations/transform-selection';
import { topDialog } from '../ui/top-dialog';

let hand: Hand;
afterEach(() => hand.close());

test('nothing changes artwork during a drag: Delete waits for its end, and undo gives up the drag alone', async () => {
  hand = await startHand(drawing());
  const { app, editor, steps } = hand;
  const point = (type: string, x: number) =>
    app.canvasHost.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, clientX: x, clientY: x, buttons: 1, bubbles: true }),
    );
  const key = (name: string, ctrlKey = false) =>
    app.canvasHost.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, ctrlKey, bubbles: true, cancelable: true }),
    );
  const drag = (): void => {
    point('pointerdown', 300);
    point('pointermove', 360);
  };
  app.setTool('rectangle');
  drag();
  key('Delete');
  expect(editor.doc.tx?.label).toBe('Rectangle');
  point('pointerup', 360);
  await expect.poll(steps).toEqual(['Rectangle', 'Clear']);
  drag();
  key('Delete');
  key('z', true);
  point('pointermove', 400);
  point('pointerup', 400);
  expect([editor.doc.tx, steps()]).toEqual([null, ['Rectangle', 'Clear']]);
});

test('what a held arrow moves among thousands of objects is one step, whatever ends it', async () => {
  const squares = Array.from({ length: 500 }, (_, i) => rectPath(`r${i}`, 10 * i, 0, 8, 8));
  hand = await startHand(drawing(...squares));
  const { app, editor, steps } = hand;
  const left = (id: string) => (editor.doc.get(id) as PathNode).anchors[0].x;
  const press = (type: string, init: KeyboardEventInit) =>
    app.canvasHost.dispatchEvent(new KeyboardEvent(type, { bubbles: true, cancelable: true, ...init }));
  const hold = (times: number): void => {
    press('keydown', { key: 'ArrowRight' });
    for (let i = 1; i < times; i++) press('keydown', { key: 'ArrowRight', repeat: true });
  };
  const was = left('r7');
  editor.select(squares.map(({ id }) => id));
  const shownX = () => Number.parseFloat(app.root.querySelector<HTMLInputElement>('[aria-label="X"]')!.value);
  await expect.poll(shownX).toBeGreaterThan(0);
  const x = shownX();
  hold(20);
  expect([left('r7') - was, editor.dragPreview?.matrix[4]]).toEqual([1, 19]);
  await expect.poll(() => shownX() - x).toBe(20);
  press('keyup', { key: 'ArrowRight' });
  expect([left('r7') - was, editor.dragPreview, steps()]).toEqual([20, null, ['Move']]);
  transformAgain(editor);
  expect(left('r7') - was).toBe(21);
  editor.doc.undo();
  // What has been on its way is selected once the key is released, and stays where it is.
  hold(5);
  const arrived = transactionsEnded(editor.doc).then(() => editor.select(['r3']));
  await Promise.resolve();
  press('keyup', { key: 'ArrowRight' });
  await arrived;
  expect([left('r7') - was, editor.topSelection()]).toEqual([25, ['r3']]);
  editor.doc.undo();
  hold(5);
  press('keydown', { key: 'z', ctrlKey: !IS_MAC, metaKey: IS_MAC });
  expect([left('r7') - was, steps()]).toEqual([20, ['Move']]);
});

test('a held key answers one dialog, and goes on in no other place until it is pressed again', async () => {
  hand = await startHand(drawing());
  const { app } = hand;
  const heard = vi.spyOn(app.tool!, 'onKeyDown').mockReturnValue(true);
  const press = (key: string, repeat = false) =>
    (topDialog() ?? app.canvasHost).dispatchEvent(
      new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true }),
    );
  const [below, above] = ['Below', 'Above'].map(title => app.dialogs.confirm({ title, message: '' }));
  press('Enter');
  expect(await above).toBe(true);
  press('Enter', true);
  expect(topDialog()?.textContent).toContain('Below');
  press('Enter');
  expect(await below).toBe(true);
  press('Enter', true);
  expect(heard).not.toHaveBeenCalled();
  press('ArrowRight');
  press('ArrowRight', true);
  expect(heard).toHaveBeenCalledTimes(2);
});
