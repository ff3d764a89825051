import { artworkReady } from '../base/artwork-modules';
import { Emitter } from '../base/emitter';
import type { Document } from '../core/document/document';
import { followEdits } from '../core/document/edited-in-place';
import { sharedDocuments } from '../core/document/shared-documents';
import type { Editor } from '../core/editor/editor';
import type { FileBinding } from '../core/editor/editor-types';
import type { CollabAnswer, CollabOperations, MemberSummary, MembersAnswer } from '../engines/sharing/api';
import { CollabError } from '../engines/sharing/collab-error';
import { assignLocalAuthor } from '../engines/sharing/comment-operations';
import type { CollabUser, CommentOp, DocumentComments } from '../engines/sharing/records';
import { type InviteRole, roleSentence } from '../engines/sharing/roles';
import type { LiveRoomState } from '../engines/sharing/room-state';
import { parseShareLink, type SharedPlace, shareLink } from '../engines/sharing/share-link';
import { stripKnownExtension } from '../files/format/file-names';
import { fileHandleStore } from '../files/store/file-handles';
import type { App } from '../shell/app/app';
import { ViewFollower } from './follow-view';
import { documentOfRoom, keepOwnCopy, keepUnsent, tellRejected } from './own-copies';
import { RecentRooms } from './recent-rooms';
import { CollabSession } from './session/collab-session';
import { hostTransport } from './session/host-transport';
import { Outbox, type OutboxEntry } from './session/outbox';
import { randomId } from './session/pending-change';
import type { SessionEvents } from './session/session-events';
import type { CollabTransport } from './session/transport';

export interface CollabServiceEvents {
  /** The sharing, status or role of a tab has changed. */
  change: Editor;
  role: Editor;
  presence: Editor;
  /** The number of unconfirmed changes in a tab has changed. */
  pending: Editor;
  'remote-comments': { editor: Editor; ops: readonly CommentOp[]; by: CollabUser };
}

interface Binding {
  /** The document's most recently used window. */
  editor: Editor;
  session: CollabSession;
  follower: ViewFollower | null;
  membersCache: { at: number; data: MembersAnswer } | null;
  /** The owner is ending sharing in this window and needs no notice of it. */
  isStopping: boolean;
}

type ManagingOp = Exclude<
  keyof CollabOperations,
  'create' | 'join' | 'sync' | 'commit' | 'presence' | 'leave'
>;

const MEMBERS_CACHE_MS = 60_000;
const NOTICE_MS = 8000;
/** HTTP statuses after which the room will never accept the changes. */
const CLOSED_DOOR: ReadonlySet<number> = new Set([403, 404, 410]);

/** Shares documents and opens shared ones. Each has a session for as long as a tab shows the document. */
export class CollabService extends Emitter<CollabServiceEvents> {
  readonly recent: RecentRooms;
  readonly outbox: Outbox;
  private readonly app: App;
  private readonly transport: CollabTransport | null;
  private readonly bindings = new Map<Document, Binding>();

  constructor(app: App, transport?: CollabTransport) {
    super();
    this.app = app;
    const { cirrane } = app;
    this.transport = transport ?? (cirrane?.rooms ? hostTransport(cirrane.rooms) : null);
    this.recent = new RecentRooms(cirrane?.kv);
    this.outbox = new Outbox(cirrane?.pages);
    app.on('closed', ({ doc }) => {
      if (app.editors.every(editor => editor.doc !== doc)) this.detach(doc, { leave: true });
    });
    app.on('active-editor', editor => {
      const binding = editor && this.bindings.get(editor.doc);
      if (binding) binding.editor = editor;
    });
    app.on('file-saved', editor => this.rememberFile(editor));
    app.on('file-opened', editor => void this.offerShared(editor));
    app.on('text-selection', ({ doc }) => queueMicrotask(() => this.bindings.get(doc)?.session.catchUp()));
    app.own(() => {
      for (const doc of [...this.bindings.keys()]) this.detach(doc, { leave: true });
    });
  }

  /** The signed-in user. */
  get identity(): CollabUser | null {
    const { uuid, username } = this.app.user ?? {};
    return uuid && username ? { uuid, username } : null;
  }

  /** Returns why sharing is unavailable, or null if it is available. */
  unavailable(): string | null {
    if (this.app.cirrane?.offline && !this.transport)
      return 'Совместная работа требует сервера и недоступна офлайн.';
    if (!this.transport)
      return 'Sharing needs Cirrane, which could not be reached. Check your connection and reload the app.';
    if (!this.identity)
      return 'Sign in with Cirrane to share documents and open documents others share with you.';
    if (!navigator.onLine) return 'You are offline. Sharing needs a connection; your own files keep working.';
    return null;
  }

