import { afterEach, expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';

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
