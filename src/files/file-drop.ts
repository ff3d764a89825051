import type { App } from '../shell/app/app';
import type { AppFiles } from './app-files';
import { canOpen, DOCUMENT, type FileFormat, formatOfFile } from './file-formats';
import { fileExtension } from './format/file-names';

interface DroppedItem {
  getAsFileSystemHandle?(): Promise<FileSystemHandle | null>;
}

interface DroppedFile {
  file: File;
  handle: Promise<FileSystemHandle | null> | undefined;
}

/**
 * Opens files that are dropped on the window. Also cancels all other drops, since the browser would leave the
 * program to show the file or link.
 */
export function installWindowDrop(app: App, files: AppFiles): void {
  const accept = (event: DragEvent): void => {
    if (event.defaultPrevented || !leadsAway(event)) return;
    event.preventDefault();
    event.dataTransfer!.dropEffect = event.dataTransfer!.types.includes('Files') ? 'copy' : 'none';
  };
  const drop = (event: DragEvent): void => {
    if (event.defaultPrevented || !leadsAway(event)) return;
    event.preventDefault();
    if (document.querySelector('dialog:modal')) return;
    // File handles are only available during the event.
    const dropped = [...event.dataTransfer!.items]
      .filter(item => item.kind === 'file')
      .map(item => ({
        file: item.getAsFile(),
        handle: (item as DroppedItem).getAsFileSystemHandle?.().catch(() => null),
      }))
      .filter((each): each is DroppedFile => !!each.file);
    // Other features have to load first, since they register formats.
    app.whenComplete(() => takeAll(app, files, dropped));
  };
  window.addEventListener('dragover', accept, { signal: app.ended });
  window.addEventListener('drop', drop, { signal: app.ended });
}

/** Whether the browser would leave the page for this drop. Text and links may be dropped into fields. */
function leadsAway({ dataTransfer, target }: DragEvent): boolean {
  const types = dataTransfer?.types ?? [];
  if (types.includes('Files')) return true;
  return types.includes('text/uri-list') && !(target as Element).closest?.('input, textarea');
}

/**
 * Opens dropped files and reports those that can't be opened. While a document is open, this only opens the
 * program's own format: other files are placed, which another drop handler does.
 */
async function takeAll(app: App, files: AppFiles, dropped: readonly DroppedFile[]): Promise<void> {
  const formats = await Promise.all(dropped.map(({ file }) => formatOfFile(file)));
  const isFree = !app.editor;
  const opensHere = (format: FileFormat | null) => format === DOCUMENT || (isFree && canOpen(format));
  for (const [i, { file }] of dropped.entries())
    if (!opensHere(formats[i])) app.notify(refusal(file.name, formats[i]), { error: true });
  for (const { file, handle } of dropped.filter((_, i) => opensHere(formats[i]))) {
    const found = await handle;
    const canSave = found?.kind === 'file' && fileExtension(file.name) === '.tessary';
    await files.service.openFileBlob(file, { handle: canSave ? (found as FileSystemFileHandle) : null });
  }
}

function refusal(name: string, format: FileFormat | null): string {
  if (canOpen(format)) return `"${name}" was not opened. Use File > Open for a document of its own.`;
  return [`${name} is not a file Tessary can open.`, format?.instead].filter(Boolean).join(' ');
}
