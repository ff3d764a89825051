import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../../test/fixtures/open-app';
import { installSlices } from './install';
import { sliceSelection } from './slice-selection';
import { docSlices } from './slices';

let hand: Hand;

afterEach(() => hand.close());

const rects = () =>
  docSlices(hand.editor.doc).map(slice => slice.kind === 'user' && [slice.x, slice.y, slice.w, slice.h]);

test('slices are drawn, moved, copied, resized and deleted by hand', async () => {
  hand = await startHand(drawing(), installSlices);
  const { app, editor } = hand;
  app.setTool('slice');
  hand.drag([
    [100, 100],
    [101, 101],
  ]);
  hand.drag([
    [10.4, 10.4],
    [15, 12],
    [60.2, 55.1],
  ]);
  hand.drag(
    [
      [100, 100],
      [130, 90],
    ],
    { shift: true },
  );
  expect(rects()).toEqual([
    [10, 10, 51, 46],
    [100, 70, 30, 30],
  ]);

  app.setTool('slice-select');
  hand.click([20, 20]);
  // Drags the bottom right handle beyond the top left one.
  hand.drag([
    [61, 56],
    [5, 0],
  ]);
  expect(rects()[0]).toEqual([5, 0, 5, 10]);
  hand.drag(
    [
      [115, 85],
      [125, 85],
    ],
    { alt: true },
  );
  hand.key('ArrowDown');
  hand.key('ArrowDown');
  expect(rects().slice(1)).toEqual([
    [100, 70, 30, 30],
    [110, 72, 30, 30],
  ]);
  expect(hand.steps().slice(-3)).toEqual(['Resize Slice', 'Duplicate Slice', 'Nudge Slice']);
  const copy = docSlices(editor.doc)[2].id;
  expect([...sliceSelection(editor)]).toEqual([copy]);
  // Clicking one of several selected slices selects only this one.
  hand.click([102, 72], { shift: true });
  expect(sliceSelection(editor).size).toBe(2);
  hand.click([115, 90]);
  expect([...sliceSelection(editor)]).toEqual([copy]);

  hand.press([115, 90]);
  hand.move([215, 90]);
  hand.key('Escape');
  expect(rects()[2]).toEqual([110, 72, 30, 30]);

  await app.commands.run('view.lockSlices');
  hand.key('Delete');
  expect(docSlices(editor.doc)).toHaveLength(3);
  await app.commands.run('view.lockSlices');
  await app.commands.run('edit.clear');
  expect(docSlices(editor.doc)).toHaveLength(2);
});

test('links land on the picture that was clicked last', async () => {
  const pictures = ['a', 'b'].map((id, i) => rectPath(id, 100 * i, 0, 50, 50));
  hand = await startHand(drawing(...pictures), installSlices);
  const { app, editor } = hand;
  editor.select(['a', 'b']);
  await app.commands.run('slice.make');
  editor.select(['b']);
  const setting = app.commands.run('slice.options');
  const url = await vi.waitUntil(() => topDialog()?.querySelector<HTMLInputElement>('input[type=url]'));
  url.value = 'https://example.org/b';
  await pressInDialog('OK');
  await setting;
  expect(docSlices(editor.doc)).toMatchObject([{ node: 'a' }, { node: 'b', url: 'https://example.org/b' }]);
  editor.select(['a']);
  await app.commands.run('slice.release');
  expect(docSlices(editor.doc)).toMatchObject([{ node: 'b' }]);
});

test('the space between slices becomes one when it is set up; object slices stay with their objects', async () => {
  hand = await startHand(drawing(rectPath('a', 100, 100, 50, 50)), installSlices);
  const { app, editor } = hand;
  editor.select(['a']);
  await app.commands.run('slice.make');
  editor.clearSelection();
  app.setTool('slice-select');
  const notify = vi.spyOn(app, 'notify');
  hand.drag([
    [120, 120],
    [180, 120],
  ]);
  expect(notify.mock.lastCall?.[0]).toContain('move the object instead');
  expect(hand.steps()).toEqual(['Make Slice']);

  // Delete must not apply to the selected artwork.
  editor.select(['a']);
  hand.click([20, 20]);
  expect(hand.key('Delete')).toBe(true);
  expect(hand.steps()).toEqual(['Make Slice']);

  hand.doubleClick([20, 20]);
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('User slice 01'));
  const name = topDialog()!.querySelector('input')!;
  name.value = ' Header ';
  await pressInDialog('OK');
  await vi.waitFor(() => expect(hand.steps()).toHaveLength(3));
  expect(docSlices(editor.doc)[1]).toMatchObject({ name: 'Header', kind: 'user', w: 600, h: 100, bg: null });
  hand.doubleClick([120, 120]);
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Object slice'));
  await pressInDialog('OK');
  await vi.waitFor(() => expect(hand.steps()).toHaveLength(4));
  expect(docSlices(editor.doc)[0]).toMatchObject({ name: '', url: '' });
});
