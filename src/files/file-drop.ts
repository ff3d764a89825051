import type { App } from '../shell/app/app';
import type { AppFiles } from './app-files';
import { OPEN_EXTS } from './file-service';
import { fileExtension } from './format/file-names';

interface DroppedItem {
  getAsFileSystemHandle?(): Promise<FileSystemHandle | null>;
}

/** Opens files that are dropped on the window where nothing else takes them. */
export function installWindowDrop(app: App, files: AppFiles): void {
  const accept = (event: DragEvent): void => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const drop = (event: DragEvent): void => {
    if (event.defaultPrevented || !event.dataTransfer?.files.length) return;
    if (document.querySelector('dialog:modal')) {
      event.preventDefault();
      return;
    }
    // Handles can only be asked for while the event lasts.
    const dropped = [...event.dataTransfer.items]
      .filter(item => item.kind === 'file')
      .map(item => ({
        file: item.getAsFile(),
        handle: (item as DroppedItem).getAsFileSystemHandle?.().catch(() => null),
      }));
    const wanted = dropped.filter(({ file }) => file && opensHere(app, file.name));
    if (!wanted.length) return;
    event.preventDefault();
    void openAll(files, wanted);
  };
  window.addEventListener('dragover', accept, { signal: app.ended });
  window.addEventListener('drop', drop, { signal: app.ended });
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
  const extension = fileExtension(name);
  if (extension === '.tessary') return true;
  const nothingOpen = !app.editor || !app.home.hidden;
  return nothingOpen && [...OPEN_EXTS, ...(app.importers?.openExtensions ?? [])].includes(extension);
}
