import { settleWithin } from '../base/settle-within';
import type { Document } from '../core/document/document';
import type { SaveState } from '../core/document/document-history';
import { newId } from '../core/document/ids';
import type { Editor } from '../core/editor/editor';
import type { FileBinding } from '../core/editor/editor-types';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import type { Autosaver } from './autosaver';
import { FileLocations } from './file-locations';
import {
  baseName,
  DOCUMENT_EXTENSION,
  DOCUMENT_MIME,
  documentFileName,
  stripKnownExtension,
  withExtension,
} from './format/file-names';
import { serializeDocument } from './format/write-document';
import { handToDevice } from './hand-to-device';
import { orCanceled, SAVE_TYPES } from './local-pickers';
import { picked } from './picker-result';
import type { RecentFiles } from './recent-files';
import { renderThumbnail } from './render-thumbnail';
import { mayReplace } from './replace-dialog';
import { changedElsewhereDialog, couldNotSaveDialog, offerSignIn, saveAsDialog } from './save-dialogs';
import {
  ensureFilePermission,
  fileHandleStore,
  hasLocalFilePickers,
  replaceContent,
} from './store/file-handles';
import { toMilliseconds } from './store/storage-backend';
import { classifyStorageError, isNotFoundError } from './store/storage-errors';
import { versionKey } from './versions/version-key';

declare module '../shell/app/app' {
  interface AppEvents {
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

/** The result of writing a file: `changed` if another program wrote it first, null if the user canceled. */
type Outcome = { item: CloudItem | undefined } | 'changed' | 'saveAs' | 'downloaded' | null;

const RETRY_AFTER = 900;
const RELEASE_AFTER = 60_000;
const VERSION_WAIT = 10_000;

function blobOf(bytes: Uint8Array<ArrayBuffer>): Blob {
  return new Blob([bytes], { type: DOCUMENT_MIME });
}

/** Downloads a file. */
function downloadBytes(bytes: Uint8Array<ArrayBuffer>, name: string): Promise<void> {
  return handToDevice(new Blob([bytes], { type: DOCUMENT_MIME }), name, RELEASE_AFTER);
}

/** Saves documents to files. A document only counts as saved once its file is written. */
export class FileSaving extends FileLocations {
  protected readonly recent: RecentFiles;
  private readonly autosaver: Autosaver;
  /** Saves in progress. Stored by document, since several windows may show one. */
  private readonly running = new WeakMap<Document, { saving: Promise<boolean>; version: string }>();
  /** Files whose present content is already stored as a version. */
  private readonly kept = new WeakSet<FileBinding>();
  /** Resolves when the version of the last save is stored. The next save may come earlier. */
  private keeping: Promise<void> = Promise.resolve();

  constructor(app: App, recent: RecentFiles, autosaver: Autosaver) {
    super(app);
    this.recent = recent;
    this.autosaver = autosaver;
  }

  /**
   * Serializes the document without the changes of an open transaction. Callers must mark the state as saved
   * or return it with `endSave`.
   */
  private async encode(editor: Editor): Promise<EncodedDocument> {
    const at = performance.now();
    const edited = editor.doc.dirty;
    const state = editor.doc.beginSave();
    try {
      const thumb = await renderThumbnail(editor.doc);
      return { bytes: await serializeDocument(state, { thumbnail: thumb }), thumb, state, at, edited };
    } catch (error) {
      editor.doc.endSave(state);
      throw error;
    }
  }

  /**
   * Saves to the document's file, or asks for one. Returns whether it was saved. A call during a save joins
   * it, or saves again afterward if the document has changed, so the result always covers the state at the
   * call.
   */
  save(editor: Editor | null = this.app.editor): Promise<boolean> {
    if (!editor) return Promise.resolve(false);
    const { doc } = editor;
    const version = `${doc.nodes.version} ${doc.commentsRevision}`;
    const running = this.running.get(doc);
    if (running?.version === version) return running.saving;
    if (running) return running.saving.then(saved => saved && this.save(editor));
    const saving = this.saveToFile(editor).finally(() => this.running.delete(doc));
    this.running.set(doc, { saving, version });
    return saving;
  }

  /** Asks for a new file and saves to it. With `copy`, the document keeps its file and unsaved changes. */
  async saveAs(editor: Editor | null = this.app.editor, { copy = false } = {}): Promise<boolean> {
    if (!editor) return false;
    const own = documentFileName(editor.file?.name ?? editor.doc.name);
    const name = copy ? `${stripKnownExtension(own)} copy${DOCUMENT_EXTENSION}` : own;
    if (!(await this.mayStaySignedOut(copy))) return false;
    if (this.cloud) return this.saveAsInCloud(editor, name, copy);
    if (hasLocalFilePickers()) return this.saveAsLocally(editor, name, copy);
    return this.saveAsDownload(editor, name, copy);
  }

