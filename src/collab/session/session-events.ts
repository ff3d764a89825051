import type { CollabUser, CommentOp } from '../../engines/sharing/records';
import type { Role } from '../../engines/sharing/roles';
import type { LiveRoomState } from '../../engines/sharing/room-state';

export type SessionStatus = 'connecting' | 'live' | 'offline' | 'ended';

/** The events of a `CollabSession`. */
export interface SessionEvents {
  status: SessionStatus;
  /** The number of unconfirmed changes. */
  pending: number;
  role: { role: Role; old: Role };
  presence: undefined;
  /** A change was refused and undone. If it had edits, `state` is the document with them. */
  rejected: { error: Error; state: LiveRoomState | null };
  /** The room accepts no more edits from this user. Has the document before its pending edits are undone. */
  locked: LiveRoomState;
  ended: { kind: 'closed' | 'removed'; message: string };
  /** The page must be reloaded. The value is the message to show. */
  outdated: string;
  closed: undefined;
  'remote-comments': { ops: readonly CommentOp[]; by: CollabUser };
}
