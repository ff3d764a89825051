/*
 * Runs tasks in a real browser that end by cancellation, by returning or by failing, and checks
 * the notice, the busy state and the result. The tests share one `app`, whose `notify` calls add
 * up from test to test. Running tasks are also shared, so each test ends its own before the next
 * one presses Escape.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { runWithProgress } from './run-with-progress';

const notify = vi.fn();
const app = { root: document.createElement('div'), notify };

/** Work that ends only when it is canceled. */
const endless = (onProgress: (share: number) => void, signal: AbortSignal) =>
  new Promise<string>((_, reject) => {
    onProgress(0.254);
    // Rejecting with the signal's own reason is what makes `runWithProgress` resolve to null
    // instead of throwing.
    signal.addEventListener('abort', () => reject(signal.reason));
  });

test('long work shows how far it is, and Cancel or Escape end it', async () => {
  const bar = page.getByRole('progressbar', { name: 'Tracing image' });
  const byButton = runWithProgress(app, 'Tracing image', endless, { delay: 0 });
  await expect.element(bar).toHaveTextContent('Tracing image...25%Cancel');
  await expect.element(bar).toHaveAttribute('aria-valuenow', '25');
  expect(app.root.getAttribute('aria-busy')).toBe('true');
  await bar.getByRole('button', { name: 'Cancel' }).click();
  expect(await byButton).toBeNull();

  let isOlderDone = false;
  // Both tasks use the default delay, as Escape doesn't depend on a visible notice.
  const older = runWithProgress(app, 'Older', endless).then(() => {
    isOlderDone = true;
  });
  const newer = runWithProgress(app, 'Newer', endless);
  await userEvent.keyboard('{Escape}');
  // Escape cancels only the newest task. The older one becomes the newest and takes the second
  // press.
  expect([await newer, isOlderDone]).toEqual([null, false]);
  await userEvent.keyboard('{Escape}');
  await older;
  await expect.element(page.getByRole('progressbar')).not.toBeInTheDocument();
  expect(app.root.getAttribute('aria-busy')).toBe('false');
  expect(notify.mock.calls.flat()).toEqual(
    ['Tracing image', 'Newer', 'Older'].map(each => `${each} was canceled.`),
  );
});

test('Escape is first for whatever else can be ended, and only for that once somebody has gone on working', async () => {
  let isEnded = false;
  const run = () => {
    isEnded = false;
    return runWithProgress(app, 'Exporting', endless, { delay: 0 }).then(() => {
      isEnded = true;
    });
  };
  const cancelButton = page.getByRole('button', { name: 'Cancel' });
  const closes = new AbortController();
  // This runs on the document, before the bubbling listener on the window, like a handler that
  // uses Escape for itself. The task then stops waiting for Escape, so the second, unhandled press
  // doesn't cancel it either.
  document.addEventListener('keydown', event => event.preventDefault(), { signal: closes.signal });
  let work = run();
  await userEvent.keyboard('{Escape}');
  closes.abort();
  await userEvent.keyboard('{Escape}');
  expect(isEnded).toBe(false);
  await cancelButton.click();
  await work;
  work = run();
  // A press anywhere counts as going on working, which leaves only the button to cancel.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  await userEvent.keyboard('{Escape}');
  expect(isEnded).toBe(false);
  await cancelButton.click();
  await work;
  expect(notify).toHaveBeenLastCalledWith('Exporting was canceled.');
});

test('work that takes its time to end says that it will', async () => {
  let end = () => {};
  const slow = (_: unknown, signal: AbortSignal) =>
    new Promise<void>((_, reject) => {
      // Keeps the rejection for later, so that the task goes on after the abort and the notice
      // stays.
      end = () => reject(signal.reason);
    });
  const work = runWithProgress(app, 'Exporting', slow, { delay: 0 });
  const cancelButton = page.getByRole('button', { name: 'Cancel' });
  await cancelButton.click();
  await expect.element(page.getByRole('progressbar')).toHaveTextContent('Canceling...');
  await expect.element(cancelButton).toBeDisabled();
  end();
  expect(await work).toBeNull();
});

test('short work shows no notice, and its value or failure is handed on', async () => {
  // Ends before the default delay, so the timer is cleared before the notice appears.
  expect(await runWithProgress(app, 'Quick', () => 7)).toBe(7);
  await expect(runWithProgress(app, 'Quick', () => Promise.reject(new Error('No')))).rejects.toThrow('No');
  expect(document.querySelector('.busy-notice')).toBeNull();
});
