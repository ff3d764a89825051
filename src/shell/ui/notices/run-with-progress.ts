import { isCancelled, type OnProgress } from '../../../base/long-work';
import type { App } from '../../app/app';
import { topDialog } from '../top-dialog';
import { markBusy } from './busy-window';
import { ProgressNotice } from './progress-notice';

interface Task {
  cancel(): void;
  /** The dialog that it was begun in. */
  dialog: HTMLDialogElement | null;
  /** Whether nothing was pressed on the page since: who has gone on working means something else by Escape. */
  isAwaited: boolean;
}

/** What is under way, the newest last. */
const tasks: Task[] = [];
let listening = new AbortController();

/**
 * Runs long work that people can cancel, by the button of the notice that is shown once it lasts longer than `delay`
 * milliseconds, or by Escape while they do nothing else. Null when they did, of which they are told; cancelled work has to
 * fail with the reason of the signal.
 */
export async function runWithProgress<T>(
  app: Pick<App, 'root' | 'notify'>,
  label: string,
  task: (onProgress: OnProgress, signal: AbortSignal) => T | Promise<T>,
  { delay = 150 } = {},
): Promise<T | null> {
  const cancelling = new AbortController();
  const cancel = () => {
    notice.endsSoon();
    cancelling.abort();
  };
  const isIdle = markBusy(app, 'io-busy');
  const notice = new ProgressNotice(label, delay, cancel);
  const working = { cancel, dialog: topDialog(), isAwaited: true };
  if (!tasks.length) followPresses();
  tasks.push(working);
  try {
    return await task(share => notice.show(share), cancelling.signal);
  } catch (error) {
    if (!isCancelled(error)) throw error;
    app.notify(`${label} was canceled.`);
    return null;
  } finally {
    tasks.splice(tasks.indexOf(working), 1);
    if (!tasks.length) listening.abort();
    notice.end();
    isIdle();
  }
}

/** Keys that do nothing by themselves, or lead to the button that cancels. */
const IDLE_KEYS = new Set(['Escape', 'Tab', 'Shift', 'Control', 'Alt', 'AltGraph', 'Meta']);

function followPresses(): void {
  listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('pointerdown', goOn, { signal, capture: true });
  const onKey = ({ key, repeat }: KeyboardEvent) => !repeat && !IDLE_KEYS.has(key) && goOn();
  window.addEventListener('keydown', onKey, { signal, capture: true });
  // After everybody else: whatever can be closed or left takes the key first.
  window.addEventListener('keydown', cancelByEscape, { signal });
}

function goOn(): void {
  for (const task of tasks) task.isAwaited = false;
}

function cancelByEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  const newest = tasks.at(-1)!;
  const dialog = topDialog();
  if (event.defaultPrevented) goOn();
  else if (newest.isAwaited && (!dialog || dialog === newest.dialog)) {
    event.preventDefault();
    newest.cancel();
  }
}
