import { pluralCount } from '../base/plural-count';
import type { Document } from '../core/document/document';
import { newId } from '../core/document/ids';
import { sharedDocuments } from '../core/document/shared-documents';
import type { Editor } from '../core/editor/editor';
import type { FileBinding } from '../core/editor/editor-types';
import type { App } from '../shell/app/app';
import { parseDocument } from './format/read-document';
import { serializeDocument } from './format/write-document';
import { lastingBackends } from './lasting-backends';
import { announceSession, liveSessions } from './live-pages';
import { askWhatToRecover } from './recovery-dialog';
import { type RecoveryEntry, RecoveryStore, type StoredRecoveryEntry } from './recovery-store';
import { forgetSettled, isSettled, noteSettled } from './settled-copies';
import { fileHandleStore } from './store/file-handles';

/** What the last recovery copy of a document contains. */
interface Written {
  nodes: number;
  comments: number;
  /** When its state was taken, in milliseconds of `performance.now()`. */
  at: number;
}

const MINUTE = 60_000;
const REST = 1000;
const OFFER_LOCK = 'tessary-recovery-offer';

/** Saves recovery copies of unsaved documents, and offers those that earlier pages left behind. */
export class Autosaver {
  private readonly app: App;
  private readonly session: string;
  readonly store: RecoveryStore;
  private readonly ids = new WeakMap<Document, string>();
  private readonly written = new WeakMap<Document, Written>();
  /** Copies of states up to this time are no longer needed, even if they are still being written. */
  private readonly obsolete = new WeakMap<Document, number>();
  private readonly watched = new WeakSet<Document>();
  private timer: ReturnType<typeof setInterval> | undefined;
  private pause: ReturnType<typeof setTimeout> | undefined;
  /** How long the last copies took to write, in milliseconds. */
  private effort = 0;
  private flushing: Promise<number> | null = null;

  /** Copies are stored in the user's cloud if possible, otherwise in the page's private file system. */
  constructor(
    app: App,
    { store = new RecoveryStore(() => lastingBackends(app)), session = newId('s') } = {},
  ) {
    this.app = app;
    this.store = store;
    this.session = session;
  }

  get enabled(): boolean {
    return this.app.prefs.get('autosaveEnabled');
  }

  get intervalMs(): number {
    const minutes = this.app.prefs.get('autosaveMinutes');
    return (minutes >= 0.5 ? Math.min(minutes, 60) : 2) * MINUTE;
  }

  start(): void {
    this.schedule();
    this.app.prefs.on('change', ({ key }) => {
      if (key === 'autosaveEnabled' || key === 'autosaveMinutes') this.schedule();
    });
    const untilEnd = { signal: this.app.ended };
    const flushHidden = (): void => {
      if (document.visibilityState === 'hidden') void this.flush();
    };
    document.addEventListener('visibilitychange', flushHidden, untilEnd);
    window.addEventListener('pagehide', () => void this.flush(), untilEnd);
    this.app.on('active-editor', editor => editor && this.watch(editor.doc));
    this.app.own(() => {
      clearInterval(this.timer);
      clearTimeout(this.pause);
    });
    this.app.on('closed', editor => {
      const isOpen = this.app.editors.some(other => other.doc === editor.doc);
      if (!isOpen) void this.discard(editor);
    });
    announceSession(this.session, this.app.cirrane?.pages);
  }

  schedule(): void {
    clearInterval(this.timer);
    if (this.enabled) this.timer = setInterval(() => void this.flush(), this.intervalMs);
  }

  /**
   * Writes copies soon after each edit, since a page has no time to when it is closed. The delay grows with
   * the size of the copies, so that writing them takes a small part of the time.
   */
  private watch(doc: Document): void {
    if (this.watched.has(doc)) return;
    this.watched.add(doc);
    const rest = () => {
      clearTimeout(this.pause);
      this.pause = setTimeout(() => void this.flush(), Math.max(REST, 10 * this.effort));
    };
    doc.on('history', rest);
    doc.on('comments', rest);
  }