  /** Adds a file to the recent list. Stores the handle of a local file, so that it can be opened again. */
  protected async remember(file: FileBinding, thumb: string | null): Promise<void> {
    const { kind, name } = file;
    if (kind === 'cirrane' && file.path) await this.recent.add({ kind, path: file.path, name, thumb });
    if (kind !== 'local' || !file.handle) return;
    file.handleId ??= await this.storedHandleId(file.handle);
    if (file.handleId) await this.recent.add({ kind, name, handleId: file.handleId, thumb });
  }

  /** Returns the id of a stored file handle, and stores it if necessary. Returns null if that fails. */
  protected async storedHandleId(handle: FileSystemFileHandle): Promise<string | null> {
    const known = await fileHandleStore.find(handle);
    if (known) return known;
    const id = newId('h');
    return (await fileHandleStore.put(id, handle)) ? id : null;
  }

  /** Returns when the file was last written by any program, or 0 if that is unknown. */
  protected async modifiedAt({ path, handle }: Pick<FileBinding, 'path' | 'handle'>): Promise<number> {
    try {
      if (handle) return (await handle.getFile()).lastModified;
      return toMilliseconds((await this.cirrane!.fs.stat(path!)).modified);
    } catch {
      return 0;
    }
  }

  private async saveToFile(editor: Editor): Promise<boolean> {
    const { file } = editor;
    if (file?.kind === 'cirrane' && file.path && this.cirrane?.fs) return this.saveInCloud(editor, file);
    if (file?.kind === 'local' && file.handle) return this.saveLocally(editor, file);
    if (file?.kind === 'download') return this.saveAsDownload(editor, file.name, false);
    return this.saveAs(editor);
  }

  /**
   * Overwrites a file. If another program has changed it, the user decides first. `write` must fail if the
   * file was modified after `unchangedSince`; 0 skips that check.
   */
  private replaceFile(
    editor: Editor,
    file: FileBinding,
    write: (encoded: EncodedDocument, unchangedSince: number) => Promise<Outcome>,
    bindingTo: (item: CloudItem | undefined) => FileBinding | Promise<FileBinding>,
  ): Promise<boolean> {
    return this.withEncoded(editor, async encoded => {
      for (;;) {
        const now = file.modified ? await this.modifiedAt(file) : 0;
        const isForeign = !!now && !isSameTime(now, file.modified!);
        if (isForeign) {
          const answer = await changedElsewhereDialog(file.name);
          if (answer !== 'replace') return answer === 'saveAs' && this.saveAs(editor);
        }
        await settleWithin([this.keeping], VERSION_WAIT);
        if (isForeign) await this.keepReplaced(file);
        else if (!this.kept.has(file) && (await this.keepReplaced(file))) this.kept.add(file);
        // If the current time is unknown, the last known one is used.
        const outcome = await write(encoded, now || (file.modified ?? 0));
        if (outcome === 'changed') continue;
        if (outcome === 'saveAs') return this.saveAs(editor);
        if (!outcome || outcome === 'downloaded') return outcome !== null;
        this.markSaved(editor, encoded, await bindingTo(outcome.item));
        return true;
      }
    });
  }

  private async withEncoded(
    editor: Editor,
    write: (encoded: EncodedDocument) => Promise<boolean>,
  ): Promise<boolean> {
    const encoded = await this.encode(editor);
    try {
      return await write(encoded);
    } finally {
      editor.doc.endSave(encoded.state);
    }
  }

  private saveInCloud(editor: Editor, file: FileBinding): Promise<boolean> {
    const path = file.path!;
    return this.replaceFile(
      editor,
      file,
      (encoded, since) =>
        this.write(editor, encoded, () => this.writeToCloud(path, encoded, { unchangedSince: since })),
      item => cloudBinding(item, path, file.name),
    );
  }

  /** Browsers only ask for permission right after a click or key press, so this comes before serializing. */
  private async saveLocally(editor: Editor, file: FileBinding): Promise<boolean> {
    if (!(await ensureFilePermission(file.handle!))) {
      this.app.notify(`Permission to save "${file.name}" was not granted.`, { error: true });
      return false;
    }
    return this.replaceFile(
      editor,
      file,
      (encoded, since) => this.writeToFile(editor, encoded, file.handle!, since),
      async () => ({ ...file, modified: await this.modifiedAt(file) }),
    );
  }

