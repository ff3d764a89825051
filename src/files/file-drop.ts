import type { App } from '../shell/app/app';
import type { AppFiles } from './app-files';
import { OPEN_EXTS } from './file-service';
import { fileExtension } from './format/file-names';
import { otherWayIn } from './format/other-way-in';

interface DroppedItem {
  getAsFileSystemHandle?(): Promise<FileSystemHandle | null>;
}

/**
 * Opens files that are dropped on the window where nothing else takes them. No drop is left to the browser, which
 * would show the file, or the page of a link, in place of the program.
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
    // Handles can only be asked for while the event lasts.
    const dropped = [...event.dataTransfer!.items]
      .filter(item => item.kind === 'file')
      .map(item => ({
        file: item.getAsFile(),
        handle: (item as DroppedItem).getAsFileSystemHandle?.().catch(() => null),
      }));
    // What can be opened is known once all features are there.
    app.whenComplete(() => {
      const wanted = dropped.filter(({ file }) => file && opensHere(app, file.name));
      void openAll(files, wanted);
      for (const { file } of dropped)
        if (file && !opensHere(app, file.name)) app.notify(refusal(app, file.name), { error: true });
    });
  };
  window.addEventListener('dragover', accept, { signal: app.ended });
  window.addEventListener('drop', drop, { signal: app.ended });
}

/** Whether the browser would go elsewhere; texts and links may be dropped into fields. */
function leadsAway({ dataTransfer, target }: DragEvent): boolean {
  const types = dataTransfer?.types ?? [];
  if (types.includes('Files')) return true;
  return types.includes('text/uri-list') && !(target as Element).closest?.('input, textarea');
}

async function openAll(
  files: AppFiles,
  dropped: { file: File | null; handle: Promise<FileSystemHandle | null> | undefined }[],
): Promise<void> {
  for (const { file, handle } of dropped) {
    const found = await handle;
    const canSave = found?.kind === 'file' && fileExtension(file!.name) === '.tessary';
    await files.service.openFileBlob(file!, { handle: canSave ? (found as FileSystemFileHandle) : null });
  }
}

/** Over an open document only documents open; other files are placed into it by whoever handles that. */
function opensHere(app: App, name: string): boolean {
  if (fileExtension(name) === '.tessary') return true;
  return !app.editor && canOpen(app, name);
}

function canOpen(app: App, name: string): boolean {
  const known = [...OPEN_EXTS, ...(app.importers?.openExtensions ?? [])];
  return known.includes(fileExtension(name));
}

function refusal(app: App, name: string): string {
  return canOpen(app, name)
    ? `"${name}" was not opened. Use File > Open for a document of its own.`
    : `${name} is not a file Tessary can open.${otherWayIn(name)}`;
}
