import { Document } from '../core/document/document';
import type { Editor } from '../core/editor/editor';
import { type LiveRoomState, parseRoomState, serializeRoomState } from '../engines/sharing/room-state';
import type { App } from '../shell/app/app';
import type { Outbox, OutboxEntry } from './session/outbox';
import type { SessionEvents } from './session/session-events';
import { SharedCopy } from './session/shared-copy';

const NOTICE_MS = 8000;
/** How long the offer of a copy stays, in milliseconds. */
const REFUSAL_MS = 60_000;

export const documentOfRoom = (state: LiveRoomState): Document =>
  Document.fromJSON(serializeRoomState(state));

/** Reports a change that the room refused, and offers a copy of the document that still contains it. */
export function tellRejected(app: App, { error, state }: SessionEvents['rejected'], name: string): void {
  const message = `A change could not be shared and was undone: ${error.message}`;
  const open = () => void openOwnCopy(app, state!, name);
  const offer = state && { action: { label: 'Open Copy with It', run: open }, timeout: REFUSAL_MS };
  app.notify(message, { error: true, ...offer });
}

/** Copies with unsent work, by the session that left it, so that simultaneous callers get the same copy. */
const copies = new Map<string, WeakRef<Editor>>();

/** Opens unsent work as separate documents, each only once. Returns the last one. */
export function keepUnsent(app: App, outbox: Outbox, entries: readonly OutboxEntry[]): Editor | null {
  let kept: Editor | null = null;
  for (const { state, changes, name, session } of entries) {
    if (!state) continue;
    const known = copies.get(session)?.deref();
    kept =
      known ??
      keepOwnCopy(app, new SharedCopy(parseRoomState(state), 0, changes).sessionDocumentData(), name);
    copies.set(session, new WeakRef(kept));
    void outbox.forget(session);
  }
  return kept;
}

/** Opens a copy of a document with the changes that can no longer be shared, and notifies the user. */
export function keepOwnCopy(app: App, state: LiveRoomState, sharedName: string): Editor {
  const editor = openOwnCopy(app, state, sharedName, { activate: !app.editor });
  app.notify(
    `Your changes to "${sharedName}" can no longer be shared. They are in "${editor.name}", a copy of your own. Save it to keep them.`,
    { error: true, timeout: NOTICE_MS },
  );
  return editor;
}

function openOwnCopy(app: App, state: LiveRoomState, sharedName: string, { activate = true } = {}): Editor {
  const doc = documentOfRoom(state);
  doc.savedRevision = -1;
  const file = { kind: 'import', format: 'native', name: `${sharedName} (my changes)` } as const;
  return app.addDocument(doc, { file, activate });
}