  /** Writes a file. Retries once by itself if that may help, then as often as the user wants. */
  private async write(
    editor: Editor,
    { bytes }: EncodedDocument,
    operation: () => Promise<CloudItem | undefined>,
  ): Promise<Outcome> {
    for (let attempt = 0; ; attempt++) {
      try {
        return { item: await operation() };
      } catch (error) {
        if ((error as { code?: unknown }).code === 'changed') return 'changed';
        console.error('Save failed', error);
        const failure = classifyStorageError(error);
        if (!attempt && failure.transient) {
          await new Promise(resolve => setTimeout(resolve, RETRY_AFTER));
          continue;
        }
        const answer = await couldNotSaveDialog(editor.name, failure);
        if (answer === 'retry') continue;
        if (answer === 'saveAs') return 'saveAs';
        if (answer !== 'download') return null;
        await downloadBytes(bytes, documentFileName(editor.name));
        return 'downloaded';
      }
    }
  }

  private writeToFile(editor: Editor, encoded: EncodedDocument, handle: FileSystemFileHandle, since = 0) {
    return this.write(editor, encoded, async () => {
      await replaceContent(handle, blobOf(encoded.bytes), since);
      return undefined;
    });
  }

  /** Writes a new file. Asks again if the name was taken after the dialog closed. */
  private async writeNewFile(
    editor: Editor,
    encoded: EncodedDocument,
    { path, isNew }: { path: string; isNew: boolean },
  ): Promise<Outcome> {
    for (let overwrite = !isNew; ; ) {
      if (overwrite) await this.keepReplaced({ kind: 'cirrane', path, name: baseName(path) });
      const outcome = await this.write(editor, encoded, () =>
        this.writeToCloud(path, encoded, { overwrite }),
      );
      if (outcome !== 'changed') return outcome;
      const answer = await mayReplace(this.cirrane!.fs, path);
      if (!answer) return 'saveAs';
      overwrite = answer === 'replace';
    }
  }

  private writeToCloud(
    path: string,
    { bytes }: EncodedDocument,
    { overwrite = true, unchangedSince = 0 },
  ): Promise<CloudItem> {
    return this.cirrane!.fs.write(path, blobOf(bytes), {
      overwrite,
      dedupeName: false,
      createMissingParents: true,
      ...(unchangedSince && { unchangedSince }),
    });
  }

  private markSaved(editor: Editor, encoded: EncodedDocument, file: FileBinding): void {
    const { state, thumb, at } = encoded;
    const before = editor.file;
    const isSameFile = !!before && versionKey(before) === versionKey(file);
    const isKept = isSameFile && !encoded.edited && this.kept.has(before);
    editor.file = file;
    editor.doc.markSaved(state);
    const remembered = this.remember(file, thumb);
    if (isKept) this.kept.add(file);
    else this.keeping = remembered.then(() => this.keepSaved(file, encoded));
    void this.autosaver.discard(editor, at);
    this.app.renderTabs();
    this.app.emit('file-saved', editor);
    this.app.notify(`Saved "${file.name}"`, { polite: true });
  }

  /**
   * Stores a file's content as a version before it is overwritten, since no other copy may exist. Saving goes
   * on if this fails or takes too long. Returns whether a version was stored.
   */
  private async keepReplaced(file: FileBinding): Promise<boolean> {
    const { versions } = this.app;
    if (!versions) return false;
    let isKept = false;
    const keep = async () => {
      const { handle, path } = file;
      if (handle) file.handleId ??= await this.storedHandleId(handle);
      const [time, content] = [
        await this.modifiedAt(file),
        await (handle ? handle.getFile() : this.cirrane!.fs.read(path!)),
      ];
      if (content.size) await versions.keepReplaced(file, content, time || Date.now());
      isKept = true;
    };
    await settleWithin([keep().catch(warnOfLostVersion)], VERSION_WAIT);
    return isKept;
  }

  /** Stores the bytes that were just written as the newest version. */
  private async keepSaved(file: FileBinding, encoded: EncodedDocument): Promise<void> {
    const { versions } = this.app;
    if (!versions) return;
    try {
      await versions.add(versionKey(file), encoded, { name: file.name });
      this.kept.add(file);
    } catch (error) {
      warnOfLostVersion(error);
    }
  }

  /** Offers to sign in if that would make the cloud available. Returns whether to continue saving. */
  private async mayStaySignedOut(copy: boolean): Promise<boolean> {
    const { app } = this;
    if (this.cloud || !app.onSignIn || !app.prefs.get('filesOfferSignIn')) return true;
    const answer = await offerSignIn(app, copy);
    if (answer !== 'signin') return answer === 'local';
    await app.onSignIn();
    return this.cloud;
  }

