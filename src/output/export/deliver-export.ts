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

/** The name for files made from a document. */
export function baseExportName(editor: Editor): string {
  return safeFileName(stripKnownExtension(editor.name || 'Untitled'));
}

/** Asks where files go; null where nothing but this device is possible. */
export function destinationChoice(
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

/** Shows a file in a window of its own. Browsers only open one soon after a click, so that later one is asked for. */
export function viewFile(app: App, { name, blob }: DeliveryFile): void {
  if (navigator.userActivation?.isActive !== false) openFile(blob);
  else app.notify(`${name} is ready.`, { action: { label: 'View', run: () => openFile(blob) } });
}

function openFile(blob: Blob): void {
  const href = URL.createObjectURL(blob);
  window.open(href, '_blank', 'noopener');
  // The other window needs the address until it has read all of the file.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}

/** From so many files on, downloads come as one archive: browsers ask for each, or drop some. */
export const MOST_DOWNLOADS = 9;

/**
 * Makes files of a document as it is now, whatever the user does to it meanwhile, and hands them over once all of them
 * are finished, so that neither a failure nor Cancel leaves half of an export. What goes wrong is shown to the user;
 * answers whether nothing went wrong.
 */
export async function deliverExport(
  app: App,
  editor: Editor,
  make: (still: Editor, controls: WorkControls) => Promise<DeliveryFile[]>,
  options: DeliveryOptions,
): Promise<boolean> {
  const { prefs, file, activeArtboard } = editor;
  // What the document still computes may take a while, in which the user selects something else.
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

/** An editor like another one, for a copy of its document. */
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
