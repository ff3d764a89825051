/*
 * Checks in a real browser which part of the window receives the keys after clicks, typed values,
 * shortcuts and rebuilt controls. Each test starts with a new app whose drawing has one selected
 * rectangle, `a`, so a key that reaches the canvas shows up as a moved, resized or deleted
 * rectangle. Most outcomes are read from its bounds and from the focused element. `hand` is shared
 * by the helpers and replaced before each test, so the helpers look it up when called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';

let hand: Hand;

beforeEach(async () => {
  // The rectangle is at 100, 100 and is 100 wide and 50 high. The expected numbers below start
  // from these values.
  hand = await startHand(drawing(rectPath('a', 100, 100, 100, 50)));
  hand.editor.select(['a']);
});
afterEach(() => hand.close());

/**
 * Polls, since the focus may return to the canvas only some time after the click.
 */
const keysAreBack = () => vi.waitFor(() => expect(document.activeElement).toBe(hand.app.canvasHost));
const field = () => page.getByRole('textbox', { name: 'W', exact: true });

test('after a click on a button or tab, Space and arrows work on the drawing', async () => {
  for (const place of [
    page.getByRole('tab', { name: 'Layers' }),
    page.getByRole('tab', { name: 'Properties' }),
    page.getByRole('button', { name: 'Flip Horizontal' }),
  ]) {
    await place.click();
    await keysAreBack();
  }
  // The trailing `>` keeps Space pressed, so that `spaceDown` can be read before the key is
  // released below. The arrow moves the rectangle from 100 to 101.
  await userEvent.keyboard('{ArrowRight}{ >}');
  expect([hand.editor.nodeBounds('a')!.x, hand.app.input.spaceDown]).toEqual([101, true]);
  await userEvent.keyboard('{/ }');
});

test('after a click, sliders keep their arrow keys, lists theirs; all others are for the drawing', async () => {
  const list = Object.assign(document.createElement('div'), { tabIndex: 0, textContent: 'List' });
  // Marks the element as one that uses keys itself, although it is neither a field nor a button.
  list.dataset.keepsKeys = '';
  const slider = Object.assign(document.createElement('input'), { type: 'range', ariaLabel: 'Red' });
  hand.app.root.prepend(list, slider);
  const x = () => hand.editor.nodeBounds('a')?.x;
  await userEvent.click(slider);
  const { valueAsNumber } = slider;
  // Two arrows move the slider by two steps and leave the rectangle at 100. Space goes to the app
  // even though the slider was clicked last.
  await userEvent.keyboard('{ArrowRight}{Control>}z{/Control}{ArrowRight}{ >}');
  expect([slider.valueAsNumber, x(), hand.app.input.spaceDown]).toEqual([valueAsNumber + 2, 100, true]);
  await userEvent.keyboard('{/ }');

  await userEvent.click(list);
  // Delete and the arrow stay with the list, so the rectangle neither goes nor moves. The letter
  // still chooses the pen, without taking the focus from the list.
  await userEvent.keyboard('{Delete}{ArrowRight}p');
  expect([x(), hand.app.toolId, document.activeElement]).toEqual([100, 'pen', list]);
  await userEvent.click(slider);
  // A slider has no use for Delete, so here the key removes the selected rectangle, and its bounds
  // become undefined.
  await userEvent.keyboard('{Delete}');
  expect(x()).toBeUndefined();
});

test('a search field keeps the keys after Enter', async () => {
  const search = Object.assign(document.createElement('input'), { type: 'search' });
  hand.app.root.prepend(search);
  await userEvent.click(search);
  // If Enter gave the focus back to the canvas, Backspace would delete the selected rectangle
  // instead of shortening "star" to "st".
  await userEvent.keyboard('star{Enter}{Backspace}{Backspace}');
  expect([search.value, hand.editor.doc.has('a')]).toEqual(['st', true]);
});

test('a field keeps the keys until Enter', async () => {
  await field().click();
  expect(document.activeElement).toBe(field().element());
  await userEvent.keyboard('50{Enter}');
  await keysAreBack();
  expect(hand.editor.nodeBounds('a')!.w).toBe(50);

  // The text that is edited gets the focus from the canvas, but not the Enter key.
  const text = document.createElement('textarea');
  hand.app.canvasHost.append(text);
  // Passes the focus on as soon as the canvas gets it, which happens while Enter is still being
  // handled. A line break before the "a" would show that the key had leaked into the text.
  hand.app.canvasHost.addEventListener('focus', () => text.focus());
  await field().click();
  await userEvent.keyboard('60{Enter}a');
  expect(text.value).toBe('a');
});

test('Escape closes a dialog after a click into its field', async () => {
  // Not awaited here, since the promise settles only when the dialog closes. Escape makes it
  // resolve to undefined.
  const answer = hand.app.dialogs.form({
    title: 'Size',
    fields: [{ key: 'w', type: 'number', label: 'Width' }],
  });
  await page.getByRole('textbox', { name: 'Width' }).click();
  await userEvent.keyboard('{Escape}');
  expect(await answer).toBeUndefined();
});

