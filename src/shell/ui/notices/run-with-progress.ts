import { isCancelled, type OnProgress } from '../../../base/long-work';
import type { App } from '../../app/app';
import { markBusy } from './busy-window';
import { ProgressNotice } from './progress-notice';

/** Cancels each task that is under way, the newest last. */
const cancels: (() => void)[] = [];

/**
 * Runs long work that people can cancel, by Escape or by the button of the notice that is shown once it lasts longer
 * than `delay` milliseconds. Null when they did; cancelled work has to fail with the reason of the signal.
 */
export async function runWithProgress<T>(
  app: Pick<App, 'root'>,
  label: string,
  task: (onProgress: OnProgress, signal: AbortSignal) => T | Promise<T>,
  { delay = 150 } = {},
): Promise<T | null> {
  const cancelling = new AbortController();
  const cancel = () => cancelling.abort();
  const isIdle = markBusy(app, 'io-busy');
  const notice = new ProgressNotice(label, delay, cancel);
  if (!cancels.length) window.addEventListener('keydown', cancelByEscape, true);
  cancels.push(cancel);
  try {
    return await task(share => notice.show(share), cancelling.signal);
  } catch (error) {
    if (isCancelled(error)) return null;
    throw error;
  } finally {
    cancels.splice(cancels.indexOf(cancel), 1);
    if (!cancels.length) window.removeEventListener('keydown', cancelByEscape, true);
    notice.end();
    isIdle();
  }
}

function cancelByEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  event.preventDefault();
  event.stopPropagation();
  cancels.at(-1)?.();
}