  sessionOf(editor: Editor | null | undefined): CollabSession | null {
    return (editor && this.bindings.get(editor.doc)?.session) ?? null;
  }

  /** Shares an open document. Its own file remains, beside the room. */
  async share(editor: Editor): Promise<CollabSession> {
    const known = this.sessionOf(editor);
    if (known) return known;
    const user = this.identity;
    if (!user || !this.transport) throw new CollabError('Sign in with Cirrane to share documents.', 401);
    const { doc } = editor;
    const author = { id: user.uuid, name: user.username };
    doc.setComments(assignLocalAuthor(doc.comments as DocumentComments | null, author));
    const session = this.newSession(randomId('d'), user);
    const name = stripKnownExtension(editor.name);
    await session.create(doc, name);
    if (!this.app.editors.includes(editor)) throw new CollabError('The document was closed.', 400);
    this.attach(editor, session);
    await this.recent.remember({ room: session.room, name, owner: user.username, role: 'owner' });
    this.rememberFile(editor);
    return session;
  }

  /** Opens a shared document, or activates the tab that already shows it. */
  async open(link: string | SharedPlace): Promise<Editor> {
    const place = typeof link === 'string' ? parseShareLink(link, location.href) : link;
    if (!place) throw new CollabError('This is not a Tessary share link.', 400);
    const { room, invite } = place;
    const shown = this.editorOf(room);
    if (shown) {
      this.app.activate(shown);
      return shown;
    }
    const user = this.identity;
    if (!user || !this.transport)
      throw new CollabError('Sign in with Cirrane to open shared documents.', 401);
    await Promise.all([this.app.later?.(), artworkReady()]);
    const left = await this.outbox.abandoned(user.uuid, room);
    const session = this.newSession(room, user, left);
    let state: LiveRoomState;
    try {
      state = await session.join(invite);
    } catch (error) {
      const { status, offline } = error as CollabError;
      const latest = latestOf(left);
      const kept = CLOSED_DOOR.has(status) && keepUnsent(this.app, this.outbox, left);
      if (kept) return kept;
      if (!offline || !latest) throw error;
      state = session.resume(latest);
    }
    const opened = this.editorOf(room);
    if (opened) return opened;
    const name = session.name || 'Untitled';
    const doc = documentOfRoom(state);
    // In-place editing by another participant must not become a mode of this window.
    followEdits(doc, true);
    sharedDocuments.add(doc);
    const editor = this.app.addDocument(doc, { file: { kind: 'shared', name, room } });
    await this.restoreOwnFile(editor, session);
    this.attach(editor, session);
    void this.outbox.write(session).then(() => left.forEach(entry => void this.outbox.forget(entry.session)));
    const { owner, role } = session;
    void this.recent.remember({ room, name, owner: owner?.username ?? '', role });
    return editor;
  }

  /** Reloads the page and reopens the active shared document. Unconfirmed changes are kept. */
  async reloadPage(): Promise<void> {
    // Documents whose changes are stored need no "Leave page?" prompt.
    for (const [doc, { session }] of this.bindings) if (await this.outbox.keeps(session)) doc.markConfirmed();
    const session = this.sessionOf(this.app.editor);
    if (session) history.replaceState(null, '', this.addressOf(session.room));
    location.reload();
  }

  /** Ends sharing for everybody. The tab continues with its own file. */
  async stop(editor: Editor): Promise<void> {
    const binding = this.bindings.get(editor.doc);
    if (!binding) return;
    const { session } = binding;
    await session.flush();
    await this.manage(editor, { op: 'stop' });
    binding.isStopping = true;
    // Fetches what others drew until now. The session then ends by itself.
    await session.sync();
    this.detach(editor.doc, { leave: false });
    void this.recent.forget(session.room);
  }

  async members(editor: Editor, { fresh = false } = {}): Promise<MembersAnswer | null> {
    const binding = this.bindings.get(editor.doc);
    if (!binding) return null;
    const { membersCache } = binding;
    if (membersCache && !fresh && Date.now() - membersCache.at < MEMBERS_CACHE_MS) return membersCache.data;
    const data = await this.manage(editor, { op: 'members' });
    binding.membersCache = { at: Date.now(), data };
    return data;
  }

  /** Returns the members from the last answer of `members`. */
  knownMembers(editor: Editor): readonly MemberSummary[] {
    return this.bindings.get(editor.doc)?.membersCache?.data.members ?? [];
  }

