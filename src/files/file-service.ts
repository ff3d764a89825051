import { artworkReady } from '../base/artwork-modules';
import { pluralCount } from '../base/plural-count';
import { untilIdle } from '../base/time-slices';
import type { Document } from '../core/document/document';
import type { SaveState } from '../core/document/document-history';
import { newId } from '../core/document/ids';
import type { RecentFileEntry } from '../core/document/preferences';
import type { Editor } from '../core/editor/editor';
import type { FileBinding } from '../core/editor/editor-types';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { runWithProgress } from '../shell/ui/notices/run-with-progress';
import type { Autosaver } from './autosaver';
import { isOwnFile, modifiedAt, readFile, writeFile } from './file-access';
import { canOpen, type FileFormat, fileFormats, formatOf, openExtensions, openTypes } from './file-formats';
import { hasCloudStorage } from './file-locations';
import { FileFormatError } from './format/file-format-error';
import {
  baseName,
  DOCUMENT_EXTENSION,
  DOCUMENT_MIME,
  documentFileName,
  fileExtension,
  stripKnownExtension,
} from './format/file-names';
import { type ParsedDocument, parseDocument, soundThumbnail } from './format/read-document';
import { serializeDocument } from './format/write-document';
import type { ImportedDocument } from './imported-document';
import { orCanceled } from './local-pickers';
import { pickWithInput, pressedJustNow } from './pick-files';
import { picked } from './picker-result';
import type { RecentFiles } from './recent-files';
import { renderThumbnail } from './render-thumbnail';
import { replaceDialog } from './replace-dialog';
import { replaceDocument } from './replace-document';
import {
  changedElsewhereDialog,
  chooseSaveTarget,
  couldNotSaveDialog,
  type SaveTarget,
} from './save-dialogs';
import { ensureFilePermission, fileHandleStore, hasLocalFilePickers } from './store/file-handles';
import { classifyStorageError, errorMessageOf, isNotFoundError } from './store/storage-errors';
import { versionKey } from './versions/version-key';

declare module '../shell/app/app' {
  interface AppEvents {
    /** A document was opened from a file. */
    'file-opened': Editor;
    /** A document was saved to a file. */
    'file-saved': Editor;
  }
}

/** A serialized document and the state that it contains. */
interface EncodedDocument {
  bytes: Uint8Array<ArrayBuffer>;
  thumb: string | null;
  state: SaveState;
  /** When the state was taken, in milliseconds of `performance.now()`. */
  at: number;
  /** Whether the state has changes that the document's file lacks. */
  edited: boolean;
}

const RETRY_AFTER = 900;

/** Saves and opens documents. Errors while opening are shown to the user, and the result is null. */
export class FileService {
  private readonly app: App;
  private readonly recent: RecentFiles;
  private readonly recovery: Autosaver;
  /** Saves in progress. Stored by document, since several windows may show one. */
  private readonly saving = new WeakMap<Document, { saved: Promise<boolean>; version: string }>();
  /** Files that are being opened, so that a double click doesn't open one twice. */
  private readonly opening = new Map<string, Promise<Editor | null>>();

  constructor(app: App, recent: RecentFiles, recovery: Autosaver) {
    this.app = app;
    this.recent = recent;
    this.recovery = recovery;
  }

  /**
   * Saves to the document's file, or asks for one. Returns whether it was saved. A call during a save joins
   * it, or saves again afterward if the document has changed, so the result always covers the state at the
   * call.
   */
  save(editor: Editor | null = this.app.editor): Promise<boolean> {
    if (!editor) return Promise.resolve(false);
    const { doc, file } = editor;
    const version = `${doc.nodes.version} ${doc.commentsRevision}`;
    const running = this.saving.get(doc);
    if (running?.version === version) return running.saved;
    if (running) return running.saved.then(saved => saved && this.save(editor));
    const saving =
      file && (isOwnFile(file) || file.kind === 'download')
        ? this.saveTo(editor, { file })
        : this.saveAs(editor);
    const saved = saving.finally(() => this.saving.delete(doc));
    this.saving.set(doc, { saved, version });
    return saved;
  }

  /** Asks for a new file and saves to it. With `copy`, the document keeps its file and unsaved changes. */
  async saveAs(editor: Editor | null = this.app.editor, { copy = false } = {}): Promise<boolean> {
    if (!editor) return false;
    const own = documentFileName(editor.file?.name ?? editor.doc.name);
    const name = copy ? `${stripKnownExtension(own)} copy${DOCUMENT_EXTENSION}` : own;
    const target = await chooseSaveTarget(this.app, name, copy);
    return !!target && this.saveTo(editor, target, copy);
  }

  private async saveTo(editor: Editor, target: SaveTarget, copy = false): Promise<boolean> {
    const ownFile = editor.file;
    const { handle, name } = target.file;
    // Browsers only ask for permission right after a click or key press, so this comes before serializing.
    if (handle && !(await ensureFilePermission(handle))) {
      this.app.notify(`Permission to save "${name}" was not granted.`, { error: true });
      return false;
    }
    let encoded: EncodedDocument;
    try {
      encoded = await this.encode(editor);
    } catch (error) {
      console.error('Save failed', error);
      await this.refuse(`"${editor.name}" could not be saved. ${errorMessageOf(error)}`, 'Could Not Save');
      return false;
    }
    try {
      const file = await this.write(editor.name, encoded, target);
      if (file === 'saveAs') return this.saveAs(editor, { copy });
      if (!file || file === 'downloaded') return file !== null;
      // Save As may have given the document another file meanwhile.
      const isCopy = copy || (target.file === ownFile && editor.file !== ownFile);
      // A copy may replace the document's own file, which then counts as saved.
      if (!isCopy || versionKey(file) === versionKey(editor.file)) this.markSaved(editor, encoded, file);
      else {
        void this.remember(file, encoded.thumb);
        const done = file.kind === 'download' ? 'Downloaded' : 'Saved a copy as';
        // The browser has just shown its own dialog for a local file.
        if (file.kind !== 'local') this.app.notify(`${done} "${file.name}"`);
      }
      return true;
    } finally {
      editor.doc.endSave(encoded.state);
    }
  }

