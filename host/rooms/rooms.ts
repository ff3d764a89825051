import { getHeapStatistics } from 'node:v8';
import {
  type CollabAnswer,
  type CollabRequest,
  MAX_SYNC_CHARACTERS,
  MAX_SYNC_RECORDS,
  RESET_GAP,
} from '../../src/engines/sharing/api';
import { checkBatch } from '../../src/engines/sharing/check-batch';
import { checkCommentOps } from '../../src/engines/sharing/check-comments';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { type CollabUser, ROOM_ID_PATTERN, type RoomRecord } from '../../src/engines/sharing/records';
import { canCommentRole, canEditRole, type Role } from '../../src/engines/sharing/roles';
import { serializeRoomState } from '../../src/engines/sharing/room-state';
import { validateData } from '../../src/files/format/validate-data';
import { registerRecordChecks } from '../../src/record-checks';
import { HostError } from '../host-error';
import { hashOf } from '../people';
import { parsedRequest } from './request-bodies';
import { RoomAccess } from './room-access';
import type { Acquaintance, RoomCall, RoomQuestion } from './room-process';
import { type ActiveMember, knownGuest, RoomRecords } from './room-records';
import { RoomSessions } from './room-sessions';
import { assetsSize, checkOutcome, RoomStates } from './room-states';
import type { RoomStore } from './room-store';

const GONE = 'This shared document no longer exists.';
const STOPPED = 'The owner stopped sharing this document.';

/** Characters of a change that everybody gets at once instead of asking for it. */
const MAX_TOLD = 60_000;

/**
 * Keeps drawings that people of this host share, each in a room of its own, and numbers what they change. Every operation
 * runs in one go, so that none comes between another one's look at a room and its change.
 */
export class Rooms {
  private readonly store: RoomStore;
  private readonly states = new RoomStates();
  private readonly sessions = new RoomSessions();
  private readonly access: RoomAccess;

  constructor(people: readonly Acquaintance[], store: RoomStore) {
    registerRecordChecks();
    this.store = store;
    this.access = new RoomAccess(people, this.sessions);
  }

  answer({ room, person, token, sender, body }: RoomQuestion): unknown {
    return refusing(() => {
      const request = parsedRequest(body, sender);
      if (request.room !== room) throw new CollabError('Invalid document id.', 400);
      return this.run(request, person, token);
    });
  }

  /** Lets a session talk to the others of its room. */
  connect({ room: id, session, person, token }: RoomCall & { session: string }) {
    return refusing(() => {
      const { room, member } = this.memberOf(id, person, token);
      return this.sessions.admit(room.id, sessionId(session), member);
    });
  }

  private run(request: CollabRequest, person: RoomCall['person'], token: string): unknown {
    if (request.op === 'create') return this.create(request, person);
    if (request.op === 'join') return this.join(request, person, token);
    const { room, member } = this.memberOf(request.room, person, token);
    const isClosed = !!room.meta!.closed;
    if (isClosed && request.op !== 'sync') throw new CollabError(STOPPED, 410);
    switch (request.op) {
      case 'sync':
        return this.sync(room, member, request);
      case 'commit':
        return this.commit(room, member, request);
      case 'presence':
        return this.presence(room, member, request);
      case 'leave':
        this.sessions.leave(room.id, sessionId(request.session), member.uuid);
        return { ok: true };
      case 'members':
        return this.access.members(room, member);
    }
    if (member.role !== 'owner') throw new CollabError('Only the owner can manage who has access.', 403);
    return this.store.transaction(() => this.manage(room, request)) ?? { ok: true };
  }

  private manage(room: RoomRecords, request: CollabRequest): unknown {
    switch (request.op) {
      case 'invite':
        return this.access.invite(room, request);
      case 'invite-user':
        return this.access.inviteUser(room, request);
      case 'uninvite-user':
        return this.access.uninviteUser(room, request);
      case 'role':
        return this.access.setRole(room, request);
      case 'revoke-invites':
        return this.access.revokeInvites(room, request);
      case 'stop':
        return this.stop(room);
      default:
        throw new CollabError('Unknown operation.', 400);
    }
  }

  private room(id: unknown): RoomRecords {
    if (typeof id !== 'string' || !ROOM_ID_PATTERN.test(id))
      throw new CollabError('Invalid document id.', 400);
    return new RoomRecords(this.store, id);
  }

  /** Who asks: somebody whom the host knows, or a guest whom this room knows. */
  private callerOf(room: RoomRecords, person: RoomCall['person'], token: string): CollabUser | null {
    if (person) return { uuid: person.uuid, username: person.name };
    const guest = knownGuest(this.store, hashOf(token));
    const member = guest?.room === room.id && room.member(guest.uuid);
    return member ? { uuid: member.uuid, username: member.username, guest: true } : null;
  }

  private memberOf(id: unknown, person: RoomCall['person'], token: string) {
    const room = this.room(id);
    const caller = this.callerOf(room, person, token);
    if (!caller) throw new HostError(401, 'wrong_token', 'Sign in with Cirrane to continue.');
    if (!room.meta) throw new CollabError(GONE, 404);
    const member = room.member(caller.uuid);
    if (!member || member.role === 'removed' || (caller.guest && !this.access.isOpen(room)))
      throw new CollabError('You no longer have access to this document.', 403);
    return { room, member: member as ActiveMember };
  }