  /** Sends a management request to a tab's room. */
  async manage<K extends ManagingOp>(
    editor: Editor,
    request: { op: K } & CollabOperations[K]['request'],
  ): Promise<CollabAnswer<K>> {
    const binding = this.bindings.get(editor.doc);
    if (!binding) throw new CollabError('This document is not shared.', 400);
    const { transport, room } = binding.session;
    const answer = await transport.call<K>({ room, ...request } as never);
    binding.membersCache = null;
    return answer;
  }

  /** Returns the link to a tab's room. With a role, the link is an invitation. */
  async link(
    editor: Editor,
    { role, review }: { role?: InviteRole; review?: boolean } = {},
  ): Promise<string | null> {
    const session = this.sessionOf(editor);
    if (!session) return null;
    const invitation = role && (await this.manage(editor, { op: 'invite', role, review: review ?? false }));
    const place = { room: session.room, ...(invitation && { invite: invitation.token }) };
    return shareLink(place, location.href);
  }

  /** Returns the address of a room, without an invitation. */
  addressOf(room: string): string {
    return shareLink({ room }, location.href);
  }

  /** Makes a tab's view follow that of another session; null stops following. */
  follow(editor: Editor, session: string | null): void {
    const binding = this.bindings.get(editor.doc);
    if (!binding) return;
    binding.follower = session ? new ViewFollower(editor, binding.session, session) : null;
    binding.session.setLocalState({ following: session ?? undefined });
    this.applyFollow(binding);
    this.emit('change', editor);
  }

  /** Call after a tab's view has changed. Moving it by hand stops following. */
  viewMoved(editor: Editor): void {
    if (!this.bindings.get(editor.doc)?.follower?.isLeft()) return;
    this.follow(editor, null);
    this.app.notify('Stopped following.', { polite: true });
  }

  /** The session that a tab follows. */
  followed(editor: Editor): string | null {
    return this.bindings.get(editor.doc)?.follower?.followed ?? null;
  }

  /** Sends the changes that earlier pages left unsent, even if their documents aren't reopened. */
  async sendUnsent(): Promise<void> {
    const user = this.identity;
    if (!user || !this.transport) return;
    for (const entry of await this.outbox.abandoned(user.uuid)) {
      const session = this.newSession(entry.room, user, [entry], { timers: false });
      session.on('locked', state => keepOwnCopy(this.app, state, entry.name));
      session.on('rejected', refusal => tellRejected(this.app, refusal, entry.name));
      try {
        await session.join();
        await session.flush();
      } catch (error) {
        if (CLOSED_DOOR.has((error as CollabError).status)) keepUnsent(this.app, this.outbox, [entry]);
        session.close({ leave: false });
        continue;
      }
      const isSent = !session.pending.length;
      session.close();
      if (isSent) await this.outbox.forget(entry.session);
    }
  }

  private newSession(
    room: string,
    user: CollabUser,
    left: readonly OutboxEntry[] = [],
    { timers = true } = {},
  ): CollabSession {
    const unsent = left.flatMap(({ changes }) => changes);
    const isBusy = () => {
      const { typeSession } = this.app;
      return !!typeSession?.composing && typeSession.doc === session.doc;
    };
    const session: CollabSession = new CollabSession({
      transport: this.transport!,
      room,
      user,
      unsent,
      timers,
      isBusy,
    });
    return session;
  }

  private windowsOf(doc: Document): Editor[] {
    return this.app.editors.filter(editor => editor.doc === doc);
  }

  private editorOf(room: string): Editor | null {
    for (const { editor, session } of this.bindings.values()) if (session.room === room) return editor;
    return null;
  }

  /** Remembers which file the owner has beside the room. */
  private rememberFile(editor: Editor): void {
    const session = this.sessionOf(editor);
    const { kind, name, path, handleId } = editor.file ?? {};
    if (session?.role !== 'owner' || !kind || !name) return;
    const entry = {
      room: session.room,
      name: session.name,
      owner: session.user.username,
      role: session.role,
    };
    void this.recent.remember({ ...entry, file: { kind, name, path, handleId } });
  }

  /** Binds the owner's file to the reopened shared document again. */
  private async restoreOwnFile(editor: Editor, { role, room }: CollabSession): Promise<void> {
    if (role !== 'owner') return;
    const entry = (await this.recent.list()).find(each => each.room === room);
    const { kind, name, path, handleId } = entry?.file ?? {};
    if (kind === 'cirrane' && path) editor.file = { kind, name: name!, path };
    const handle = kind === 'local' && handleId ? await fileHandleStore.get(handleId) : null;
    if (handle) editor.file = { kind: 'local', name: name!, handle, handleId };
  }

