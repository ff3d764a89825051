import type { RawData, WebSocket } from 'ws';
import {
  MAX_PARTICIPANTS,
  type PageMessage,
  PRESENCE_LIFETIME,
  ROOM_CROWDED,
  type RoomMessage,
} from '../../src/engines/sharing/api';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { soundPresence } from '../../src/engines/sharing/presence';
import type { PresenceEntry } from '../../src/engines/sharing/records';
import { type ActiveMember, isActive, type MemberRecord } from './room-records';

/** Closes the web socket of somebody who has no access any more. */
const REMOVED = 4403;

/** Characters of a message that a page may send. */
const MAX_MESSAGE = 64_000;

/** Bytes that may wait for a slow reader, who is spared cursors beyond that. */
const MAX_WAITING = 1_000_000;
/** Beyond these, the reader is hung up on: whoever still lives calls again, and asks for what happened meanwhile. */
const MOST_WAITING = 16_000_000;

/** Windows in which one person may have a drawing open, and one guest: each is told of all others. */
const MAX_WINDOWS = 16;
const MAX_GUEST_WINDOWS = 4;

/**
 * Pages gather for 50 ms what they say. Of whoever says more only the last counts, and the line rests meanwhile. The others hear
 * of all who have moved in that time at once: a class of pointers would take all of the process's time.
 */
const PAUSE = 20;

interface LiveSession {
  entry: PresenceEntry;
  /** Without a web socket, a session is over when nothing was heard of it for a while. */
  heard: number;
  socket?: WebSocket;
}

/** Who is in a room right now, and what they tell each other. Nothing of it outlives the process. */
export class RoomSessions {
  private readonly all = new Map<string, LiveSession>();
  /** Sessions that have moved, and aren't shown to the others yet. */
  private readonly moved = new Set<string>();
  private telling: ReturnType<typeof setTimeout> | undefined;

  get isEmpty(): boolean {
    return !this.live().size;
  }

  /** Everybody, by session. */
  roster(): PresenceEntry[] {
    const entries = [...this.live().values()].map(({ entry }) => entry);
    return entries.sort((a, b) => (a.session < b.session ? -1 : 1));
  }

  /** Counts a session as live, and shows the others what it says of itself. */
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

  /** Answers what lets a session talk to the others for as long as its web socket is open. */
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
      // Its role may have changed since it came.
      const own = this.live().get(session);
      if (message?.kind !== 'presence' || own?.socket !== socket) return;
      own.entry = { ...own.entry, state: soundPresence(message.state) };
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

  /** Only one's own session. */
  leave(session: string, uuid: string): void {
    if (this.live().get(session)?.entry.uuid !== uuid) return;
    this.all.delete(session);
    this.tell({ kind: 'left', session });
  }

  /** Shows the others where somebody is by now. */
  private tellMoved(session: string): void {
    this.moved.add(session);
    this.telling ??= setTimeout(() => {
      this.telling = undefined;
      const entries = Array.from(this.moved, each => this.all.get(each)?.entry).filter(entry => !!entry);
      this.moved.clear();
      this.tell({ kind: 'presence', entries });
    }, PAUSE).unref();
  }

  /** To everybody. */
  tell(message: RoomMessage): void {
    const text = JSON.stringify(message);
    for (const { socket } of this.live().values()) {
      if (!socket) continue;
      if (socket.bufferedAmount > MOST_WAITING) socket.terminate();
      else if (message.kind !== 'presence' || socket.bufferedAmount < MAX_WAITING) socket.send(text);
    }
  }

  /** Has a member's sessions take up another role at once, or ends them. */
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

/** One guest with many windows, or many guests, shut nobody out whom the host knows. */
function isCrowded(sessions: ReadonlyMap<string, LiveSession>, { uuid, guest }: ActiveMember): boolean {
  const present = Array.from(sessions.values(), ({ entry }) => entry.uuid);
  const windows = present.filter(each => each === uuid).length;
  if (windows) return windows >= (guest ? MAX_GUEST_WINDOWS : MAX_WINDOWS);
  return !!guest && new Set(present).size >= MAX_PARTICIPANTS;
}

function entryOf(session: string, member: ActiveMember, state: unknown): PresenceEntry {
  const { uuid, username, guest, role, review } = member;
  const who = { uuid, username, ...(guest && { guest }) };
  return { session, ...who, role, review: !!review, state: soundPresence(state) };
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
