import { artworkReady } from '../base/artwork-modules';
import { pluralCount } from '../base/plural-count';
import { untilIdle } from '../base/time-slices';
import type { Document } from '../core/document/document';
import { newId } from '../core/document/ids';
import type { RecentFileEntry } from '../core/document/preferences';
import type { Editor } from '../core/editor/editor';
import type { FileBinding } from '../core/editor/editor-types';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { runWithProgress } from '../shell/ui/notices/run-with-progress';
import { addWindow, showSamePlace } from '../shell/workspace/further-windows';
import { canOpen, type FileFormat, fileFormats, formatOf, openExtensions, openTypes } from './file-formats';
import { IMPORTS_DIR } from './file-locations';
import { FileSaving } from './file-saving';
import { FileFormatError } from './format/file-format-error';
import { baseName, fileExtension, joinPath } from './format/file-names';
import { type ParsedDocument, parseDocument, soundThumbnail } from './format/read-document';
import type { ImportedDocument } from './imported-document';
import { orCanceled } from './local-pickers';
import { pickWithInput, pressedJustNow } from './pick-files';
import { picked } from './picker-result';
import { renderThumbnail } from './render-thumbnail';
import { isFolder } from './store/cloud-backend';
import { ensureFilePermission, fileHandleStore, hasLocalFilePickers } from './store/file-handles';
import { toMilliseconds } from './store/storage-backend';
import { classifyStorageError, errorMessageOf, isNotFoundError } from './store/storage-errors';

/** The extensions that the start screen lists. */
const LISTED: readonly string[] = ['.tessary', '.svg', '.svgz'];

/** A document in the user's cloud. */
export interface ListedFile {
  kind: 'cirrane';
  name: string;
  path: string;
  /** Milliseconds since 1970. */
  modified: number;
  size: number;
  format: 'native' | 'svg';
}

declare module '../shell/app/app' {
  interface AppEvents {
    /** A document was opened from a file. */
    'file-opened': Editor;
  }
}

/** Opens and saves documents. Errors while opening are shown to the user, and the result is null. */
export class FileService extends FileSaving {
  /** Files that are being opened, so that a double click doesn't open one twice. */
  private readonly opening = new Map<string, Promise<Editor | null>>();

  /** Finds an open document by its cloud path or the id of its local file handle. */
  findOpen({ path, handleId }: { path?: string | null; handleId?: string | null }): Editor | null {
    const isSame = ({ file }: Editor) =>
      !!file &&
      ((!!path && file.kind !== 'local' && file.path === path) ||
        (!!handleId && file.kind === 'local' && file.handleId === handleId));
    return this.app.editors.find(isSame) ?? null;
  }

  /**
   * Lets the user choose files and opens them. Returns the last one that opened. Browsers only show file
   * pickers for a few seconds after a click, so the picker doesn't wait for the rest of the program to load.
   * Until then it shows all kinds of files.
   */
  async open(): Promise<Editor | null> {
    const ui = this.cirrane?.ui;
    if (!this.cloud || !ui?.showOpenFilePicker) return this.openLocal();
    let items: CloudItem[];
    try {
      const accept = this.app.isComplete ? openExtensions() : undefined;
      items = [(await picked(ui.showOpenFilePicker({ multiple: true, accept }))) ?? []].flat();
    } catch (error) {
      const reason = errorMessageOf(error) || 'unknown error';
      this.app.notify(`Could not open the file dialog: ${reason}`, { error: true });
      return null;
    }
    await this.app.later?.();
    return openEach(items, item => this.openPath(item.path!, { name: item.name, item }));
  }

