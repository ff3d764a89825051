/*
 * Opens dialogs in a real browser, works them with clicks and key presses, and checks the answer,
 * the focus and what stays on the page. Opening is synchronous, so a test can query the dialog
 * right after the call, while the returned promise settles only when the dialog closes. The list
 * of open dialogs is shared by all tests, and each one has to start with an empty list.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { nextTask } from '../../base/time-slices';
import { buildElement } from './build-element';
import type { DialogOptions } from './dialog-types';
import { alertDialog, closeOpenDialogs, confirmDialog, showDialog, untilNoDialog } from './dialogs';

// Several tests end with their dialog still open. Without this, the next `querySelector('dialog')`
// would find the old one.
afterEach(closeOpenDialogs);

/**
 * Icon buttons such as Close are found by their `aria-label`. With several dialogs open, the
 * lowest one is searched first, because dialogs are appended to the page in the order of opening.
 */
const button = (label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('dialog button')].find(
    each => each.textContent === label || each.ariaLabel === label,
  )!;

function open(options: Partial<DialogOptions> = {}): Promise<unknown> {
  const body = options.body ?? buildElement('div', buildElement('input', { type: 'text', value: 'abc' }));
  return showDialog({
    title: 'Test',
    buttons: [
      { label: 'Cancel', value: 'cancel' },
      { label: 'OK', value: () => 'ok', primary: true },
    ],
    ...options,
    body,
  });
}

describe('a dialog', () => {
  test('is named by its title and starts in its first field, with the text selected', () => {
    void open();
    const dialog = document.querySelector('dialog')!;
    expect(document.getElementById(dialog.getAttribute('aria-labelledby')!)!.textContent).toBe('Test');
    expect(document.activeElement).toBe(dialog.querySelector('input'));
    expect(getSelection()!.toString()).toBe('abc');
  });

  test('answers nothing when it is dismissed, and leaves the page', async () => {
    const closed = vi.fn();
    const byKey = open({ onClose: closed });
    await userEvent.keyboard('{Escape}');
    expect(await byKey).toBeUndefined();
    const byButton = open();
    button('Close').click();
    expect(await byButton).toBeUndefined();
    // The exact list of calls also shows that `onClose` ran once, although `close` dispatches an
    // event of its own in addition to the browser's.
    expect([closed.mock.calls, document.querySelector('dialog')]).toEqual([[[undefined]], null]);
  });

  test('takes Enter for its default button, after the change of the field', async () => {
    const changed = vi.fn();
    const outside = vi.fn();
    document.addEventListener('keydown', outside);
    const answer = open({ body: buildElement('div', { onchange: changed }, buildElement('input')) });
    await userEvent.keyboard('5{Enter}');
    document.removeEventListener('keydown', outside);
    expect(await answer).toBe('ok');
    // `pressPrimary` prevents the default action of Enter, so it sends the `change` event itself,
    // which bubbles from the input to the div. It also stops the key event, so the listener on the
    // document hears nothing.
    expect(changed).toHaveBeenCalled();
    expect(outside).not.toHaveBeenCalled();
  });

  test('is not dismissed by Enter where its fields wait for a finger', async () => {
    // Every media query matches while the dialog opens. The mock can go right afterwards, because
    // the first focus is chosen synchronously. Two inputs are needed: with a single one, the field
    // would get the focus even on a touch screen.
    vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
    const answer = open({ body: buildElement('div', buildElement('input'), buildElement('input')) });
    vi.restoreAllMocks();
    await userEvent.keyboard('{Enter}');
    expect(await answer).toBe('ok');
  });

  test('leaves Enter to text of several lines and to buttons', async () => {
    const text = buildElement('textarea');
    const answer = open({ body: text });
    await userEvent.keyboard('a{Enter}b');
    expect(text.value).toBe('a\nb');
    // With the focus on Cancel, Enter must press that button and not the default one, which would
    // answer 'ok'.
    button('Cancel').focus();
    await userEvent.keyboard('{Enter}');
    expect(await answer).toBe('cancel');
  });

  test('stays while its check says so, and asks once at a time', async () => {
    // Only exactly true closes the dialog, so the truthy 'no' has to keep it open like false.
    const results = [false, 'no', true];
    const validate = vi.fn(async () => results.shift());
    const answer = open({ buttons: [{ label: 'Go', value: 1, validate }] });
    button('Go').click();
    // Ignored, because the first check is still pending. Otherwise two results would be used up
    // and one left, not two.
    button('Go').click();
    await vi.waitFor(() => expect(results.length).toBe(2));
    for (const left of [1, 0]) {
      // A click is dropped until the previous check has settled and `checking` is false again. The
      // loop then uses up 'no', which leaves one result, and true, which leaves none and closes
      // the dialog.
      await new Promise(resolve => setTimeout(resolve));
      button('Go').click();
      await vi.waitFor(() => expect(results.length).toBe(left));
    }
    expect(await answer).toBe(1);
    expect(validate).toHaveBeenCalledTimes(3);
  });

  test('has answered before keys that are already waiting are handled', async () => {
    const order: string[] = [];
    const answered = open().then(() => order.push('answer'));
    // Stands for a key that was waiting before the click. The answer comes first because `close`
    // dispatches its event at once, and promise callbacks run before the next task.
    const next = nextTask().then(() => order.push('key'));
    button('OK').click();
    await Promise.all([answered, next]);
    expect(order).toEqual(['answer', 'key']);
  });

  test('is not closed by a file picker that was dismissed inside it', () => {
    const file = buildElement('input', { type: 'file' });
    void open({ body: file });
    // The event bubbles up to the dialog's own `cancel` listener, which has to tell by the target
    // that it isn't meant for the dialog.
    file.dispatchEvent(new Event('cancel', { bubbles: true }));
    expect(document.querySelector('dialog')!.open).toBe(true);
  });
});

