import type { WorkControls } from '../../base/long-work';
import { isExpectedError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import { atRest } from '../../core/document/documents-at-rest';
import { Editor } from '../../core/editor/editor';
import {
  canSaveToCirrane,
  cloudName,
  type DeliveryFile,
  type DeliveryOptions,
  deliverFiles,
} from '../../files/deliver-files';
import { safeFileName, stripKnownExtension } from '../../files/format/file-names';
import type { App } from '../../shell/app/app';
import type { FormKit } from '../../shell/ui/form-kit';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { cutOffTexts } from '../cut-off-texts';

export type Destination = NonNullable<DeliveryOptions['dest']>;

/** Returns the base name for files exported from a document. */
export function baseExportName(editor: Editor): string {
  return safeFileName(stripKnownExtension(editor.name || 'Untitled'));
}

/** Builds the choice of a destination, or returns null if files can only go to this device. */
export function saveToChoice(
  app: App,
  kit: FormKit,
  dest: Destination,
): { el: HTMLElement; get(): Destination } | null {
  if (!canSaveToCirrane(app)) return null;
  const { el, get } = kit.radios(
    'dest',
    [
      { value: 'device', label: 'This device (download)' },
      { value: 'cirrane', label: app.cirrane!.offline ? 'Local copy / Android export' : cloudName(app) },
    ],
    dest,
    'Save to',
  );
  return { el, get: () => get() as Destination };
}

/**
 * Opens a file in a new window. Browsers allow that only shortly after a click, so later a notification with
 * a button is shown.
 */
export function viewFile(app: App, { name, blob }: DeliveryFile): void {
  if (navigator.userActivation?.isActive !== false) openFile(blob);
  else app.notify(`${name} is ready.`, { action: { label: 'View', run: () => openFile(blob) } });
}

function openFile(blob: Blob): void {
  const href = URL.createObjectURL(blob);
  window.open(href, '_blank', 'noopener');
  // The new window needs the URL until it has read the whole file.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}

/** More files than this are downloaded as one zip file, since browsers ask for each download or drop some. */
export const MOST_DOWNLOADS = 9;

/**
 * Creates files from a snapshot of the document and delivers them once all are finished, so that errors and
 * cancellation never leave partial exports. Shows errors to the user. Returns whether the export succeeded.
 */
export async function deliverExport(
  app: App,
  editor: Editor,
  make: (still: Editor, controls: WorkControls) => Promise<DeliveryFile[]>,
  options: DeliveryOptions,
): Promise<boolean> {
  const { prefs, file, activeArtboard } = editor;
  // The selection may change while the document finishes pending work.
  const atStart = { prefs, file, activeArtboard, selection: [...editor.selection] };
  try {
    const files = await runWithProgress(app, 'Exporting', (onProgress, signal) =>
      atRest(editor.doc, doc => make(editorOf(doc, atStart), { onProgress, signal }), signal),
    );
    if (!files) return false;
    const zip = options.zip || files.length > MOST_DOWNLOADS;
    const message = await deliverFiles(app, files, { ...options, zip });
    const notes = [message, cutOffTexts(editor.doc)].filter(Boolean);
    if (notes.length) app.notify(notes.join(' '), notes.length > 1 ? { timeout: 6000 } : {});
    return true;
  } catch (error) {
    if (!isExpectedError(error)) console.error(error);
    app.notify((error as Partial<Error>)?.message || 'Export failed.', { error: true });
    return false;
  }
}

/** Creates an editor for a copy of a document, with the state of another editor. */
export function editorOf(
  doc: Document,
  {
    prefs,
    file,
    activeArtboard,
    selection,
  }: Pick<Editor, 'prefs' | 'file' | 'activeArtboard'> & { selection: Iterable<string> },
): Editor {
  const editor = new Editor(doc, prefs, file);
  editor.activeArtboard = activeArtboard;
  editor.select([...selection]);
  return editor;
}