  private create({ room: id, name, state }: CollabRequest<'create'>, person: RoomCall['person']) {
    if (!person) throw new CollabError('Only the server owner can share documents here.', 403);
    const room = this.room(id);
    if (room.meta) throw new CollabError('This document is already shared.', 409);
    const { nodes, assets, comments } = checkedState(state);
    const owner = { uuid: person.uuid, username: person.name };
    const created = Date.now();
    this.store.transaction(() => {
      room.addAssets(assets);
      room.checkpoint = { seq: 0, nodes: [...nodes], comments };
      room.putMember({ ...owner, role: 'owner', joined: created });
      room.meta = { owner, name: String(name || 'Untitled').slice(0, 200), created };
    });
    return { room: room.id };
  }

  private join(
    request: CollabRequest<'join'>,
    person: RoomCall['person'],
    token: string,
  ): CollabAnswer<'join'> {
    const room = this.room(request.room);
    const { meta } = room;
    if (!meta) throw new CollabError(GONE, 404);
    if (meta.closed) throw new CollabError(STOPPED, 410);
    const caller = this.callerOf(room, person, token);
    const { member, secret } = this.store.transaction(() => this.access.admit(room, caller, request));
    const { uuid, username, guest, role, review } = member;
    const { seq, state } = this.states.loadForNewcomer(room);
    return {
      room: room.id,
      user: { uuid, username, ...(guest && { guest }) },
      ...(secret && { secret }),
      role,
      review: !!review,
      owner: meta.owner,
      name: meta.name,
      seq,
      state: serializeRoomState(state),
      serverTime: Date.now(),
    };
  }

  private sync(
    room: RoomRecords,
    { role, since: first = 0 }: ActiveMember,
    { since: given }: CollabRequest<'sync'>,
  ) {
    const since = Number.isInteger(given) && given >= 0 ? given : 0;
    const { head } = room;
    const now = { head, role, serverTime: Date.now(), ...(room.meta!.closed && { stopped: true }) };
    // Whoever is ahead has seen what a restored copy of the disk doesn't hold; what was before them is not for them.
    if (since > head || since < first || head - since > RESET_GAP)
      return { ...now, records: [], reset: true };
    const records: RoomRecord[] = [];
    let characters = 0;
    for (const record of room.changes(since + 1, Math.min(head, since + MAX_SYNC_RECORDS))) {
      records.push(record);
      const { assets = {}, ...edits } = record.batch;
      characters += assetsSize(Object.values(assets)) + JSON.stringify(edits).length;
      if (characters > MAX_SYNC_CHARACTERS) break;
    }
    // Heavy changes are forgotten sooner.
    if (since < head && records[0]?.seq !== since + 1) return { ...now, records: [], reset: true };
    return { ...now, records, more: since + records.length < head };
  }

  private commit(room: RoomRecords, member: ActiveMember, { session, batch }: CollabRequest<'commit'>) {
    const { uuid, username, guest, role } = member;
    if (!canCommentRole(role)) throw new CollabError('This document is view only for you.', 403);
    checkBatch(batch);
    const isEdit = !!batch.nodes?.length || !!Object.keys(batch.assets ?? {}).length;
    if (isEdit && !canEditRole(role))
      throw new CollabError('You can comment on this document but not edit it.', 403);
    if (guest && isMemoryShort())
      throw new CollabError('This document has become too large for changes of guests.', 413);
    const by = { uuid, username, ...(guest && { guest }) };
    const from = typeof session === 'string' ? session.slice(0, 100) : null;
    const record = this.store.transaction(() => this.keep(room, { batch, by, session: from }, role));
    if (typeof record === 'number') return { seq: record, duplicate: true };

    const { seq } = record;
    const isSmall = JSON.stringify(record).length <= MAX_TOLD;
    this.sessions.tell(room.id, { kind: 'committed', seq, ...(isSmall && { record }) });
    this.states.keepCheckpoint(room, this.store);
    if (batch.assets) this.states.dropOldPictures(room, this.store);
    return { seq };
  }

  /** Gives a change its number and keeps it, or answers the number that it has already. */
  private keep(room: RoomRecords, { batch, by, session }: Omit<RoomRecord, 'seq' | 'time'>, role: Role) {
    const known = room.numberOf(batch.id);
    if (known !== undefined) return known;
    const { state } = this.states.load(room);
    const { id, nodes } = batch;
    const back = this.states.broughtBack(room, batch);
    const assets = (batch.assets || Object.keys(back).length > 0) && { ...batch.assets, ...back };
    const comments = batch.comments && checkCommentOps(batch.comments, state.comments, by, role);
    const kept = { id, ...(nodes && { nodes }), ...(assets && { assets }), ...(comments && { comments }) };
    checkOutcome(state, kept);
    const record: RoomRecord = { seq: room.head + 1, batch: kept, by, session, time: Date.now() };
    room.append(record);
    return record;
  }

  private presence(room: RoomRecords, member: ActiveMember, request: CollabRequest<'presence'>) {
    this.sessions.show(room.id, sessionId(request.session), member, request.state);
    return { roster: this.sessions.roster(room.id), role: member.role, serverTime: Date.now() };
  }

  /** Members can still fetch what others had done before. */
  private stop(room: RoomRecords): void {
    room.meta = { ...room.meta!, closed: Date.now() };
    for (const { id } of room.invites()) room.removeInvite(id);
    for (const { username } of room.allNamed()) room.removeNamed(username);
    this.sessions.tell(room.id, { kind: 'access' });
  }
}

/** Whether the drawings take so much that whoever opens one needs what is left. What is no longer used is cleared first. */
function isMemoryShort(): boolean {
  const isShort = () => {
    const { used_heap_size: used, heap_size_limit: most } = getHeapStatistics();
    return used > most / 2;
  };
  if (!isShort()) return false;
  gc?.();
  return isShort();
}

/** Mends a drawing that is being shared as it would be mended in a file. */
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

/** What people may be told goes to the page as it is; what else went wrong is told where the host runs. */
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
