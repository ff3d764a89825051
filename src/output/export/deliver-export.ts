import { isExpectedError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import {
  canSaveToCirrane,
  type DeliveryFile,
  type DeliveryOptions,
  deliverFiles,
} from '../../files/deliver-files';
import { safeFileName } from '../../files/format/file-names';
import type { App } from '../../shell/app/app';
import type { FormKit } from '../../shell/ui/form-kit';

export type Destination = NonNullable<DeliveryOptions['dest']>;

/** The name for files made from a document. */
export function baseExportName(editor: Editor): string {
  return safeFileName((editor.name || 'Untitled').replace(/\.(?:tessary|svg|pdf)$/i, ''));
}

/** Asks where files go; null where nothing but this device is possible. */
export function destinationChoice(
  app: App,
  kit: FormKit,
  dest: Destination,
): { el: HTMLElement; get(): Destination } | null {
  if (!canSaveToCirrane(app)) return null;
  const { offline, placeOf } = app.cirrane!;
  const storage = offline ? 'Local copy / Android export' : placeOf ? 'Your files' : 'Cirrane';
  const { el, get } = kit.radios(
    'dest',
    [
      { value: 'device', label: 'This device (download)' },
      { value: 'cirrane', label: storage },
    ],
    dest,
    'Save to',
  );
  return { el, get: () => get() as Destination };
}

/** Shows a file in a window of its own, as the browser shows its kind. */
export function viewFile(blob: Blob): void {
  const href = URL.createObjectURL(blob);
  window.open(href, '_blank', 'noopener');
  // The other window needs the address until it has read all of the file.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}

/**
 * Makes files and hands them over once all of them are finished, so that a failure leaves no half of an export. What
 * goes wrong is shown to the user; answers whether nothing did.
 */
export async function deliverExport(
  app: App,
  make: () => Promise<DeliveryFile[]>,
  options: DeliveryOptions,
): Promise<boolean> {
  app.notify('Exporting...', { timeout: 2000 });
  try {
    const message = await deliverFiles(app, await make(), options);
    if (message) app.notify(message);
    return true;
  } catch (error) {
    if (!isExpectedError(error)) console.error(error);
    app.notify((error as Partial<Error>)?.message || 'Export failed.', { error: true });
    return false;
  }
}
