import type { LetterNames, NamedContent } from '../../core/document/letter-names';
import type { ChildEdit, EntryEdit } from '../../core/document/list-edits';
import type { Asset, Node } from '../../core/document/node';
import type { Role } from './roles';

/*
 * The data that page and host exchange about a shared document, which the host keeps in a room. Both import
 * these files, so they must not depend on either. Times are in milliseconds since 1970.
 */

/** Matches ids of rooms and sessions. */
export const ROOM_ID_PATTERN = /^[\w-]{1,100}$/;
/** Matches ids of batches, nodes and assets. */
export const BATCH_ID_PATTERN = /^[\w-]{1,120}$/;
/** Matches ids of comment threads and messages. */
export const COMMENT_ID_PATTERN = /^[\w-]{1,80}$/;

/** A user as the host knows them. Users can't choose another name for themselves. */
export interface CollabUser {
  uuid: string;
  username: string;
  /** Joined by a link to one room, under a name of their own choice. */
  guest?: true;
}

/** A whole shared document as JSON, without deleted nodes. */
export interface RoomState {
  nodes: Record<string, Node>;
  assets: Record<string, Asset>;
  comments: DocumentComments | null;
  /** Letter names by text id, for texts that were edited since the document was shared. */
  names?: Record<string, LetterNames>;
}

/** One shared change. */
export interface ChangeBatch {
  id: string;
  nodes?: NodeOp[];
  /** Only the assets that the change needs and the room doesn't have yet. */
  assets?: Record<string, Asset>;
  comments?: CommentOp[];
}

export type NodeOp = NodePut | NodeRemoval | NodeChange;

/** Creates a node or replaces its record. */
export interface NodePut {
  id: string;
  put: Node;
  /** The frame that has held the story of this text. Typing by others since then is taken over from it. */
  story?: string;
}

export interface NodeRemoval {
  id: string;
  del: true;
  /** The frame that takes over the story of a deleted one, with typing by others since then. */
  story?: string;
}

export interface NodeChange {
  id: string;
  /** Changed fields, never `id` or `children`. */
  set?: Record<string, unknown>;
  /** Removed fields. */
  unset?: string[];
  kids?: ChildEdit[];
  /**
   * Edits of the root's lists, such as the swatches, by field, so that two people can add to a list at once.
   */
  lists?: Record<string, EntryEdit[]>;
  /** Typing in a text. The difference is merged into the room's current text. */
  text?: TextEdit;
}

export interface TextEdit {
  was: NamedContent;
  now: NamedContent;
  /** The next frame of the story. It takes over the edit if somebody has deleted this frame. */
  next?: string;
}

/** A change as the room stores it. Numbers begin at 1 and have no gaps. */
export interface RoomRecord {
  seq: number;
  batch: ChangeBatch;
  by: CollabUser;
  session: string | null;
  time: number;
}

export const COMMENT_MAX_CHARS = 4000;

/** The comments of a document, shared or not. */
export interface DocumentComments {
  threads: Record<string, CommentThread>;
  [other: string]: unknown;
}

export interface CommentThread {
  id: string;
  created: number;
  author: CommentAuthor;
  anchor: CommentAnchor;
  resolved: boolean;
  resolvedBy?: CommentAuthor | null;
  resolvedAt?: number | null;
  deleted?: boolean;
  messages: Record<string, CommentMessage>;
}

export interface CommentMessage {
  id: string;
  author: CommentAuthor;
  text: string;
  created: number;
  edited?: number;
  deleted?: boolean;
}

/** The author of a comment. The id is `local` if nobody was signed in and the document wasn't shared. */
export interface CommentAuthor {
  id: string;
  name: string;
  guest?: true;
}

export interface CommentAnchor {
  x: number;
  y: number;
  /** The object that the thread is pinned to, with the pin's offset from the corner of its bounding box. */
  node?: string;
  dx?: number;
  dy?: number;
}

/** Creates a thread, or with `m` a message in it, unless it exists; or sets fields of an existing one. */
export type CommentOp =
  | { t: string; m?: undefined; create: Pick<CommentThread, 'created' | 'author' | 'anchor' | 'resolved'> }
  | { t: string; m: string; create: Pick<CommentMessage, 'author' | 'text' | 'created'> }
  | { t: string; m?: undefined; set: Partial<Pick<CommentThread, (typeof COMMENT_THREAD_FIELDS)[number]>> }
  | { t: string; m: string; set: Partial<Pick<CommentMessage, (typeof COMMENT_MESSAGE_FIELDS)[number]>> };

export const COMMENT_THREAD_FIELDS = ['anchor', 'resolved', 'resolvedBy', 'resolvedAt', 'deleted'] as const;
export const COMMENT_MESSAGE_FIELDS = ['text', 'edited', 'deleted'] as const;

/** What participants show to each other. */
export interface PresenceState {
  cursor?: { x: number; y: number };
  selection?: string[];
  /** The visible part of the document. */
  view?: { x: number; y: number; w: number; h: number };
  /** The session whose view this participant follows. */
  following?: string;
  /** The comment tool is active. */
  commenting?: true;
}

/** A live session of a room. */
export interface PresenceEntry extends CollabUser {
  session: string;
  role: Role;
  review: boolean;
  state: PresenceState;
}
