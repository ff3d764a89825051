import { Emitter } from '../../base/emitter';
import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import type { TransactionRecord } from '../../core/document/document-tree';
import { Typist } from '../../core/document/letter-names';
import type { Node } from '../../core/document/node';
import { type JoinAnswer, OLD_PAGE, type RoomMessage } from '../../engines/sharing/api';
import { CollabError } from '../../engines/sharing/collab-error';
import { applyCommentOps, diffComments } from '../../engines/sharing/comment-operations';
import type {
  CollabUser,
  CommentOp,
  DocumentComments,
  PresenceState,
  RoomRecord,
} from '../../engines/sharing/records';
import { canCommentRole, canEditRole, type Role } from '../../engines/sharing/roles';
import { type LiveRoomState, parseRoomState, serializeRoomState } from '../../engines/sharing/room-state';
import type { OutboxEntry } from './outbox';
import { type ParticipantInfo, Participants } from './participants';
import { PendingChange, randomId } from './pending-change';
import { RoomConnection } from './room-connection';
import type { SessionEvents, SessionStatus } from './session-events';
import { SharedCopy, settledNodes } from './shared-copy';
import { addPictures, assetsNamedIn } from './shared-pictures';
import type { CollabTransport } from './transport';

/** Edits made within this time are sent as one change. */
const BATCH_MERGE_MS = 400;
const LONGEST_MERGE_MS = 10_000;
/** How often a page polls for changes. With an open connection, it is also notified of them. */
const SYNC_POLL_MS = 2500;
const SYNC_POLL_HIDDEN_MS = 15_000;
const OFFLINE_POLL_MS = 5000;
const LONGEST_BACK_OFF_MS = 30_000;
/** HTTP statuses with which the room rejects a change for good. */
const REJECTING_STATUSES: ReadonlySet<number> = new Set([400, 403, 409, 413, 422]);
const ROOM_GONE: ReadonlySet<number> = new Set([404, 410]);

export interface SessionOptions {
  transport: CollabTransport;
  room: string;
  user: CollabUser;
  /** If false, every step runs immediately and nothing repeats by itself. */
  timers?: boolean;
  /** Whether remote changes must wait, as while an input method composes. `catchUp` then applies them. */
  isBusy?: () => boolean;
  /** Unconfirmed changes of the user's earlier sessions. */
  unsent?: readonly PendingChange[];
}

/**
 * Binds an open document to a room. Local changes are sent in batches, in order; remote ones arrive numbered.
 * The document always shows the room's state with the unconfirmed local changes on top.
 */
export class CollabSession extends Emitter<SessionEvents> {
  readonly sessionId = randomId('ss');
  readonly transport: CollabTransport;
  readonly room: string;
  user: CollabUser;
  owner: CollabUser | null = null;
  name = '';
  role: Role = 'viewer';
  review = false;
  status: SessionStatus = 'connecting';
  /** The room ignores this page until it is reloaded, which then sends the unconfirmed changes. */
  isOutdated = false;
  doc: Document | null = null;
  presence: Participants | null = null;
  /** Notifies of changes immediately, if the transport supports that. */
  private connection: RoomConnection | null = null;
  /** The room's state and the unconfirmed changes. Set by `create` or `join`. */
  copy: SharedCopy | null = null;
  private readonly timers: boolean;
  private readonly isBusy: () => boolean;
  private unsent: readonly PendingChange[];
  private readonly typist = new Typist();
  /** The nodes and comments that `create` sent. */
  private created: { nodes: ReadonlyMap<string, Node>; comments: DocumentComments | null } | null = null;
  private backOff = 0;
  private flushing: Promise<void> | null = null;
  private syncing: Promise<void> | null = null;
  private syncAgain = false;
  private isDeferred = false;
  private isClosed = false;
  private sendTimer: ReturnType<typeof setTimeout> | undefined;
  private syncTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly undos: (() => void)[] = [];

  constructor({ transport, room, user, timers = true, isBusy = () => false, unsent = [] }: SessionOptions) {
    super();
    this.isBusy = isBusy;
    this.transport = transport;
    this.room = room;
    this.user = user;
    this.timers = timers;
    this.unsent = unsent;
  }

  get canEdit(): boolean {
    return canEditRole(this.role);
  }

  get canComment(): boolean {
    return canCommentRole(this.role);
  }

  get pending(): readonly PendingChange[] {
    return this.copy?.pending ?? [];
  }

  get closed(): boolean {
    return this.isClosed;
  }

  /** Creates a room from a document. `bind` sends what is drawn in the meantime. */
  async create(doc: Document, name: string): Promise<void> {
    const nodes = settledNodes(doc);
    const assets = new Map(assetsNamedIn([...nodes.values()], doc.assets));
    const comments = doc.comments as DocumentComments | null;
    const state = serializeRoomState({ nodes, assets, comments, names: new Map() });
    const { room } = this;
    await this.transport.call({ op: 'create', room, name, state });
    this.created = { nodes, comments };
    this.adoptJoin(await this.transport.call({ op: 'join', room }));
  }