  /** Same as `open`, but always with files on this computer. */
  async openLocal(): Promise<Editor | null> {
    const { isComplete } = this.app;
    if (!(await pressedJustNow())) return null;
    if (hasLocalFilePickers()) {
      try {
        const types = isComplete ? openTypes() : undefined;
        const handles = await orCanceled(window.showOpenFilePicker!({ multiple: true, types }));
        await this.app.later?.();
        return openEach(handles ?? [], async handle => this.openFileBlob(await handle.getFile(), { handle }));
      } catch {
        // Continues with the file input below.
      }
    }
    const files = await pickWithInput(isComplete ? `${openExtensions().join(',')},image/svg+xml` : '');
    await this.app.later?.();
    return openEach(files, file => this.openFileBlob(file));
  }

  openPath(
    path: string,
    { name = baseName(path), item }: { name?: string; item?: CloudItem } = {},
  ): Promise<Editor | null> {
    return this.openOnce({ path }, () => this.readPath(path, name, item));
  }

  private async readPath(path: string, name: string, item?: CloudItem): Promise<Editor | null> {
    const modified = await this.modifiedAt({ path });
    let bytes: Uint8Array;
    try {
      bytes = await bytesOf(await (item?.read ? item.read() : this.cirrane!.fs.read(path)));
    } catch (error) {
      const { kind, message } = classifyStorageError(error);
      if (kind !== 'missing') return this.refuse(`"${name}" could not be opened. ${message}`);
      await this.recent.remove({ kind: 'cirrane', path, name, when: 0 });
      const gone = `"${name}" could not be found. It may have been moved, renamed or deleted.`;
      return this.refuse(gone, 'File Not Found');
    }
    return this.openBytes(bytes, { name, file: { kind: 'cirrane', path, name, modified } });
  }

  /** Opens a chosen or dropped file. With a handle, it can be saved in place. */
  async openFileBlob(
    file: File,
    { handle }: { handle?: FileSystemFileHandle | null } = {},
  ): Promise<Editor | null> {
    const name = file.name || 'Untitled';
    const read = async (binding?: FileBinding) => {
      let bytes: Uint8Array;
      try {
        bytes = await bytesOf(file);
      } catch {
        return this.refuse(`"${name}" could not be read.`);
      }
      return this.openBytes(bytes, { name, file: binding });
    };
    if (!handle) return read();
    const handleId = (await fileHandleStore.find(handle)) ?? newId('h');
    return this.openOnce({ handleId }, async () => {
      await fileHandleStore.put(handleId, handle);
      const { lastModified: modified } = file;
      return read({ kind: 'local', name: handle.name || name, handle, handleId, modified });
    });
  }

  /** Opens file content of any supported format. `file` is where it can be saved. */
  async openBytes(
    bytes: Uint8Array,
    { name, file }: { name: string; file?: FileBinding },
  ): Promise<Editor | null> {
    await this.app.later?.();
    const format = formatOf({ name }, bytes);
    if (format?.open) return this.importAs(format, bytes, name, file);
    if (!canOpen(format) && fileExtension(name)) {
      const { instead = 'Open .tessary documents or .svg files.' } = format ?? {};
      return this.refuse(`"${name}" is not a file Tessary can open. ${instead}`);
    }

    let parsed: ParsedDocument | null;
    try {
      parsed = await runWithProgress(this.app, 'Opening', (onProgress, signal) =>
        parseDocument(bytes, { onProgress, signal }),
      );
    } catch (error) {
      const isSvg = error instanceof FileFormatError && error.code === 'svg';
      const svg = isSvg && fileFormats.find(each => each.name === 'SVG');
      if (svg) return this.importAs(svg, bytes, name, file);
      return this.refuse(`"${name}" could not be opened. ${errorMessageOf(error)}`);
    }
    if (!parsed) return null;
    const { doc, meta } = parsed;
    const editor = this.app.addDocument(doc, { file: file ?? { kind: 'import', format: 'native', name } });
    if (file) await this.remember(file, soundThumbnail(meta.thumbnail));
    this.tellRepairs(name, parsed);
    this.app.emit('file-opened', editor);
    return editor;
  }

