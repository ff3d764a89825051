import { getHeapStatistics } from 'node:v8';
import {
  type CollabAnswer,
  type CollabRequest,
  MAX_SYNC_CHARACTERS,
  MAX_SYNC_RECORDS,
  RESET_GAP,
} from '../../src/engines/sharing/api';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { type CollabUser, ROOM_ID_PATTERN, type RoomRecord } from '../../src/engines/sharing/records';
import { canCommentRole, canEditRole, type Role } from '../../src/engines/sharing/roles';
import { validateBatch } from '../../src/engines/sharing/validate-batch';
import { validateCommentOps } from '../../src/engines/sharing/validate-comments';
import { validateData } from '../../src/files/format/validate-data';
import { MAX_DECODED_BYTES } from '../../src/files/format/write-document';
import { registerRecordChecks } from '../../src/record-checks';
import { HostError } from '../host-error';
import { type Acquaintance, hashOf } from '../people';
import type { Guests, RoomCall, RoomQuestion } from './process-messages';
import { parsedRequest } from './request-bodies';
import { RoomAccess } from './room-access';
import { assetsSize, checkOutcome, RoomDrawing } from './room-drawing';
import { type ActiveMember, isActive, RoomRecords } from './room-records';
import { RoomSessions } from './room-sessions';
import type { RoomStore } from './room-store';

const GONE = 'This shared document no longer exists.';
const STOPPED = 'The owner stopped sharing this document.';

/** Maximum characters of a change that is sent to everybody. Larger ones are fetched by each client. */
const MAX_TOLD = 60_000;

/**
 * Bytes of assets in a room, also deleted ones, beyond which guests can't add more. The visible drawing takes
 * a third of that at most.
 */
const MOST_STORED_FOR_GUESTS = 3 * MAX_DECODED_BYTES;

/**
 * A shared drawing: checks permissions and numbers the changes. Every operation runs synchronously, so none
 * can come between another's check and its change.
 */
export class Room {
  private readonly id: string;
  private readonly records: RoomRecords;
  private readonly drawing: RoomDrawing;
  private readonly sessions = new RoomSessions();
  private readonly access: RoomAccess;
  private known: Guests | null = null;

  constructor(id: string, people: readonly Acquaintance[], store: RoomStore) {
    registerRecordChecks();
    this.id = id;
    this.records = new RoomRecords(store);
    this.drawing = new RoomDrawing(this.records);
    this.access = new RoomAccess(this.records, people, this.sessions);
  }

  /** Whether nobody has the drawing open. */
  get isLeft(): boolean {
    return this.sessions.isEmpty;
  }

  /** Roles of guests by the hashes of their secrets. Returns the same object until something changes. */
  get guests(): Guests {
    this.known ??= Object.fromEntries(
      this.records.members().flatMap(({ browser, role }) => {
        if (!browser || role === 'removed') return [];
        return [[browser, canEditRole(role) ? 'editor' : 'commenter']];
      }),
    );
    return this.known;
  }

  /** Returns the number of a stored change as JSON, or null. */
  find(change: string): string {
    const seq = this.records.numberOf(change);
    return JSON.stringify(seq === undefined ? null : { seq });
  }

  /** Runs a request and returns the answer as JSON. */
  answer({ person, token, sender, body }: RoomQuestion): string {
    return refusing(() => {
      const request = parsedRequest(body, sender);
      if (request.room !== this.id) throw new CollabError('Invalid document id.', 400);
      if (request.op === 'join') return this.join(request, person, token);
      return JSON.stringify(this.run(request, person, token));
    });
  }

  /** Adds a session of a member. Returns a function that connects its web socket. */
  connect({ session, person, token }: RoomCall & { session: string }) {
    return refusing(() => this.sessions.admit(sessionId(session), this.memberOf(person, token)));
  }

  private run(request: CollabRequest, person: RoomCall['person'], token: string): unknown {
    if (request.op === 'create') return this.create(request, person);
    const member = this.memberOf(person, token);
    const isClosed = !!this.records.meta!.closed;
    if (isClosed && request.op !== 'sync') throw new CollabError(STOPPED, 410);
    switch (request.op) {
      case 'sync':
        return this.sync(member, request);
      case 'commit':
        return this.commit(member, request);
      case 'presence':
        return this.presence(member, request);
      case 'leave':
        this.sessions.leave(sessionId(request.session), member.uuid);
        return { ok: true };
      case 'members':
        return this.access.members(member);
    }
    if (member.role !== 'owner') throw new CollabError('Only the owner can manage who has access.', 403);
    return this.records.transaction(() => this.manage(request)) ?? { ok: true };
  }

