import type { OnProgress } from '../base/long-work';
import type { App } from '../shell/app/app';
import { markBusy } from '../shell/ui/notices/busy-window';
import { ProgressNotice } from '../shell/ui/notices/progress-notice';

/**
 * Marks the window as busy while a file is read, and shows a progress bar if that takes a while. For
 * work that can be canceled, use `runWithProgress`.
 */
export async function withImportProgress<T>(
  app: Pick<App, 'root'>,
  label: string,
  work: (onProgress: OnProgress) => T | Promise<T>,
): Promise<T> {
  const isIdle = markBusy(app, 'io-busy');
  const notice = new ProgressNotice(label, 200);
  try {
    return await work(share => notice.show(share));
  } finally {
    notice.end();
    isIdle();
  }
}