  async openRecent(entry: RecentFileEntry): Promise<Editor | null> {
    const { kind, path, name, handleId } = entry;
    if (kind === 'cirrane' && path) return this.openPath(path, { name });
    if (kind !== 'local' || !handleId) return null;
    const handle = await fileHandleStore.get(handleId);
    if (!handle) {
      await this.recent.remove(entry);
      const gone = `"${name}" can no longer be opened from here. Use Open to choose it again.`;
      return this.refuse(gone, 'File Not Available');
    }
    try {
      return await this.openOnce({ handleId }, async () => {
        if (!(await ensureFilePermission(handle))) return null;
        const file = await handle.getFile();
        const { name: fileName, lastModified: modified } = file;
        const binding: FileBinding = { kind: 'local', name: fileName, handle, handleId, modified };
        return this.openBytes(await bytesOf(file), { name: fileName, file: binding });
      });
    } catch (error) {
      if (!isNotFoundError(error))
        return this.refuse(`"${name}" could not be opened. ${errorMessageOf(error)}`);
      await this.recent.remove(entry);
      return this.refuse(
        `"${name}" could not be found. It may have been moved or deleted.`,
        'File Not Found',
      );
    }
  }

  canRevert(editor: Editor | null): boolean {
    const file = editor?.file;
    const hasFile = (file?.kind === 'cirrane' && file.path) || (file?.kind === 'local' && file.handle);
    return !!hasFile && editor!.doc.dirty;
  }

  /** Reverts a document to its saved version after asking. Returns the new editor, or false. */
  async revert(editor: Editor | null = this.app.editor): Promise<Editor | false> {
    if (!editor || !this.canRevert(editor)) return false;
    const { name } = editor;
    const file = editor.file!;
    const sure = await this.app.dialogs.confirm({
      title: 'Revert',
      message: `Revert to the saved version of "${name}"? Changes since the last save will be lost.`,
      okLabel: 'Revert',
    });
    if (sure !== true) return false;
    const failed = async (message: string) => {
      await this.app.dialogs.alert({ title: 'Could Not Revert', message });
      return false as const;
    };
    const modified = await this.modifiedAt(file);
    let saved: Blob;
    try {
      saved = file.handle ? await file.handle.getFile() : await this.cirrane!.fs.read(file.path!);
    } catch (error) {
      return failed(
        `The saved version of "${name}" could not be read. ${classifyStorageError(error).message}`,
      );
    }
    try {
      const parsed = await parseDocument(saved);
      const reverted = await this.replaceDocument(editor, parsed.doc, { ...file, modified });
      this.tellRepairs(name, parsed);
      return reverted;
    } catch (error) {
      return failed(errorMessageOf(error));
    }
  }

  /** Replaces a document in all of its windows, which keep their position and zoom. */
  private async replaceDocument(editor: Editor, doc: Document, file: FileBinding): Promise<Editor> {
    const { editors } = this.app;
    const replacements = new Map<Editor, Editor>();
    for (const old of editors.filter(each => each.doc === editor.doc)) {
      const [first] = replacements.values();
      const window = first
        ? addWindow(this.app, first)
        : this.app.addDocument(doc, { file, activate: false });
      replacements.set(old, window);
      editors.splice(editors.indexOf(window), 1);
      editors.splice(editors.indexOf(old), 0, window);
    }
    for (const old of replacements.keys()) await this.app.closeDocument(old, { force: true });
    const replacement = replacements.get(editor)!;
    this.app.activate(replacement);
    for (const [old, window] of replacements) {
      showSamePlace(window, old);
      window.viewChanged();
    }
    return replacement;
  }

