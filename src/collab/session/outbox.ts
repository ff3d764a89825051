import { TaskQueue } from '../../base/task-queue';
import type { ChangeBatch, RoomState } from '../../engines/sharing/records';
import type { Role } from '../../engines/sharing/roles';
import { serializeRoomState } from '../../engines/sharing/room-state';
import { announceSession, liveSessions } from '../../files/live-pages';
import { openDatabase, requested, runTransaction } from '../../files/store/indexed-store';
import type { CloudPages } from '../../shell/app/cloud-sdk';
import type { CollabSession } from './collab-session';
import { PendingChange, randomId } from './pending-change';

/** The changes that a session left unconfirmed when its page was closed. */
export interface OutboxEntry {
  session: string;
  room: string;
  name: string;
  changes: PendingChange[];
  /** The last known state of the room, without these changes. Stored only if the room was unreachable. */
  state: RoomState | null;
  /** The number of the room's last change in `state`. */
  seq: number;
  role: Role;
}

interface StoredSession extends Omit<OutboxEntry, 'changes'> {
  page: string;
  /** The id of the user who made the changes. */
  user: string;
}

interface StoredChange {
  batch: ChangeBatch;
  made: number;
}

/** Milliseconds before a change is stored. Most are confirmed sooner. */
const REST = 1000;
const STORE = 'rooms';

/**
 * Stores unconfirmed changes on this device. Each session has its own entry, which another session takes over
 * only after the first one is gone, so that windows never overwrite each other's work.
 */
export class Outbox {
  private readonly page = randomId('cp');
  private readonly pages: CloudPages | undefined;
  private readonly open = new Set<CollabSession>();
  /** The stored changes of each session, by id. False if a change could still grow when it was stored. */
  private readonly stored = new Map<CollabSession, Map<string, boolean>>();
  private readonly known = new Map<CollabSession, number | null>();
  private readonly timers = new Map<CollabSession, ReturnType<typeof setTimeout>>();
  private readonly queue = new TaskQueue();
  private isAnnounced = false;

  constructor(pages?: CloudPages) {
    this.pages = pages;
  }

  /** Stores the session's changes until they are confirmed. */
  follow(session: CollabSession): void {
    this.open.add(session);
    const later = () => {
      if (!this.timers.has(session))
        this.timers.set(
          session,
          setTimeout(() => this.write(session), session.status === 'live' ? REST : 0),
        );
    };
    const atOnce = () => this.write(session);
    const ended = new AbortController();
    window.addEventListener('pagehide', atOnce, { signal: ended.signal });
    session.on('pending', later);
    session.on('status', later);
    session.on('closed', () => {
      ended.abort();
      this.open.delete(session);
      void this.write(session);
    });
  }

  /** Returns the entries of closed sessions, for one room or for all. */
  async abandoned(user: string, room?: string): Promise<OutboxEntry[]> {
    // Sessions that close during this call handle their own changes.
    const open = new Set(this.open);
    const readAll = () =>
      inStore('readonly', async store => {
        const keys = await requested(store.getAllKeys());
        const values = await requested<unknown[]>(store.getAll());
        return keys.map((key, index) => [String(key), values[index]] as const);
      });
    const stored = await this.queue.run(readAll).catch(() => []);
    if (!stored.length) return [];
    const sessions = stored.filter(([key]) => !key.includes(' ')).map(([, value]) => value as StoredSession);
    const live = await liveSessions(this.pages);
    const here = new Set(Array.from([...open, ...this.open], ({ sessionId }) => sessionId));
    const isGone = ({ session, page }: StoredSession) =>
      page === this.page ? !here.has(session) : !live.has(page);
    return sessions
      .filter(entry => entry.user === user && (!room || entry.room === room) && isGone(entry))
      .map(({ page: _, user: __, ...entry }) => {
        const own = stored.filter(([key]) => key.startsWith(`${entry.session} `));
        const changes = own.map(([, value]) => value as StoredChange).sort((a, b) => a.made - b.made);
        const pending = changes.map(({ batch, made }) => new PendingChange(batch, made));
        return { ...entry, changes: pending };
      });
  }

  async forget(session: string): Promise<void> {
    await this.run(store => void store.delete(IDBKeyRange.bound(session, `${session} \uffff`)));
  }

  /** Updates the stored entry of a session. */
  write(session: CollabSession): Promise<void> {
    clearTimeout(this.timers.get(session));
    this.timers.delete(session);
    const { sessionId, status, copy } = session;
    const changes = status === 'ended' || !copy ? [] : session.pending;
    const stored = this.stored.get(session) ?? new Map<string, boolean>();
    this.stored.set(session, stored);
    if (!changes.length) {
      if (!stored.size) return Promise.resolve();
      stored.clear();
      this.known.delete(session);
      return this.forget(sessionId);
    }
    if (!this.isAnnounced) announceSession(this.page, this.pages);
    this.isAnnounced = true;
    const waiting = new Set(changes.map(({ id }) => id));
    const gone = [...stored.keys()].filter(id => !waiting.has(id));
    const news = changes.filter(({ id, isOpen }) => !stored.has(id) || isOpen || !stored.get(id));
    for (const id of gone) stored.delete(id);
    for (const { id, isOpen } of news) stored.set(id, !isOpen);
    // The room's state is large and needed only if the room can't be reached.
    const seq = status === 'live' ? null : copy!.seq;
    const isKnown = this.known.has(session) && (seq === null || this.known.get(session) === seq);
    if (!isKnown) this.known.set(session, seq);
    const entry: StoredSession = {
      session: sessionId,
      page: this.page,
      room: session.room,
      user: session.user.uuid,
      name: session.name,
      role: session.role,
      seq: copy!.seq,
      state: seq === null ? null : serializeRoomState(copy!.base),
    };
    return this.run(store => {
      if (!isKnown) store.put(entry, sessionId);
      for (const id of gone) store.delete(`${sessionId} ${id}`);
      for (const change of news) {
        const stored: StoredChange = { batch: change.toBatch(), made: change.made };
        store.put(stored, `${sessionId} ${change.id}`);
      }
    });
  }

  /** Whether all unconfirmed changes of a session are stored, so that its page can be closed. */
  async keeps(session: CollabSession): Promise<boolean> {
    await this.write(session);
    const keys = await inStore('readonly', store => requested(store.getAllKeys())).catch(() => []);
    const kept = new Set(keys);
    return session.pending.every(({ id }) => kept.has(`${session.sessionId} ${id}`));
  }

  private run(work: (store: IDBObjectStore) => void): Promise<void> {
    return this.queue.run(() => inStore('readwrite', async store => work(store))).catch(() => {});
  }
}

async function inStore<T>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Promise<T>): Promise<T> {
  const db = await openDatabase('tessary-collab', created => created.createObjectStore(STORE));
  try {
    return await runTransaction(db, [STORE], mode, tx => work(tx.objectStore(STORE)));
  } finally {
    db.close();
  }
}
