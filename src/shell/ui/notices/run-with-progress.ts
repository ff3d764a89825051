import { isCanceled, type OnProgress } from '../../../base/long-work';
import type { App } from '../../app/app';
import { topDialog } from '../top-dialog';
import { markBusy } from './busy-window';
import { ProgressNotice } from './progress-notice';

interface Task {
  cancel(): void;
  /** The dialog in which the task was started. */
  dialog: HTMLDialogElement | null;
  /** True until the user presses anything else. After that, Escape no longer cancels the task. */
  isAwaited: boolean;
}

/** Running tasks, the newest last. */
const tasks: Task[] = [];
let listening = new AbortController();

/**
 * Runs a long task that the user can cancel, with a button or with Escape. The notice appears after `delay`
 * milliseconds. Resolves to null if canceled, after telling the user. A canceled task must reject with the
 * reason of the signal.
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
    if (!isCanceled(error)) throw error;
    app.notify(`${label} was canceled.`);
    return null;
  } finally {
    tasks.splice(tasks.indexOf(working), 1);
    if (!tasks.length) listening.abort();
    notice.end();
    isIdle();
  }
}

/** Keys that don't count as continuing to work. */
const IDLE_KEYS = new Set(['Escape', 'Tab', 'Shift', 'Control', 'Alt', 'AltGraph', 'Meta']);

function followPresses(): void {
  listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('pointerdown', goOn, { signal, capture: true });
  const onKey = ({ key, repeat }: KeyboardEvent) => !repeat && !IDLE_KEYS.has(key) && goOn();
  window.addEventListener('keydown', onKey, { signal, capture: true });
  // Not in the capture phase: anything that Escape can close or exit takes precedence.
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