  recoveryId({ doc }: Editor): string {
    const id = this.ids.get(doc) ?? newId('r');
    this.ids.set(doc, id);
    return id;
  }

  /** Writes a recovery copy of every document whose latest changes have none. Returns their number. */
  flush(): Promise<number> {
    this.flushing ??= this.writeCopies().finally(() => {
      this.flushing = null;
    });
    return this.flushing;
  }

  /**
   * Removes the copy of a document that was closed, or saved with its state of `savedAt`. Keeps copies of
   * later changes.
   */
  async discard({ doc }: Editor, savedAt = Number.POSITIVE_INFINITY): Promise<void> {
    // Without later changes, copies that were begun during the save are obsolete, too.
    const obsoleteAt = doc.dirty ? savedAt : performance.now();
    this.obsolete.set(doc, obsoleteAt);
    const id = this.ids.get(doc);
    if (id) noteSettled(id, Math.min(performance.timeOrigin + obsoleteAt, Date.now()));
    // A copy of later changes may be in progress.
    await this.flushing;
    const written = this.written.get(doc);
    if (doc.dirty && written && written.at > obsoleteAt) return;
    this.written.delete(doc);
    if (id) await this.remove(id);
  }

  private async remove(id: string): Promise<void> {
    try {
      await this.store.remove(id);
      forgetSettled(id);
    } catch {
      // The copy stays marked as settled, and the next page removes it.
    }
  }

  /** Offers the copies that belong to no running page. Returns the restored documents. */
  async offerRecovery(): Promise<Editor[]> {
    if (!(await this.store.list()).length) return [];
    const { locks } = navigator;
    // After a crash, several pages may start at once. The visible one asks, and the next one offers what is
    // left.
    await untilVisible();
    const offer = async () => {
      const entries = await this.abandonedCopies();
      return entries.length ? this.offerCopies(entries) : [];
    };
    return locks ? locks.request(OFFER_LOCK, offer) : offer();
  }

  private async offerCopies(entries: readonly StoredRecoveryEntry[]): Promise<Editor[]> {
    const answer = await askWhatToRecover(entries);
    if (answer === 'discard') {
      const now = new Map((await this.store.list()).map(({ id, saved }) => [id, saved]));
      // A copy that was updated since the question belongs to a page that is still running.
      for (const { id, saved } of entries) if (now.get(id) === saved) await this.remove(id);
      return [];
    }
    const restored: Editor[] = [];
    const failed: string[] = [];
    for (const entry of entries.filter(({ id }) => answer.has(id))) {
      const editor = await this.recover(entry);
      if (editor) restored.push(editor);
      else failed.push(`"${entry.name || 'Untitled'}"`);
    }
    if (restored.length)
      this.app.notify(`Recovered ${pluralCount(restored.length, 'document')}. Save to keep the changes.`);
    if (failed.length)
      await this.app.dialogs.alert({
        title: 'Could Not Recover',
        message: `${failed.join(', ')} could not be restored now. The recovery data is kept and offered again at the next start.`,
      });
    // The copies now belong to this page. A flush that already runs doesn't include the new documents.
    await this.flushing;
    await this.flush();
    return restored;
  }

  /** Opens a copy as an unsaved document with its original file. Returns null if it can't be read. */
  async recover(entry: StoredRecoveryEntry): Promise<Editor | null> {
    try {
      const copy = await this.store.read(entry);
      if (!copy) return null;
      const { doc } = await parseDocument(copy);
      doc.savedRevision = -1;
      this.ids.set(doc, entry.id);
      const editor = this.app.addDocument(doc, { file: await bindingOf(entry) });
      this.app.renderTabs();
      return editor;
    } catch (error) {
      console.error('Recovery failed', error);
      return null;
    }
  }

