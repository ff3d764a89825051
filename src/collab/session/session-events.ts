import type { CollabUser, CommentOp } from '../../engines/sharing/records';
import type { Role } from '../../engines/sharing/roles';
import type { LiveRoomState } from '../../engines/sharing/room-state';

export type SessionStatus = 'connecting' | 'live' | 'offline' | 'ended';

/** What a `CollabSession` tells of itself. */
export interface SessionEvents {
  status: SessionStatus;
  /** How many changes aren't confirmed yet. */
  pending: number;
  role: { role: Role; old: Role };
  presence: undefined;
  /** A change was refused and undone; with edits, the document as it was with them. */
  rejected: { error: Error; state: LiveRoomState | null };
  /** The room takes no more edits of this user. The document as it is with those that it didn't take, before they are undone. */
  locked: LiveRoomState;
  ended: { kind: 'closed' | 'removed'; message: string };
  /** The page has to be reloaded, as the message says. */
  outdated: string;
  closed: undefined;
  'remote-comments': { ops: readonly CommentOp[]; by: CollabUser };
}
