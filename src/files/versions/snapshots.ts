import type { Document } from '../../core/document/document';
import type { DocumentSnapshot } from '../../core/document/history';
import { newId } from '../../core/document/ids';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';

/** A state of a document that can be restored while the document is open. */
export interface Snapshot {
  readonly id: string;
  name: string;
  /** Milliseconds since 1970. */
  readonly time: number;
  readonly state: DocumentSnapshot;
  /** Whether this is the state at opening, which can't be renamed or deleted. */
  readonly opened: boolean;
}

export interface HistoryOptions {
  /** Creates a snapshot when a document is opened. */
  firstSnapshot: boolean;
  /** Asks for a name when a snapshot is created. */
  snapshotDialog: boolean;
  showTimes: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    historyOptions: Partial<HistoryOptions>;
  }
}
declarePreferences({ historyOptions: {} });

export function historyOptions(prefs: Preferences): HistoryOptions {
  return { firstSnapshot: true, snapshotDialog: false, showTimes: true, ...prefs.get('historyOptions') };
}

interface SnapshotState {
  list: Snapshot[];
  /** Increases when the list or a name changes. */
  version: number;
  /** Number of snapshots made by the user, so that names of deleted ones aren't reused. */
  counter: number;
  opened: boolean;
}

const states = new WeakMap<Document, SnapshotState>();

export function snapshotState(doc: Document): SnapshotState {
  const state = states.get(doc) ?? { list: [], version: 0, counter: 0, opened: false };
  states.set(doc, state);
  return state;
}

export function documentSnapshots(doc: Document): readonly Snapshot[] {
  return snapshotState(doc).list;
}

function take(doc: Document, name: string, opened = false): Snapshot {
  return { id: newId('snap'), name, time: Date.now(), state: doc.snapshot(), opened };
}

export function addSnapshot(doc: Document, name?: string): Snapshot {
  const state = snapshotState(doc);
  state.counter++;
  const snapshot = take(doc, name || `Snapshot ${state.counter}`);
  changeList(doc, [...state.list, snapshot]);
  return snapshot;
}

export function deleteSnapshot(doc: Document, id: string): void {
  changeList(
    doc,
    documentSnapshots(doc).filter(snapshot => snapshot.id !== id),
  );
}

export function renameSnapshot(doc: Document, id: string, name: string): void {
  const snapshot = documentSnapshots(doc).find(each => each.id === id);
  if (!snapshot || !name) return;
  snapshot.name = name;
  changeList(doc, snapshotState(doc).list);
}

function changeList(doc: Document, list: Snapshot[]): void {
  const state = snapshotState(doc);
  state.list = list;
  state.version++;
  doc.emit('history');
}

/** Restores a snapshot as one undo step. Returns whether it was possible. */
export function revertToSnapshot(editor: Editor, id: string): boolean {
  const { doc } = editor;
  const snapshot = documentSnapshots(doc).find(each => each.id === id);
  if (!snapshot || doc.tx) return false;
  const selected = editor.topSelection();
  doc.transact(`Snapshot: ${snapshot.name}`, () => {
    doc.restoreSnapshot(snapshot.state);
    editor.select(selected.filter(each => doc.has(each)));
  });
  return true;
}

/** Adds a snapshot of a document as it was opened. Has no effect after the first call. */
export function addOpeningSnapshot({ doc, name }: Editor, prefs: Preferences): void {
  const state = snapshotState(doc);
  if (state.opened) return;
  state.opened = true;
  if (!historyOptions(prefs).firstSnapshot) return;
  state.list.unshift(take(doc, name, true));
  state.version++;
}

export function formatSnapshotTime(time: number): string {
  return new Date(time).toLocaleTimeString(undefined, {
    hour: 'numeric',
    minute: '2-digit',
    second: '2-digit',
  });
}