  private async saveAsInCloud(editor: Editor, name: string, copy: boolean): Promise<boolean> {
    const usesPicker = this.app.prefs.get('filesSaveDialog') === 'cirrane';
    const target = usesPicker ? { pickerName: name } : await saveAsDialog(this, name, copy);
    if (!target) return false;
    return this.withEncoded(editor, async encoded => {
      const outcome =
        'path' in target
          ? await this.writeNewFile(editor, encoded, target)
          : await this.saveThroughPicker(editor, encoded, target.pickerName);
      if (outcome === 'saveAs') return this.saveAsInCloud(editor, name, copy);
      if (outcome === 'downloaded') return !copy;
      if (!outcome || outcome === 'changed') return false;
      const file = cloudBinding(outcome.item, 'path' in target ? target.path : name);
      // A copy may overwrite the document's own file, which then counts as saved.
      if (copy && file.path !== editor.file?.path) {
        void this.remember(file, encoded.thumb);
        this.app.notify(`Saved a copy as "${file.name}"`);
      } else this.markSaved(editor, encoded, file);
      return true;
    });
  }

  private async saveThroughPicker(editor: Editor, encoded: EncodedDocument, name: string): Promise<Outcome> {
    const ui = this.cirrane?.ui;
    if (!ui?.showSaveFilePicker) {
      this.app.notify('The local Save dialog is not available here.', { error: true });
      return null;
    }
    for (;;) {
      try {
        const item = await picked(ui.showSaveFilePicker(blobOf(encoded.bytes), name));
        return item ? { item: await this.withDocumentExtension(item) } : null;
      } catch (error) {
        const answer = await couldNotSaveDialog(editor.name, classifyStorageError(error), {
          canSaveAs: false,
        });
        if (answer === 'retry') continue;
        if (answer !== 'download') return null;
        await downloadBytes(encoded.bytes, documentFileName(editor.name));
        return 'downloaded';
      }
    }
  }

  /** Adds the document extension if the user left it out in the picker. */
  private async withDocumentExtension(item: CloudItem): Promise<CloudItem> {
    const { fs } = this.cirrane!;
    const name = item.name || baseName(item.path ?? '');
    if (name.toLowerCase().endsWith(DOCUMENT_EXTENSION) || !item.path || !fs.rename) return item;
    return (await fs.rename(item.path, withExtension(name)).catch(() => null)) ?? item;
  }

  private async saveAsLocally(editor: Editor, name: string, copy: boolean): Promise<boolean> {
    let handle: FileSystemFileHandle | null;
    try {
      handle = await orCanceled(window.showSaveFilePicker!({ suggestedName: name, types: SAVE_TYPES }));
    } catch {
      return this.saveAsDownload(editor, name, copy);
    }
    if (!handle) return false;
    const file: FileBinding = { kind: 'local', name: handle.name, handle, handleId: null };
    if (!copy) return this.saveLocally(editor, file);
    return this.withEncoded(editor, async encoded => {
      await this.keepReplaced(file);
      const outcome = await this.writeToFile(editor, encoded, handle);
      if (outcome === 'saveAs') return this.saveAsLocally(editor, name, copy);
      if (outcome && outcome !== 'downloaded') void this.remember(file, encoded.thumb);
      return outcome !== null;
    });
  }

  private saveAsDownload(editor: Editor, name: string, copy: boolean): Promise<boolean> {
    return this.withEncoded(editor, async encoded => {
      await downloadBytes(encoded.bytes, name);
      if (copy) this.app.notify(`Downloaded "${name}"`);
      else this.markSaved(editor, encoded, { kind: 'download', name });
      return true;
    });
  }
}

function warnOfLostVersion(error: unknown): void {
  if (!isNotFoundError(error)) console.warn('Could not keep a version', error);
}

/** Describes the written file. `path` and `name` are used for what the cloud doesn't return. */
function cloudBinding(item: CloudItem | undefined, path: string, name?: string): FileBinding {
  const written = item?.path ?? path;
  const modified = toMilliseconds(item?.modified);
  return { kind: 'cirrane', path: written, name: item?.name ?? name ?? baseName(written), modified };
}

/** Compares two modification times. Some file systems and services only store whole or even seconds. */
function isSameTime(now: number, before: number): boolean {
  return Math.abs(now - before) <= (now % 1000 === 0 ? 2000 : 1);
}
