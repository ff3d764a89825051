import type { RawData, WebSocket } from 'ws';
import {
  MAX_PARTICIPANTS,
  type PageMessage,
  PRESENCE_LIFETIME,
  ROOM_CROWDED,
  type RoomMessage,
} from '../../src/engines/sharing/api';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { sanitizePresence } from '../../src/engines/sharing/presence';
import type { PresenceEntry } from '../../src/engines/sharing/records';
import { type ActiveMember, isActive, type MemberRecord } from './room-records';

/** Close code of web sockets whose user has lost access. */
const REMOVED = 4403;

/** Maximum characters of a message from a page. */
const MAX_MESSAGE = 64_000;

/** Bytes waiting for a slow client, beyond which it gets no more cursor positions. */
const MAX_WAITING = 1_000_000;
/** Bytes beyond which a slow client is disconnected. Pages reconnect and request what they missed. */
const MOST_WAITING = 16_000_000;

/** Maximum windows per person and per guest, since each is told about all others. */
const MAX_WINDOWS = 16;
const MAX_GUEST_WINDOWS = 4;

/**
 * Milliseconds between presence updates. Pages send one every 50 ms at most; of a client that sends more,
 * only the last one counts. Everybody's moves are sent together, since passing them on one by one would take
 * all of the process's time.
 */
const PAUSE = 20;

interface LiveSession {
  entry: PresenceEntry;
  /** Time of the last message. Sessions without a web socket expire some time after it. */
  heard: number;
  socket?: WebSocket;
}

/** Who is in a room right now, and their messages to each other. Nothing of this is stored. */
export class RoomSessions {
  private readonly all = new Map<string, LiveSession>();
  /** Sessions that have moved since the last presence update. */
  private readonly moved = new Set<string>();
  private telling: ReturnType<typeof setTimeout> | undefined;

  get isEmpty(): boolean {
    return !this.live().size;
  }

  /** All participants, sorted by session. */
  roster(): PresenceEntry[] {
    const entries = [...this.live().values()].map(({ entry }) => entry);
    return entries.sort((a, b) => (a.session < b.session ? -1 : 1));
  }

  /** Marks a session as live and shares its state with the others. */
  show(session: string, member: ActiveMember, state: unknown): void {
    const sessions = this.live();
    const known = sessions.get(session);
    if (known && known.entry.uuid !== member.uuid)
      throw new CollabError('Session belongs to another participant.', 409);
    if (!known && isCrowded(sessions, member))
      throw new CollabError('This document has reached its participant limit.', ROOM_CROWDED);
    const entry = entryOf(session, member, state);
    sessions.set(session, { ...known, entry, heard: Date.now() });
    this.tellMoved(session);
  }

  /** Adds a session. Returns a function that connects its web socket. */
  admit(session: string, member: ActiveMember): (socket: WebSocket) => void {
    this.show(session, member, this.live().get(session)?.entry.state);
    return socket => this.connect(session, member.uuid, socket);
  }

  private connect(session: string, uuid: string, socket: WebSocket): void {
    const live = this.live().get(session);
    if (live?.entry.uuid !== uuid) {
      socket.close(REMOVED);
      return;
    }
    live.socket?.close();
    live.socket = socket;
    send(socket, { kind: 'presence', entries: this.roster() });
    const hear = (text: string) => {
      const message = messageOf(text);
      // The role may have changed since the session started.
      const own = this.live().get(session);
      if (message?.kind !== 'presence' || own?.socket !== socket) return;
      own.entry = { ...own.entry, state: sanitizePresence(message.state) };
      this.tellMoved(session);
    };
    let last: RawData;
    socket.on('message', data => {
      last = data;
      if (socket.isPaused) return;
      socket.pause();
      setTimeout(() => {
        socket.resume();
        hear(String(last));
      }, PAUSE);
    });
    socket.on('close', () => {
      if (this.live().get(session)?.socket === socket) this.leave(session, uuid);
    });
  }

  /** Ends a session if it belongs to this user. */
  leave(session: string, uuid: string): void {
    if (this.live().get(session)?.entry.uuid !== uuid) return;
    this.all.delete(session);
    this.tell({ kind: 'left', session });
  }

  /** Schedules a presence update about a session. */
  private tellMoved(session: string): void {
    this.moved.add(session);
    this.telling ??= setTimeout(() => {
      this.telling = undefined;
      const entries = Array.from(this.moved, each => this.all.get(each)?.entry).filter(entry => !!entry);
      this.moved.clear();
      this.tell({ kind: 'presence', entries });
    }, PAUSE).unref();
  }

  /** Sends a message to all sessions. */
  tell(message: RoomMessage): void {
    const text = JSON.stringify(message);
    for (const { socket } of this.live().values()) {
      if (!socket) continue;
      if (socket.bufferedAmount > MOST_WAITING) socket.terminate();
      else if (message.kind !== 'presence' || socket.bufferedAmount < MAX_WAITING) socket.send(text);
    }
  }

  /** Applies a member's new role to their sessions, or ends these if the member was removed. */
  changeAccess(member: MemberRecord): void {
    for (const [session, live] of this.live()) {
      const { entry, socket } = live;
      if (entry.uuid !== member.uuid) continue;
      if (socket) send(socket, { kind: 'access' });
      if (isActive(member)) {
        live.entry = entryOf(session, member, entry.state);
        this.tellMoved(session);
      } else {
        this.leave(session, member.uuid);
        socket?.close(REMOVED);
      }
    }
  }

  private live(): Map<string, LiveSession> {
    const oldest = Date.now() - PRESENCE_LIFETIME;
    for (const [session, { socket, heard }] of this.all)
      if (!socket && heard < oldest) this.all.delete(session);
    return this.all;
  }
}

/**
 * Whether there is no room for another session. Guests have limits, so that they can't shut out people of the
 * host.
 */
function isCrowded(sessions: ReadonlyMap<string, LiveSession>, { uuid, guest }: ActiveMember): boolean {
  const present = Array.from(sessions.values(), ({ entry }) => entry.uuid);
  const windows = present.filter(each => each === uuid).length;
  if (windows) return windows >= (guest ? MAX_GUEST_WINDOWS : MAX_WINDOWS);
  return !!guest && new Set(present).size >= MAX_PARTICIPANTS;
}

function entryOf(session: string, member: ActiveMember, state: unknown): PresenceEntry {
  const { uuid, username, guest, role, review } = member;
  const who = { uuid, username, ...(guest && { guest }) };
  return { session, ...who, role, review: !!review, state: sanitizePresence(state) };
}

function messageOf(text: string): PageMessage | null {
  if (text.length > MAX_MESSAGE) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

const send = (socket: WebSocket, message: RoomMessage) => socket.send(JSON.stringify(message));
