import { Emitter } from '../../base/emitter';
import { ROOM_CROWDED, type RoomMessage } from '../../engines/sharing/api';
import type { CollabError } from '../../engines/sharing/collab-error';
import type { PresenceEntry, PresenceState } from '../../engines/sharing/records';
import type { Role } from '../../engines/sharing/roles';
import { avatarColor } from '../avatars';
import type { RoomConnection } from './room-connection';
import type { CollabTransport } from './transport';

/** Another participant, as shown on this page. */
export interface ParticipantInfo extends PresenceEntry {
  color: string;
  /** The time of the last message, in milliseconds since 1970. */
  seen: number;
}

/** How long changes of the user's own presence are collected before they are sent. */
const BROADCAST_MS = 50;
/** How often a page without a connection polls for participants, and how soon after its own changes. */
const CHECK_IN_MS = 15_000;
const CHECK_IN_SOON_MS = 3000;
/** Without any news for this long, no participants are shown. */
const STALE_MS = 45_000;

type PresenceMessage = Extract<RoomMessage, { kind: 'presence' | 'left' }>;

interface ParticipantsOptions {
  transport: CollabTransport;
  room: string;
  session: string;
  /** The connection to the room's host, if there is one. */
  connection: RoomConnection | null;
  setRole: (role: Role) => void;
}

/** The other participants in a room, and the presence that they see of this page. */
export class Participants extends Emitter<{ change: undefined }> {
  readonly others = new Map<string, ParticipantInfo>();
  localState: PresenceState = {};
  /** The room's participant limit is reached: this page isn't visible there, but still exchanges changes. */
  isCrowdedOut = false;
  private readonly options: ParticipantsOptions;
  private broadcastTimer: ReturnType<typeof setTimeout> | undefined;
  private checkInTimer: ReturnType<typeof setTimeout> | undefined;
  private lastNews = Date.now();
  private isClosed = false;

  constructor(options: ParticipantsOptions) {
    super();
    this.options = options;
    this.checkInLater(0);
  }

  private get linked(): boolean {
    return !!this.options.connection?.linked;
  }

  /** Returns one entry for each person: the most recently active session. */
  list(): ParticipantInfo[] {
    const people = new Map<string, ParticipantInfo>();
    for (const info of this.others.values())
      if (info.seen >= (people.get(info.uuid)?.seen ?? 0)) people.set(info.uuid, info);
    return [...people.values()].sort((a, b) => a.username.localeCompare(b.username));
  }

  setLocalState(patch: PresenceState): void {
    this.localState = { ...this.localState, ...patch };
    if (this.linked) this.broadcastTimer ??= setTimeout(() => this.publish(), BROADCAST_MS);
    else if (this.others.size) this.checkInLater(CHECK_IN_SOON_MS);
  }

  /** Reports this page's presence and fetches that of the others. */
  async checkIn(): Promise<void> {
    const { transport, room, session, setRole } = this.options;
    const answer = await transport.call({ op: 'presence', room, session, state: this.localState });
    if (this.isClosed) return;
    this.isCrowdedOut = false;
    setRole(answer.role);
    this.lastNews = Date.now();
    // Entries received over the connection are newer.
    if (!this.linked) this.others.clear();
    for (const entry of this.othersIn(answer.roster))
      if (!this.linked || !this.others.has(entry.session)) this.note(entry);
    this.emit('change');
  }

  /** Call when the connection to the host opens or closes. */
  connectionChanged(): void {
    this.lastNews = Date.now();
    if (this.linked) {
      this.isCrowdedOut = false;
      // The host sends the complete list next.
      this.others.clear();
      this.publish();
    }
    this.checkInLater(this.linked ? CHECK_IN_MS : 0);
    this.emit('change');
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.broadcastTimer);
    clearTimeout(this.checkInTimer);
    this.others.clear();
  }

  /** Handles a presence message. */
  hear(message: PresenceMessage): void {
    if (message.kind === 'left') this.others.delete(message.session);
    else {
      const others = this.othersIn(message.entries);
      if (!others.length) return;
      for (const entry of others) this.note(entry);
    }
    this.emit('change');
  }

  private othersIn(entries: readonly PresenceEntry[]): PresenceEntry[] {
    return entries.filter(({ session }) => session !== this.options.session);
  }

  private note(entry: PresenceEntry): void {
    this.others.set(entry.session, { ...entry, color: avatarColor(entry.uuid), seen: Date.now() });
  }

  private checkInFailed({ status }: CollabError): void {
    this.forgetStale();
    if (status !== ROOM_CROWDED || this.isCrowdedOut || this.isClosed || this.linked) return;
    this.isCrowdedOut = true;
    this.emit('change');
  }

  private forgetStale(): void {
    if (!this.others.size || Date.now() - this.lastNews < STALE_MS) return;
    this.others.clear();
    this.emit('change');
  }

  private publish(): void {
    clearTimeout(this.broadcastTimer);
    this.broadcastTimer = undefined;
    this.options.connection?.send({ kind: 'presence', state: this.localState });
  }

  /** Polls the host after `delay`, and then regularly, while there is no connection. */
  checkInLater(delay: number): void {
    if (this.isClosed) return;
    clearTimeout(this.checkInTimer);
    this.checkInTimer = setTimeout(() => {
      // With a connection, the host already knows that this page is present.
      const done = this.linked ? Promise.resolve() : this.checkIn().catch(error => this.checkInFailed(error));
      void done.then(() => this.checkInLater(CHECK_IN_MS));
    }, delay);
  }
}