  private manage(request: CollabRequest): unknown {
    this.known = null;
    switch (request.op) {
      case 'invite':
        return this.access.invite(request);
      case 'invite-user':
        return this.access.inviteUser(request);
      case 'uninvite-user':
        return this.access.uninviteUser(request);
      case 'role':
        return this.access.setRole(request);
      case 'revoke-invites':
        return this.access.revokeInvites();
      case 'stop':
        return this.stop();
      default:
        throw new CollabError('Unknown operation.', 400);
    }
  }

  /** Returns the caller: a person of the host, a guest of this room, or null. */
  private callerOf(person: RoomCall['person'], token: string): CollabUser | null {
    if (person) return { uuid: person.uuid, username: person.name };
    const member = this.records.guest(hashOf(token));
    return member ? { uuid: member.uuid, username: member.username, guest: true } : null;
  }

  private memberOf(person: RoomCall['person'], token: string): ActiveMember {
    const caller = this.callerOf(person, token);
    if (!caller) throw new HostError(401, 'wrong_token', 'Sign in with Cirrane to continue.');
    if (!this.records.meta) throw new CollabError(GONE, 404);
    const member = this.records.member(caller.uuid);
    if (!member || !isActive(member) || (caller.guest && !this.access.isOpen))
      throw new CollabError('You no longer have access to this document.', 403);
    return member;
  }

  private create({ name, state }: CollabRequest<'create'>, person: RoomCall['person']) {
    // The host already refuses guests, unless their request is formatted unlike a page's.
    if (!person) throw new CollabError('Invalid request.', 400);
    const { records } = this;
    if (records.meta) throw new CollabError('This document is already shared.', 409);
    const { nodes, assets, comments } = checkedState(state);
    const owner = { uuid: person.uuid, username: person.name };
    const created = Date.now();
    records.transaction(() => {
      records.addAssets(assets);
      records.checkpoint = { seq: 0, nodes: [...nodes], comments, names: [] };
      records.putMember({ ...owner, role: 'owner', joined: created });
      records.meta = { owner, name: String(name || 'Untitled').slice(0, 200), created };
    });
    return { room: this.id };
  }

  private join(request: CollabRequest<'join'>, person: RoomCall['person'], token: string): string {
    const { id } = this;
    const { meta } = this.records;
    if (!meta) throw new CollabError(GONE, 404);
    if (meta.closed) throw new CollabError(STOPPED, 410);
    const caller = this.callerOf(person, token);
    this.known = null;
    const { member, secret } = this.records.transaction(() => this.access.admit(caller, request));
    const { uuid, username, guest, role, review } = member;
    const { seq, text } = this.drawing.textForNewcomer();
    const answer: Omit<CollabAnswer<'join'>, 'state'> = {
      room: id,
      user: { uuid, username, ...(guest && { guest }) },
      ...(secret && { secret }),
      role,
      review: !!review,
      owner: meta.owner,
      name: meta.name,
      seq,
      serverTime: Date.now(),
    };
    return `${JSON.stringify(answer).slice(0, -1)},"state":${text}}`;
  }

  private sync({ role, since: first = 0 }: ActiveMember, { since: given }: CollabRequest<'sync'>) {
    const since = Number.isInteger(given) && given >= 0 ? given : 0;
    const { head, meta } = this.records;
    const now = { head, role, serverTime: Date.now(), ...(meta!.closed && { stopped: true }) };
    // A client may be ahead if the store was restored from a backup. Changes before `first` came before the
    // member did.
    if (since > head || since < first || head - since > RESET_GAP)
      return { ...now, records: [], reset: true };
    const records: RoomRecord[] = [];
    let characters = 0;
    for (const record of this.records.changes(since + 1, Math.min(head, since + MAX_SYNC_RECORDS))) {
      records.push(record);
      const { assets = {}, ...edits } = record.batch;
      characters += assetsSize(Object.values(assets)) + JSON.stringify(edits).length;
      if (characters > MAX_SYNC_CHARACTERS) break;
    }
    // Large changes are removed early, so the next one may be missing.
    if (since < head && records[0]?.seq !== since + 1) return { ...now, records: [], reset: true };
    return { ...now, records, more: since + records.length < head };
  }

