import type { ChangeBatch, CollabUser, PresenceEntry, PresenceState, RoomRecord, RoomState } from './records';
import type { InviteRole, Role } from './roles';

/*
 * A page posts one operation at a time to `/api` of its host, as JSON, and shows who it is in the header
 * `X-Tessary-Token`: the token of a person whom the host knows, or the lasting secret of a guest, which the answer to
 * their first `join` gave them. `X-Tessary-Page` says of which build it is. Failures are another status and a message.
 */

/** Bytes of a request: whatever drawing a file can hold can be shared, and whatever is put into one. */
export const MAX_BODY_BYTES = 140_000_000;
/** Bytes of a request of somebody who came by a link. */
export const MAX_GUEST_BODY_BYTES = 17_000_000;
/** Characters of changes after which an answer to `sync` ends. */
export const MAX_SYNC_CHARACTERS = 16_000_000;
/** Records in one answer to `sync`. */
export const MAX_SYNC_RECORDS = 200;
/** Whoever is further behind joins again. */
export const RESET_GAP = 1000;
/** The status of all answers to a page that was open before the host was updated. Its work waits until it is reloaded. */
export const OLD_PAGE = 426;
/** People in a room at once, beyond whom it takes no further guests. */
export const MAX_PARTICIPANTS = 64;
/** The status of a `presence` for which there is no place among these. */
export const ROOM_CROWDED = 429;
/** How long a session counts as live without being heard of, in milliseconds. */
export const PRESENCE_LIFETIME = 60_000;

export interface CollabOperations {
  /** Makes a room of the caller's own. */
  create: Operation<{ name: string; state: RoomState }, { room: string }>;
  /** Lets in members, whoever was invited by name, and whoever brings an invitation. */
  join: Operation<{ invite?: string; guestName?: string }, JoinAnswer>;
  /** What happened after `since`. */
  sync: Operation<{ since: number }, SyncAnswer>;
  commit: Operation<{ session: string; batch: ChangeBatch }, { seq: number; duplicate?: true }>;
  /** Keeps the session in the roster, and answers that. */
  presence: Operation<
    { session: string; state: PresenceState },
    { roster: PresenceEntry[]; role: Role; serverTime: number }
  >;
  leave: Operation<{ session: string }, Done>;
  members: Operation<object, MembersAnswer>;

  /** All others are the owner's alone. The token of an invitation stands in a link and is kept nowhere else. */
  invite: Operation<{ role?: InviteRole; review?: boolean }, { token: string; id: string; expires: number }>;
  /**
   * `member` tells whether that person is one, or was; `known`, whether the host knows anybody by that name yet. Until it
   * does, the invitation waits.
   */
  'invite-user': Operation<
    { username: string; role?: InviteRole },
    { ok: true; member: boolean; known: boolean }
  >;
  'uninvite-user': Operation<{ username: string }, Done>;
  role: Operation<{ uuid: string; role: InviteRole | 'removed' }, Done>;
  /** Withdraws one invitation, or all, and with it the access of the guests who came by it. */
  'revoke-invites': Operation<{ id?: string }, Done>;
  /** Ends sharing: nothing more is taken, and members can still fetch what others had done before. */
  stop: Operation<object, Done>;
}

interface Operation<Request, Answer> {
  request: Request;
  answer: Answer;
}

interface Done {
  ok: true;
}

export type CollabRequest<Op extends keyof CollabOperations = keyof CollabOperations> = Op extends Op
  ? { op: Op; room: string } & CollabOperations[Op]['request']
  : never;

export type CollabAnswer<Op extends keyof CollabOperations> = CollabOperations[Op]['answer'];

export interface JoinAnswer {
  room: string;
  /** Who the host takes the caller for; comments and presence bear this name. */
  user: CollabUser;
  /** What a guest shows as their token from now on, in this room alone; told once. */
  secret?: string;
  role: Role;
  review: boolean;
  owner: CollabUser;
  name: string;
  /** The number of the last change in `state`. */
  seq: number;
  state: RoomState;
  serverTime: number;
}

export interface SyncAnswer {
  /** The number of the room's newest change. */
  head: number;
  role: Role;
  serverTime: number;
  records: RoomRecord[];
  /** There are more after these. */
  more?: boolean;
  /** The caller is too far behind and has to join again. */
  reset?: true;
  /** Sharing has ended. When there is no `more`, the caller has everything and parts from the room. */
  stopped?: true;
}

export interface MemberSummary extends CollabUser {
  role: Role;
  review?: true;
}

export interface NamedInvite {
  username: string;
  role: InviteRole;
  /** The owner's id. */
  by: string;
  created: number;
}

export interface InvitationSummary {
  id: string;
  role: InviteRole;
  review: boolean;
  created: number;
  expires: number;
  /** How many guests came by it. */
  guests: number;
}

export interface MembersAnswer {
  members: MemberSummary[];
  owner: CollabUser;
  /** Both only for the owner. */
  named?: NamedInvite[];
  invites?: InvitationSummary[];
}

/**
 * A room is a group of web sockets at `/api/room?room=…&session=…&page=…`, opened with the protocols `tessary` and the token.
 * Pages send their presence; the host passes it on, and tells at once of changes, so that nobody has to ask in vain.
 */
export type PageMessage = { kind: 'presence'; state: PresenceState };

export type RoomMessage =
  /** Who has moved, or come, as the host knows them. */
  | { kind: 'presence'; entries: PresenceEntry[] }
  | { kind: 'left'; session: string }
  /** There is a change of this number; a small one comes along, so that nobody has to ask. */
  | { kind: 'committed'; seq: number; record?: RoomRecord }
  /** Roles, access or sharing changed for whoever gets this: `sync` tells what holds now. */
  | { kind: 'access' };