test('a confirmation tells refusal from dismissal, and Enter never confirms a dangerous one', async () => {
  const ask = (danger: boolean) => confirmDialog({ title: 'Sure?', message: 'Really?', danger });
  const refused = ask(false);
  button('Cancel').click();
  expect(await refused).toBe(false);
  const confirmed = ask(false);
  await userEvent.keyboard('{Enter}');
  expect(await confirmed).toBe(true);
  const dangerous = ask(true);
  await userEvent.keyboard('{Enter}');
  // A dangerous question has no default button, so Enter acts on whatever has the focus. Refusal
  // and dismissal are both fine here, only true is not.
  expect(await dangerous).not.toBe(true);
});

test('a message is read out with its dialog, and notices stay within reach while one is open', async () => {
  const region = document.body.appendChild(buildElement('div', { id: 'live-region' }));
  const answer = alertDialog({ title: 'Oh', message: 'It rains.' });
  const dialog = document.querySelector('dialog')!;
  expect(document.getElementById(dialog.getAttribute('aria-describedby')!)!.textContent).toBe('It rains.');
  void open();
  // The second dialog is modal and makes the rest of the page inert, including the first dialog,
  // so the region must move into the topmost one.
  expect(document.querySelectorAll('dialog')[1].contains(region)).toBe(true);
  await closeOpenDialogs();
  expect([await answer, region.parentElement]).toEqual([undefined, document.body]);
  region.remove();
});

test('all dialogs are canceled together, the topmost first', async () => {
  const order: string[] = [];
  void open({ onClose: () => order.push('below') });
  void open({ onClose: () => order.push('above') });
  // Each dialog leaves the list as it closes, so `closeOpenDialogs` goes through a reversed copy.
  // The second call finds the list empty and returns false.
  expect(await closeOpenDialogs()).toBe(true);
  expect(order).toEqual(['above', 'below']);
  expect(await closeOpenDialogs()).toBe(false);
});

test('whoever waits until no dialog is open also waits for the one that an answer leads to', async () => {
  const waited = vi.fn();
  const first = open();
  // The additional promise delays the second dialog by a few microtasks after the answer.
  // `untilNoDialog` must not look at the list before that, which is why it waits for a task after
  // each `close`.
  const second = first.then(answer => Promise.resolve(answer)).then(() => open());
  const waiting = untilNoDialog().then(waited);
  button('OK').click();
  await first;
  await nextTask();
  await nextTask();
  expect(waited).not.toHaveBeenCalled();
  // The first dialog has left the page by now, so this finds the button of the second.
  button('OK').click();
  await second;
  await waiting;
});