test('keys and fields are in time for whoever is quicker than the next frame', async () => {
  await field().click();
  const { editor } = hand;
  // Dispatches synchronously to whatever has the focus at that moment. With no await between the
  // two presses, the second reaches the canvas only if Enter has moved the focus before returning.
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
    );
  press('Enter');
  press('ArrowRight');
  expect(editor.nodeBounds('a')!.x).toBe(101);

  editor.doc.transact('Add', () => editor.doc.insert(rectPath('b', 300, 100, 40, 50), 'layer'));
  // The panel would normally follow the new selection on a later frame. The field must already
  // show the width 40 when it gets the focus, or the user would edit the value of the previous
  // object. The pattern allows a unit after the number.
  editor.select(['b']);
  const input = field().element() as HTMLInputElement;
  input.focus();
  expect(input.value).toMatch(/^40\b/);
});

test('an arrow key that is held in a field makes one undo step, and each press its own', async () => {
  await field().click();
  const press = (type: string, repeat = false) =>
    field()
      .element()
      .dispatchEvent(new KeyboardEvent(type, { key: 'ArrowUp', bubbles: true, cancelable: true, repeat }));
  press('keydown');
  // The first press and its five repeats add 6 and the separate press adds 1, so the width goes
  // from 100 to 107. The key release separates the two undo steps.
  for (let i = 0; i < 5; i++) press('keydown', true);
  press('keyup');
  press('keydown');
  press('keyup');
  expect([Math.round(hand.editor.nodeBounds('a')!.w), hand.steps()]).toEqual([107, ['Scale', 'Scale']]);
});

test('a shortcut of the program never reaches the browser, and saving works from fields', async () => {
  const saved = vi.fn();
  const opened = vi.fn();
  hand.app.commands.register([
    { id: 'file.save', label: 'Save', shortcut: 'Mod+S', run: () => saved(hand.editor.nodeBounds('a')!.w) },
    { id: 'file.open', label: 'Open', shortcut: 'Mod+O', run: opened },
  ]);
  const presses: KeyboardEvent[] = [];
  // Collects the event objects themselves, because this listener on the window runs before those
  // on the document. `defaultPrevented` is therefore read at the end, when handling is over.
  const watch = (event: KeyboardEvent) =>
    void (event.ctrlKey && event.key.length === 1 && presses.push(event));
  window.addEventListener('keydown', watch, { capture: true });
  await field().click();
  // Save must see 80, although Enter was never pressed: the field has to lose the focus first to
  // apply its value. Open is kept from the browser but doesn't run from a field, and Mod+A keeps
  // its default since it edits text.
  await userEvent.keyboard('80{Control>}soa{/Control}');
  expect(saved.mock.calls).toEqual([[80]]);
  // While a dialog is open, both shortcuts are still kept from the browser, but neither command
  // runs. Enter then closes the dialog.
  void hand.app.dialogs.alert({ title: 'Note', message: '' });
  await userEvent.keyboard('{Control>}so{/Control}{Enter}');
  expect([saved.mock.calls.length, opened.mock.calls.length]).toEqual([1, 0]);
  window.removeEventListener('keydown', watch, { capture: true });
  expect(presses.map(({ key, defaultPrevented }) => key + defaultPrevented)).toEqual([
    'strue',
    'otrue',
    'afalse',
    'strue',
    'otrue',
  ]);
});

test('who works with the keyboard goes on where a control was built anew, or has gone', async () => {
  const focused = () =>
    (document.activeElement as HTMLElement).ariaLabel ?? document.activeElement!.textContent;
  // Focuses the button by script instead of clicking, because a click would hand the keys back to
  // the canvas.
  const press = async (name: string) => {
    (page.getByRole('button', { name, exact: true }).element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
  };
  hand.app.setTool('rectangle');
  hand.drag([
    [200, 200],
    [300, 250],
  ]);
  await userEvent.keyboard('{Shift}');
  // The button is expected to keep the focus by its name, even though fields for the single
  // corners appear around it.
  await press('Link corner radius values');
  await expect.element(page.getByRole('textbox', { name: 'Top left corner radius' })).toBeVisible();
  expect(focused()).toBe('Link corner radius values');
  // No usable control with this name is left afterwards, so the focus goes to the one now in its
  // position.
  await press('Lock');
  await vi.waitFor(() => expect(focused()).toBe('Preferences'));
  // The browser also says so when its window is left, where the control keeps the focus.
  const control = document.activeElement!;
  // Imitates the event while the control stays the active element. The remembered place must
  // survive this, and the await lets the queued check run before the control is replaced.
  control.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  await Promise.resolve();
  // The clone is a different element with the same name, so the focus has to be moved to it.
  control.replaceWith(control.cloneNode(true));
  await vi.waitFor(() => expect(focused()).toBe('Preferences'));
});

test('a bar above the canvas that goes with a click leaves the keys to the canvas, not to a text that is gone', async () => {
  // A text field with a negative tab index inside the canvas must not be chosen as the successor
  // of the removed button.
  const typing = Object.assign(document.createElement('textarea'), { tabIndex: -1 });
  const done = Object.assign(document.createElement('button'), { textContent: 'Go' });
  done.style.cssText = 'position: absolute; z-index: 9; top: 100px; left: 100px';
  done.onclick = () => done.remove();
  hand.app.canvasHost.append(typing);
  hand.app.canvasWrap.after(done);
  await userEvent.click(done);
  await keysAreBack();
  // Puts an ordinary text field next to the notice. When the notice's button goes, that field must
  // not get the focus, or it would swallow keys meant for the drawing.
  hand.app.toastHost.before(document.createElement('input'));
  hand.app.notify('Opened.', { action: { label: 'Undo That', run() {} } });
  await userEvent.click(page.getByRole('button', { name: 'Undo That' }));
  await keysAreBack();
});