  /** When the user opens a file that is shared, offers to open the shared document instead. */
  private async offerShared(editor: Editor): Promise<void> {
    const { path, handleId } = editor.file ?? {};
    if ((!path && !handleId) || this.sessionOf(editor)) return;
    const isSame = (file: FileBinding) =>
      (!!path && file.path === path) || (!!handleId && file.handleId === handleId);
    const entry = (await this.recent.list()).find(({ file }) => !!file && isSame(file));
    if (!entry) return;
    const open = async () => {
      if (!editor.doc.dirty) await this.app.closeDocument(editor);
      await this.open({ room: entry.room });
    };
    this.app.notify(`"${editor.name}" is shared. This file holds it as you last saved it.`, {
      action: { label: 'Open Shared Drawing', run: () => void this.app.commands.attempt(open) },
      timeout: 2 * NOTICE_MS,
    });
  }

  private attach(editor: Editor, session: CollabSession): void {
    const { doc } = editor;
    const binding: Binding = { editor, session, follower: null, membersCache: null, isStopping: false };
    this.bindings.set(doc, binding);
    sharedDocuments.add(doc);
    this.outbox.follow(session);
    const tell = () => this.emit('change', binding.editor);
    session.on('role', ({ role }) => {
      this.applyRole(binding);
      if (this.app.editor?.doc === doc) this.app.notify(`Your access changed: ${roleSentence(role)}.`);
      tell();
    });
    session.on('status', tell);
    session.on('outdated', message => {
      const action = { label: 'Reload', run: () => void this.reloadPage() };
      this.app.notify(message, { action, timeout: 4 * NOTICE_MS });
      tell();
    });
    session.on('pending', () => {
      this.app.renderTabs();
      this.emit('pending', binding.editor);
    });
    session.on('presence', () => {
      this.applyFollow(binding);
      for (const window of this.windowsOf(doc)) window.emit('overlay');
      this.emit('presence', binding.editor);
    });
    session.on('rejected', refusal => tellRejected(this.app, refusal, session.name));
    session.on('locked', state => keepOwnCopy(this.app, state, session.name));
    session.on('ended', ending => this.sessionEnded(binding, ending));
    session.on('remote-comments', news => this.emit('remote-comments', { editor: binding.editor, ...news }));
    session.bind(doc);
    this.applyRole(binding);
    tell();
  }

  private detach(doc: Document, { leave = false } = {}): void {
    const binding = this.bindings.get(doc);
    if (!binding) return;
    const { editor, session } = binding;
    this.bindings.delete(doc);
    sharedDocuments.delete(doc);
    session.close({ leave });
    doc.readOnly = false;
    if (!leave) {
      for (const window of this.windowsOf(doc)) if (window.file?.kind === 'shared') window.file = null;
      doc.savedRevision = -1;
      this.app.renderTabs();
    }
    this.emit('change', editor);
    this.emit('role', editor);
  }

  private applyRole({ editor, session }: Binding): void {
    const { doc } = editor;
    const wasReadOnly = doc.readOnly;
    doc.readOnly = !session.canEdit;
    if (doc.readOnly && !wasReadOnly) for (const window of this.windowsOf(doc)) window.clearSelection();
    this.app.refreshChrome();
    this.emit('role', editor);
  }

  private applyFollow(binding: Binding): void {
    const ending = binding.follower?.apply();
    if (!ending) return;
    if (ending === 'left') this.app.notify('The person you were following left.');
    this.follow(binding.editor, null);
  }

  private sessionEnded(
    { editor, session, isStopping }: Binding,
    { kind, message }: SessionEvents['ended'],
  ): void {
    void this.recent.forget(session.room);
    this.detach(editor.doc);
    if (isStopping) return;
    const reason = message || (kind === 'removed' ? 'Your access was removed.' : 'Sharing ended.');
    const outcome = editor.file
      ? 'Save to bring your file up to date.'
      : 'This tab is now your own unsaved copy.';
    this.app.notify(`${reason} ${outcome}`, { timeout: NOTICE_MS });
  }
}

/** Returns the entry with the newest room state, out of those left by several offline sessions. */
const latestOf = (left: readonly OutboxEntry[]): OutboxEntry | undefined =>
  left.filter(entry => entry.state).sort((a, b) => b.seq - a.seq)[0];