  /**
   * Serializes the document without the changes of an open transaction. Callers must end the save of the
   * state.
   */
  private async encode({ doc }: Editor): Promise<EncodedDocument> {
    const at = performance.now();
    const edited = doc.dirty;
    const state = doc.beginSave();
    try {
      const thumb = await renderThumbnail(doc);
      return { bytes: await serializeDocument(state, { thumbnail: thumb }), thumb, state, at, edited };
    } catch (error) {
      doc.endSave(state);
      throw error;
    }
  }

  /**
   * Writes a file and returns where it is now, or null if the user canceled. If another program has written
   * the file, the user decides first. An error is retried once, then as often as the user wants.
   */
  private async write(
    documentName: string,
    encoded: EncodedDocument,
    { file, isNew = false }: SaveTarget,
  ): Promise<FileBinding | 'saveAs' | 'downloaded' | null> {
    const { app } = this;
    const data = new Blob([encoded.bytes], { type: DOCUMENT_MIME });
    // Pickers and downloads find their own place.
    const isKnown = !!(file.path || file.handle);
    let [expected, isChanged, failures] = [file.modified ?? 0, false, 0];
    for (;;) {
      const now = isKnown ? await modifiedAt(app, file) : 0;
      isChanged ||= !!now && !!expected && !isSameTime(now, expected);
      if (isChanged) {
        const answer = await (isNew ? replaceDialog(file.name) : changedElsewhereDialog(file.name));
        if (answer !== 'replace') return isNew || answer === 'saveAs' ? 'saveAs' : null;
        isNew = false;
        encoded.edited = true;
      }
      if (isKnown && !isNew)
        await app.versions?.keepReplaced(file, () => readFile(app, file), {
          time: now || Date.now(),
          isOurs: !isChanged,
        });
      expected = now || expected;
      isChanged = false;
      try {
        return await writeFile(app, file, data, { isNew, unchangedSince: expected });
      } catch (error) {
        isChanged = (error as { code?: unknown }).code === 'changed';
        if (isChanged) continue;
        console.error('Save failed', error);
        const failure = classifyStorageError(error);
        if (!failures++ && isKnown && failure.transient) {
          await new Promise(resolve => setTimeout(resolve, RETRY_AFTER));
          continue;
        }
        const answer = await couldNotSaveDialog(documentName, failure, { canSaveAs: isKnown });
        if (answer === 'retry') continue;
        if (answer !== 'download') return answer ?? null;
        await writeFile(app, { kind: 'download', name: documentFileName(documentName) }, data);
        return 'downloaded';
      }
    }
  }

  private markSaved(editor: Editor, encoded: EncodedDocument, file: FileBinding): void {
    const { state, thumb, at, edited } = encoded;
    this.app.versions?.keepSaved(file, encoded, edited ? null : editor.file);
    editor.file = file;
    editor.doc.markSaved(state);
    void this.remember(file, thumb);
    void this.recovery.discard(editor, at);
    this.app.renderTabs();
    this.app.emit('file-saved', editor);
    this.app.notify(`Saved "${file.name}"`, { polite: true });
  }

  /** Adds a file to the recent list. */
  private async remember({ kind, name, path, handleId }: FileBinding, thumb: string | null): Promise<void> {
    if (kind === 'cirrane' && path) await this.recent.add({ kind, path, name, thumb });
    if (kind === 'local' && handleId) await this.recent.add({ kind, name, handleId, thumb });
  }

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
    const ui = this.app.cirrane?.ui;
    if (!hasCloudStorage(this.app) || !ui?.showOpenFilePicker) return this.openLocal();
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
    const modified = await modifiedAt(this.app, { path });
    let bytes: Uint8Array;
    try {
      bytes = await bytesOf(await (item?.read ? item.read() : this.app.cirrane!.fs.read(path)));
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
    const handleId = (await fileHandleStore.idOf(handle)) ?? newId('h');
    return this.openOnce({ handleId }, async () => {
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
    return !!editor?.file && isOwnFile(editor.file) && editor.doc.dirty;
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
    const modified = await modifiedAt(this.app, file);
    let saved: Blob;
    try {
      saved = await readFile(this.app, file);
    } catch (error) {
      return failed(
        `The saved version of "${name}" could not be read. ${classifyStorageError(error).message}`,
      );
    }
    try {
      const parsed = await parseDocument(saved);
      const reverted = await replaceDocument(this.app, editor, parsed.doc, { ...file, modified });
      this.tellRepairs(name, parsed);
      return reverted;
    } catch (error) {
      return failed(errorMessageOf(error));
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

/** Compares two modification times. Some file systems and services only store whole or even seconds. */
function isSameTime(now: number, before: number): boolean {
  return Math.abs(now - before) <= (now % 1000 === 0 ? 2000 : 1);
}