  /** The documents in the user's cloud, newest first. */
  async listYourFiles(): Promise<ListedFile[]> {
    if (!this.cloud) return [];
    const found = new Map<string, ListedFile>();
    for (const folder of [...(await this.folders()), ...(await this.importFolders())]) {
      for (const item of await this.itemsOf(folder)) {
        const extension = fileExtension(item.name);
        if (isFolder(item) || !LISTED.includes(extension)) continue;
        const path = item.path ?? joinPath(folder, item.name);
        if (found.has(path)) continue;
        found.set(path, {
          kind: 'cirrane',
          name: item.name,
          path,
          modified: toMilliseconds(item.modified),
          size: item.size ?? 0,
          format: extension === '.tessary' ? 'native' : 'svg',
        });
      }
    }
    return [...found.values()].sort((a, b) => b.modified - a.modified);
  }

  /** The device store copies each opened file into a folder of its own. Only this list finds it there. */
  private async importFolders(): Promise<string[]> {
    if (!this.cirrane?.offline) return [];
    const folders = (await this.itemsOf(IMPORTS_DIR)).filter(isFolder);
    return folders.map(folder => folder.path ?? joinPath(IMPORTS_DIR, folder.name));
  }

  private async itemsOf(folder: string): Promise<CloudItem[]> {
    try {
      return await this.cirrane!.fs.readdir(folder);
    } catch (error) {
      if (isNotFoundError(error)) return [];
      throw error;
    }
  }

  /**
   * Opens a file of another format. Saving asks for a new file, since the original format can't be written
   * back.
   */
  private async importAs(
    format: FileFormat,
    bytes: Uint8Array,
    name: string,
    source: FileBinding | undefined,
  ): Promise<Editor | null> {
    let doc: ImportedDocument | null;
    try {
      [doc] = await Promise.all([format.open!(this.app, bytes, name), artworkReady()]);
    } catch (error) {
      return this.refuse(`"${name}" could not be imported. ${errorMessageOf(error)}`);
    }
    if (!doc) return null;
    const path = source?.path ?? null;
    const file: FileBinding = { kind: 'import', format: format.name.toLowerCase(), name, path };
    const editor = this.app.addDocument(doc, { file });
    if (source) void this.rememberImported(source, doc);
    if (doc.importWarnings?.length) this.app.tellImportWarnings?.(doc.importWarnings);
    this.app.emit('file-opened', editor);
    return editor;
  }

  /**
   * Adds an imported file to the recent list. Waits until the document is shown, since its thumbnail may take
   * a while.
   */
  private async rememberImported(source: FileBinding, doc: Document): Promise<void> {
    await untilIdle(1000);
    await this.remember(source, await renderThumbnail(doc));
  }

  private tellRepairs(name: string, { repaired, migrated }: ParsedDocument): void {
    if (repaired) {
      const items = pluralCount(repaired, 'damaged item');
      this.app.notify(`"${name}" had ${items}, which ${repaired === 1 ? 'was' : 'were'} removed.`, {
        error: true,
        timeout: 6000,
      });
    } else if (migrated)
      this.app.notify(`"${name}" was upgraded from an older format. Saving keeps the new format.`, {
        timeout: 5000,
      });
  }

  /** Activates the document if its file is already open, or joins an opening in progress. */
  private openOnce(
    file: { path?: string; handleId?: string },
    open: () => Promise<Editor | null>,
  ): Promise<Editor | null> {
    const editor = this.findOpen(file);
    if (editor) {
      this.app.activate(editor);
      return Promise.resolve(editor);
    }
    const key = JSON.stringify(file);
    const running = this.opening.get(key) ?? open().finally(() => this.opening.delete(key));
    this.opening.set(key, running);
    return running;
  }

  private async refuse(message: string, title = 'Could Not Open'): Promise<null> {
    await this.app.dialogs.alert({ title, message });
    return null;
  }
}

async function bytesOf(file: Blob): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer());
}

/** Opens items one after another, even if some fail. Returns the last one that opened. */
async function openEach<T>(items: readonly T[], open: (item: T) => Promise<Editor | null>) {
  let last: Editor | null = null;
  for (const item of items) {
    try {
      last = (await open(item)) ?? last;
    } catch (error) {
      console.error('Opening failed', error);
    }
  }
  return last;
}