  private async writeCopies(): Promise<number> {
    if (!this.enabled || !this.store.isAvailable) return 0;
    const seen = new Set<Document>();
    const start = performance.now();
    let count = 0;
    for (const editor of [...this.app.editors]) {
      const { doc } = editor;
      if (seen.has(doc) || isInGesture(doc)) continue;
      seen.add(doc);
      try {
        if (!doc.dirty || sharedDocuments.has(doc)) {
          // Undo may have led back to the saved state, which needs no copy. Neither do shared documents,
          // whose changes are sent at the next start.
          if (this.written.delete(doc)) await this.remove(this.recoveryId(editor));
          continue;
        }
        if (this.isWritten(doc) && (await this.hasCopy(editor))) continue;
        if (await this.writeCopy(editor)) count++;
      } catch (error) {
        console.error('Autosave failed', error);
      }
    }
    if (count) this.effort = performance.now() - start;
    return count;
  }

  private async writeCopy(editor: Editor): Promise<boolean> {
    const { doc } = editor;
    // The copy lacks the changes of an open dialog, so it has to be written again after that.
    const nodes = doc.tx ? Number.NaN : doc.nodes.version;
    const written = { nodes, comments: doc.commentsRevision, at: performance.now() };
    const state = doc.beginSave();
    doc.endSave(state);
    const entry: RecoveryEntry = {
      id: this.recoveryId(editor),
      name: editor.name,
      file: editor.file && reducedBinding(editor.file),
      saved: Date.now(),
      revision: state.mark.revision,
      session: this.session,
    };
    const data = await serializeDocument(state, { recovery: entry });
    if (written.at <= (this.obsolete.get(doc) ?? 0)) return false;
    await this.store.put(entry, data);
    this.written.set(doc, written);
    return true;
  }

  /**
   * Whether the last copy is up to date. Compares nodes, since undo followed by an edit can repeat a revision
   * number.
   */
  private isWritten(doc: Document): boolean {
    const written = this.written.get(doc);
    return written?.nodes === doc.nodes.version && written.comments === doc.commentsRevision;
  }

  /** Whether the copy still exists. Another page may have offered and removed it. */
  private async hasCopy(editor: Editor): Promise<boolean> {
    const id = this.recoveryId(editor);
    return (await this.store.list()).some(copy => copy.id === id);
  }

  private async abandonedCopies(): Promise<StoredRecoveryEntry[]> {
    const entries = await this.store.list();
    const live = await liveSessions(this.app.cirrane?.pages);
    live.add(this.session);
    const abandoned = entries.filter(entry => !entry.session || !live.has(entry.session));
    const settled = new Set(abandoned.filter(isSettled));
    for (const { id } of settled) await this.remove(id);
    return abandoned.filter(entry => !settled.has(entry));
  }
}

/**
 * Whether a gesture is in progress, which saving would make stutter. Open dialogs don't count, since they may
 * stay open for hours, and neither do hidden pages, which may never be shown again.
 */
function isInGesture(doc: Document): boolean {
  return !!doc.tx && document.visibilityState !== 'hidden' && !document.querySelector('dialog[open]');
}

async function untilVisible(): Promise<void> {
  while (document.visibilityState === 'hidden')
    await new Promise(resolve => document.addEventListener('visibilitychange', resolve, { once: true }));
}

function reducedBinding({ kind, path, name, handleId, modified }: FileBinding): RecoveryEntry['file'] {
  return { kind, path: path ?? null, name: name ?? null, handleId: handleId ?? null, modified };
}

/**
 * Finds the file in which the copy's document was saved. If it can't be reached, the copy becomes a new
 * document.
 */
async function bindingOf({ file, name }: RecoveryEntry): Promise<FileBinding> {
  const fileName = file?.name || name || 'Untitled';
  const modified = file?.modified;
  if (file?.kind === 'cirrane' && file.path)
    return { kind: 'cirrane', path: file.path, name: fileName, modified };
  const handle = file?.kind === 'local' && file.handleId ? await fileHandleStore.get(file.handleId) : null;
  if (handle) return { kind: 'local', name: fileName, handle, handleId: file!.handleId, modified };
  return { kind: 'import', format: 'native', name: `${fileName.replace(/ \[Recovered\]$/, '')} [Recovered]` };
}
