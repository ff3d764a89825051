import { Document } from '../core/document/document';
import type { Editor } from '../core/editor/editor';
import { type LiveRoomState, parseRoomState, serializeRoomState } from '../engines/sharing/room-state';
import type { App } from '../shell/app/app';
import type { Outbox, OutboxEntry } from './session/outbox';
import type { SessionEvents } from './session/session-events';
import { SharedCopy } from './session/shared-copy';

const NOTICE_MS = 8000;
/** Long enough to think about it. */
const REFUSAL_MS = 60_000;

export const documentOfRoom = (state: LiveRoomState): Document =>
  Document.fromJSON(serializeRoomState(state));

/** Offers a copy that still has the change which the room refused. */
export function tellRejected(app: App, { error, state }: SessionEvents['rejected'], name: string): void {
  const message = `A change could not be shared and was undone: ${error.message}`;
  const open = () => void openOwnCopy(app, state!, name);
  const offer = state && { action: { label: 'Open Copy with It', run: open }, timeout: REFUSAL_MS };
  app.notify(message, { error: true, ...offer });
}

/** The copies in which unsent work is, by the session that left it: several may ask at once what became of it. */
const copies = new Map<string, WeakRef<Editor>>();

/** Opens what the room didn't take as documents of the user's own, each once; answers the last one. */
export function keepUnsent(app: App, outbox: Outbox, entries: readonly OutboxEntry[]): Editor | null {
  let kept: Editor | null = null;
  for (const { state, changes, name, session } of entries) {
    if (!state) continue;
    const known = copies.get(session)?.deref();
    kept = known ?? keepOwnCopy(app, new SharedCopy(parseRoomState(state), 0, changes).wholeState(), name);
    copies.set(session, new WeakRef(kept));
    void outbox.forget(session);
  }
  return kept;
}

/** Opens a drawing with the changes that can no longer be shared, and says so. */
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