  private commit(member: ActiveMember, { session, batch }: CollabRequest<'commit'>) {
    const { uuid, username, guest, role } = member;
    if (!canCommentRole(role)) throw new CollabError('This document is view only for you.', 403);
    validateBatch(batch);
    const isEdit = !!batch.nodes?.length || !!Object.keys(batch.assets ?? {}).length;
    if (isEdit && !canEditRole(role))
      throw new CollabError('You can comment on this document but not edit it.', 403);
    const known = this.records.numberOf(batch.id);
    if (known !== undefined) return { seq: known, duplicate: true };
    const isFull = () => !!batch.assets && this.records.assetsWeight > MOST_STORED_FOR_GUESTS;
    if (guest && (isFull() || isMemoryShort()))
      throw new CollabError('This document has become too large for changes of guests.', 413);
    const by = { uuid, username, ...(guest && { guest }) };
    const from = typeof session === 'string' ? session.slice(0, 100) : null;

    const record = this.records.transaction(() => this.keep({ batch, by, session: from }, role));
    const { seq } = record;
    const isSmall = JSON.stringify(record).length <= MAX_TOLD;
    this.sessions.tell({ kind: 'committed', seq, ...(isSmall && { record }) });
    this.drawing.keepCheckpoint();
    return { seq };
  }

  /** Numbers and stores a change. */
  private keep({ batch, by, session }: Omit<RoomRecord, 'seq' | 'time'>, role: Role): RoomRecord {
    const { state } = this.drawing.load();
    const { id, nodes } = batch;
    const back = this.drawing.broughtBack(batch);
    const assets = (batch.assets || Object.keys(back).length > 0) && { ...batch.assets, ...back };
    const comments = batch.comments && validateCommentOps(batch.comments, state.comments, by, role);
    const kept = { id, ...(nodes && { nodes }), ...(assets && { assets }), ...(comments && { comments }) };
    checkOutcome(state, kept);
    const record: RoomRecord = { seq: this.records.head + 1, batch: kept, by, session, time: Date.now() };
    this.records.append(record);
    return record;
  }

  private presence(member: ActiveMember, request: CollabRequest<'presence'>) {
    this.sessions.show(sessionId(request.session), member, request.state);
    return { roster: this.sessions.roster(), role: member.role, serverTime: Date.now() };
  }

  /** Stops sharing. Members can still fetch earlier changes. */
  private stop(): void {
    const { records } = this;
    records.meta = { ...records.meta!, closed: Date.now() };
    for (const { id } of records.invites()) records.removeInvite(id);
    for (const { username } of records.allNamed()) records.removeNamed(username);
    this.sessions.tell({ kind: 'access' });
  }
}

/**
 * Whether over half of the heap is used. The other half is needed when somebody opens the drawing. Collects
 * garbage before it returns true.
 */
function isMemoryShort(): boolean {
  const isShort = () => {
    const { used_heap_size: used, heap_size_limit: most } = getHeapStatistics();
    return used > most / 2;
  };
  if (!isShort()) return false;
  gc?.();
  return isShort();
}

/** Validates a drawing that is being shared, and repairs it like a file. */
function checkedState(state: unknown) {
  try {
    return validateData(state).data;
  } catch {
    throw new CollabError('This document could not be shared.', 422);
  }
}

function sessionId(given: unknown): string {
  if (typeof given === 'string' && ROOM_ID_PATTERN.test(given)) return given;
  throw new CollabError('Invalid document id.', 400);
}

/** Passes errors that are meant for users on to the page, and logs all others. */
function refusing<T>(run: () => T): T {
  try {
    return run();
  } catch (error) {
    if (error instanceof HostError) throw error;
    if (error instanceof CollabError) throw new HostError(error.status, 'refused', error.message);
    console.error(error);
    throw new HostError(500, 'failed', 'The shared document could not be updated. Please retry.');
  }
}