  /** Joins a room and returns the document to show. */
  async join(invite?: string): Promise<LiveRoomState> {
    const answer = await this.transport.call({ op: 'join', room: this.room, ...(invite && { invite }) });
    return this.adoptJoin(answer).sessionDocumentData();
  }

  /** Continues offline from the state that an earlier session of the user stored. */
  resume({ state, seq, role, name }: Pick<OutboxEntry, 'state' | 'seq' | 'role' | 'name'>): LiveRoomState {
    this.copy = new SharedCopy(parseRoomState(state!), seq, [...this.unsent]);
    this.unsent = [];
    this.name = name;
    this.setRole(role);
    this.setStatus('offline');
    return this.copy.sessionDocumentData();
  }

  /** Starts to synchronize the document with the room. */
  bind(doc: Document): void {
    this.doc = doc;
    this.copy!.nameLetters(doc);
    if (this.created) this.sendLeftBehind(doc, this.created);
    this.created = null;
    this.undos.push(
      doc.on('transaction', record => this.onTransaction(record)),
      doc.on('change', ({ commit }) => {
        if (commit) queueMicrotask(() => this.catchUp());
      }),
    );
    if (this.timers) {
      this.connect();
      this.followPage();
      this.syncLater(0);
    }
    this.applyToDocument();
    void this.flush();
  }

  /** Starts to exchange changes and presence with the others in the room. */
  private connect(): void {
    const { transport, room, sessionId: session } = this;
    this.connection = transport.connect
      ? new RoomConnection({
          open: () => transport.connect!(room, session),
          receive: message => this.hear(message),
          changed: () => this.presence!.connectionChanged(),
        })
      : null;
    const { connection } = this;
    const setRole = (role: Role) => this.setRole(role);
    this.presence = new Participants({ transport, room, session, connection, setRole });
    this.undos.push(this.presence.on('change', () => this.emit('presence')));
  }

  private hear(message: RoomMessage): void {
    if (message.kind === 'presence' || message.kind === 'left') {
      this.presence!.hear(message);
      return;
    }
    if (message.kind === 'committed' && message.record) this.takeRecords([message.record]);
    if (message.kind === 'access' || message.seq > this.copy!.seq) this.syncLater(0);
  }

  /** Sends the changes that were made while the room was being created. */
  private sendLeftBehind(doc: Document, { nodes, comments }: NonNullable<typeof this.created>): void {
    const now = settledNodes(doc);
    this.addEdit(new Map([...now.keys(), ...nodes.keys()].map(id => [id, nodes.get(id)])), now);
    const written = diffComments(comments, doc.comments as DocumentComments | null);
    if (written.length) this.openChange({ forComments: true }).comments.push(...written);
    // The room may have repaired invalid data.
    this.copy!.noteAll(doc);
  }

  /** Applies comment operations and sends them. They are confirmed like edits. */
  comment(ops: readonly CommentOp[]): void {
    if (!this.canComment) throw new UserError('You cannot comment on this document.');
    this.openChange({ forComments: true }).comments.push(...ops);
    this.doc?.setComments(applyCommentOps(this.doc.comments as DocumentComments | null, ops));
    this.sendLater();
  }

  setLocalState(patch: PresenceState): void {
    this.presence?.setLocalState(patch);
  }

  participants(): ParticipantInfo[] {
    return this.presence?.list() ?? [];
  }

  /** Fetches remote changes. A call during a running fetch makes it run once more. */
  sync(): Promise<void> {
    if (this.syncing) this.syncAgain = true;
    this.syncing ??= this.runSync().finally(() => {
      this.syncing = null;
    });
    return this.syncing;
  }

  /** Sends the unconfirmed changes, one after another. */
  flush(): Promise<void> {
    clearTimeout(this.sendTimer);
    this.sendTimer = undefined;
    this.flushing ??= this.runQueue().finally(() => {
      this.flushing = null;
    });
    return this.flushing;
  }

  setRole(role: Role): void {
    const old = this.role;
    if (role === old) return;
    this.role = role;
    this.emit('role', { role, old });
  }

  setStatus(status: SessionStatus): void {
    if (status === this.status) return;
    this.status = status;
    this.emit('status', status);
  }

  /** Applies the remote changes that had to wait. */
  catchUp(): void {
    if (this.isDeferred) this.applyToDocument();
  }

