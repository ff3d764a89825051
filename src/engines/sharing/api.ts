import type { ChangeBatch, CollabUser, PresenceEntry, PresenceState, RoomRecord, RoomState } from './records';
import type { InviteRole, Role } from './roles';

/*
 * The protocol between a page and its host. The page posts one operation at a time as JSON to `/api`. The
 * header `X-Tessary-Token` identifies the user: by their token, or for a guest by the secret that the answer
 * to their first `join` contained. `X-Tessary-Page` is the build of the page. Failures have an error status
 * and a message.
 */

/**
 * Maximum size of a request in bytes. Large enough for every drawing that can be saved, and every asset in
 * it.
 */
export const MAX_BODY_BYTES = 140_000_000;
/** Maximum size of a guest's request in bytes. */
export const MAX_GUEST_BODY_BYTES = 17_000_000;
/** An answer to `sync` ends once its changes exceed this number of characters. */
export const MAX_SYNC_CHARACTERS = 16_000_000;
/** Maximum number of records in one answer to `sync`. */
export const MAX_SYNC_RECORDS = 200;
/** Pages that have missed more changes than this must join again. */
export const RESET_GAP = 1000;
/**
 * The status of all answers to a page of an older build than the host. Its changes wait until it is reloaded.
 */
export const OLD_PAGE = 426;
/** Maximum number of people in a room before it rejects further guests. */
export const MAX_PARTICIPANTS = 64;
/** The status of a `presence` request that is rejected because the room is full. */
export const ROOM_CROWDED = 429;
/** Milliseconds after its last request until a session counts as gone. */
export const PRESENCE_LIFETIME = 60_000;

export interface CollabOperations {
  /** Creates a room that the caller owns. */
  create: Operation<{ name: string; state: RoomState }, { room: string }>;
  /** Admits members, users invited by name, and anyone with an invitation. */
  join: Operation<{ invite?: string; guestName?: string }, JoinAnswer>;
  /** Returns the changes after number `since`. */
  sync: Operation<{ since: number }, SyncAnswer>;
  commit: Operation<{ session: string; batch: ChangeBatch }, { seq: number; duplicate?: true }>;
  /** Keeps the session in the roster and returns the roster. */
  presence: Operation<
    { session: string; state: PresenceState },
    { roster: PresenceEntry[]; role: Role; serverTime: number }
  >;
  leave: Operation<{ session: string }, Done>;
  members: Operation<object, MembersAnswer>;

  /**
   * Only the owner may call this and the following operations. The token of an invitation appears in its link
   * and is stored nowhere else.
   */
  invite: Operation<{ role?: InviteRole; review?: boolean }, { token: string; expires: number }>;
  /**
   * Invites a user by name. `member` tells whether they are or were a member, `known` whether the host has
   * such a user. If not, the invitation waits for them.
   */
  'invite-user': Operation<
    { username: string; role?: InviteRole },
    { ok: true; member: boolean; known: boolean }
  >;
  'uninvite-user': Operation<{ username: string }, Done>;
  role: Operation<{ uuid: string; role: InviteRole | 'removed' }, Done>;
  /** Revokes all invitations, together with the access of the guests who used them. */
  'revoke-invites': Operation<object, Done>;
  /** Stops sharing: no more changes are accepted, but members can still fetch earlier ones. */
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
  /** The user as the host knows them. Their comments and presence have this name. */
  user: CollabUser;
  /** The token that a guest uses from now on, for this room only. Sent once. */
  secret?: string;
  role: Role;
  review: boolean;
  owner: CollabUser;
  name: string;
  /** The number of the last change included in `state`. */
  seq: number;
  state: RoomState;
  serverTime: number;
}

export interface SyncAnswer {
  /** The number of the newest change in the room. */
  head: number;
  role: Role;
  serverTime: number;
  records: RoomRecord[];
  /** There are more changes after these. */
  more?: boolean;
  /** The caller has missed too many changes and must join again. */
  reset?: true;
  /** Sharing has ended. Without `more`, the caller has all changes and leaves the room. */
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
  role: InviteRole;
  review: boolean;
  created: number;
  expires: number;
}

export interface MembersAnswer {
  members: MemberSummary[];
  owner: CollabUser;
  /** Only sent to the owner. */
  named?: NamedInvite[];
  invites?: InvitationSummary[];
}

/**
 * A room is a group of WebSockets at `/api/room?room=…&session=…&page=…`, opened with the protocols `tessary`
 * and the token. Pages send their presence, which the host passes on. The host also announces changes, so
 * pages don't have to poll.
 */
export type PageMessage = { kind: 'presence'; state: PresenceState };

export type RoomMessage =
  /** Participants who moved or joined, with the names that the host knows them by. */
  | { kind: 'presence'; entries: PresenceEntry[] }
  | { kind: 'left'; session: string }
  /**
   * There is a new change with this number. Small changes are included, so that pages needn't request them.
   */
  | { kind: 'committed'; seq: number; record?: RoomRecord }
  /** The recipient's role or access changed, or sharing stopped. `sync` returns the current state. */
  | { kind: 'access' };