  /** Disconnects the document. Unconfirmed changes stay in the outbox, unless the room is gone. */
  close({ leave = true } = {}): void {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.sendTimer);
    clearTimeout(this.syncTimer);
    for (const undo of this.undos.splice(0)) undo();
    this.connection?.close();
    this.presence?.close();
    if (leave && this.status !== 'ended')
      void this.transport.call({ op: 'leave', room: this.room, session: this.sessionId }).catch(() => {});
    this.emit('closed');
  }

  private adoptJoin({ state, seq, role, review, owner, user, name }: JoinAnswer): SharedCopy {
    const pending = [...(this.copy?.pending ?? []), ...this.unsent];
    this.unsent = [];
    const isOpen = (change: PendingChange) => change.seq === null || change.seq > seq;
    this.copy = new SharedCopy(parseRoomState(state), seq, pending.filter(isOpen));
    Object.assign(this, { review, owner, user, name });
    this.setRole(role);
    this.setStatus('live');
    return this.copy;
  }

  private onTransaction({ before, after }: TransactionRecord): void {
    // Viewers' pages have transactions, too, for example to update live objects.
    if (this.canEdit) this.addEdit(before, after);
  }

  private addEdit(before: TransactionRecord['before'], after: TransactionRecord['after']): void {
    const { copy, doc } = this;
    if (!copy || !doc) return;
    const change = this.openChange({ forComments: false });
    change.addEdit(before, after, this.typist);
    copy.noteEdit(before.keys());
    addPictures(copy, change, doc.assets);
    this.sendLater();
  }

  /**
   * Returns the newest change if it can still be extended, or else a new one. Edits and comments are kept
   * apart, since a user who may no longer edit may still comment.
   */
  private openChange({ forComments }: { forComments: boolean }): PendingChange {
    const copy = this.copy!;
    const { open } = copy;
    const isSameKind = !!open?.comments.length === forComments;
    // Only one change is sent at a time, so on a slow connection everything done meanwhile is merged into the
    // next one.
    const most = this.flushing && this.status === 'live' ? LONGEST_MERGE_MS : BATCH_MERGE_MS;
    if (open && isSameKind && Date.now() - open.made < most) return open;
    const change = new PendingChange();
    copy.pending.push(change);
    return change;
  }

  private sendLater(delay = BATCH_MERGE_MS): void {
    if (this.timers) this.sendTimer ??= setTimeout(() => void this.flush(), delay);
    else if (!this.backOff) void this.flush();
    this.emit('pending', this.pending.length);
  }

  private async runQueue(): Promise<void> {
    for (;;) {
      const change = this.pending.find(({ seq }) => seq === null);
      if (!change || this.isClosed) return;
      change.isOpen = false;
      if (change.isEmpty) {
        this.copy!.drop(change);
        this.applyToDocument();
        continue;
      }
      const { room, sessionId: session } = this;
      const batch = change.toBatch();
      const answer = await this.transport.call({ op: 'commit', room, session, batch }).catch(failure);
      if (this.isClosed) return;
      if (!(answer instanceof CollabError)) this.confirm(change, answer.seq);
      else if (!(await this.goesOnAfter(change, answer))) return;
    }
  }

  private confirm(change: PendingChange, seq: number): void {
    const copy = this.copy!;
    change.seq = seq;
    this.backOff = 0;
    this.setStatus('live');
    // The room may have changed the authors of comments, so these are taken from its own record.
    if (!change.comments.length) copy.takeRecord({ seq, batch: change.toBatch() });
    if (seq <= copy.seq) {
      // The change's record arrived before the answer, perhaps on an earlier page.
      if (copy.pending.includes(change)) copy.drop(change);
      this.applyToDocument();
    } else this.syncLater(0);
  }

  /** Handles a failed commit. Returns whether the queue can continue. */
  private async goesOnAfter(change: PendingChange, error: CollabError): Promise<boolean> {
    const { status } = error;
    if (status === OLD_PAGE) this.noteUpdate(error.message);
    if (status === 403 && change.nodes.length) {
      // The role has changed or access was removed. `sync` finds out which.
      await this.sync();
      if (this.isClosed) return false;
      if (!this.canEdit) {
        this.giveUpEdits();
        return true;
      }
      // The role is still unknown.
      if (this.status === 'offline') return this.retryLater();
    }
    if (ROOM_GONE.has(status)) {
      // Fetches what others changed before the room was closed.
      await this.sync();
      if (this.isClosed) return false;
      if (this.status === 'offline') return this.retryLater();
      this.end('closed', error.message);
      return false;
    }
    if (REJECTING_STATUSES.has(status)) {
      this.rejectBatch(change, error);
      return true;
    }
    return this.retryLater();
  }

  /** Drops a rejected change. If it contained a picture, the changes that show the picture go, too. */
  private rejectBatch(change: PendingChange, error: CollabError): void {
    const copy = this.copy!;
    const state = change.nodes.length || change.assets.size ? copy.sessionDocumentData() : null;
    const showing = copy.pending.filter(({ nodes }) => assetsNamedIn(nodes, change.assets).length);
    for (const lost of new Set([change, ...showing])) copy.drop(lost);
    this.applyToDocument();
    this.emit('rejected', { error, state });
  }

  private noteUpdate(message: string): void {
    if (this.isOutdated) return;
    this.isOutdated = true;
    this.emit('outdated', message);
  }

  private retryLater(): false {
    this.setStatus('offline');
    this.backOff = Math.min(LONGEST_BACK_OFF_MS, 2 * (this.backOff || 1000));
    if (this.timers) this.sendLater(this.backOff);
    return false;
  }

  /** Drops all pending edits, which the room will never accept. Listeners of `locked` can keep a copy. */
  private giveUpEdits(): void {
    const copy = this.copy!;
    this.emit('locked', copy.sessionDocumentData());
    for (const change of copy.pending) if (change.nodes.length) copy.drop(change);
    this.applyToDocument();
  }

  private async runSync(): Promise<void> {
    do {
      this.syncAgain = false;
      try {
        while (!this.isClosed && (await this.fetchRecords()));
      } catch (error) {
        this.syncFailed(failure(error));
        return;
      }
    } while (this.syncAgain && !this.isClosed);
    if (!this.flushing && this.pending.some(({ seq }) => seq === null)) this.sendLater();
  }

  /** Fetches new changes. Returns whether there are more. */
  private async fetchRecords(): Promise<boolean> {
    const { room } = this;
    const answer = await this.transport.call({ op: 'sync', room, since: this.copy!.seq });
    if (this.isClosed) return false;
    this.backOff = 0;
    this.setStatus('live');
    this.setRole(answer.role);
    if (answer.reset) await this.rejoin();
    else this.takeRecords(answer.records);
    if (answer.more || answer.reset) return true;
    if (answer.stopped) this.end('closed', 'The owner stopped sharing this document.');
    return false;
  }

  private syncFailed({ status, message }: CollabError): void {
    if (this.isClosed) return;
    if (status === OLD_PAGE) this.noteUpdate(message);
    if (ROOM_GONE.has(status)) this.end('closed', message);
    else if (status === 403) this.end('removed', message);
    else this.setStatus('offline');
  }

  private takeRecords(records: readonly RoomRecord[]): void {
    const copy = this.copy!;
    for (const record of records) {
      const { batch, by } = record;
      const isOwn = copy.pending.some(({ id }) => id === batch.id);
      if (copy.takeRecord(record) && batch.comments && !isOwn)
        this.emit('remote-comments', { ops: batch.comments, by });
    }
    this.applyToDocument();
  }

  /** Loads the whole room again, when too many changes were missed. */
  private async rejoin(): Promise<void> {
    this.adoptJoin(await this.transport.call({ op: 'join', room: this.room })).noteAll(this.doc);
    this.applyToDocument();
  }

  /** Updates the document to the room's state plus the pending local changes. */
  private applyToDocument(): void {
    const { copy, doc } = this;
    if (!copy || !doc || this.isClosed) return;
    this.isDeferred = !!doc.tx || this.isBusy();
    if (this.isDeferred) return;
    if (copy.isDirty) copy.show(doc);
    if (!this.pending.length && doc.dirty) doc.markConfirmed();
    this.emit('pending', this.pending.length);
  }

  private end(kind: 'closed' | 'removed', message: string): void {
    if (this.isClosed) return;
    this.setStatus('ended');
    this.emit('ended', { kind, message });
    this.close({ leave: false });
  }

  private syncLater(delay: number): void {
    if (this.isClosed) return;
    if (!this.timers) {
      void this.sync();
      return;
    }
    clearTimeout(this.syncTimer);
    this.syncTimer = setTimeout(() => {
      void this.sync().finally(() => this.syncLater(this.pollInterval));
    }, delay);
  }

  private get pollInterval(): number {
    if (this.status === 'offline') return Math.max(SYNC_POLL_MS, this.backOff || OFFLINE_POLL_MS);
    return this.connection?.linked || document.visibilityState === 'hidden'
      ? SYNC_POLL_HIDDEN_MS
      : SYNC_POLL_MS;
  }

  private followPage(): void {
    const ended = new AbortController();
    this.undos.push(() => ended.abort());
    const { signal } = ended;
    window.addEventListener(
      'online',
      () => {
        this.backOff = 0;
        this.connection?.redial();
        this.presence?.checkInLater(0);
        void this.flush();
        this.syncLater(0);
      },
      { signal },
    );
    document.addEventListener(
      'visibilitychange',
      () => document.visibilityState === 'visible' && this.syncLater(0),
      { signal },
    );
  }
}

/** Returns errors of the room or the connection, and throws all others, which are bugs. */
function failure(error: unknown): CollabError {
  if (error instanceof CollabError) return error;
  throw error;
}
