import type { LetterNames, NamedContent } from '../../core/document/letter-names';
import type { EntryEdit, KidEdit } from '../../core/document/list-edits';
import type { Asset, Node } from '../../core/document/node';
import type { Role } from './roles';

/*
 * What page and host tell each other about a shared document, which lives in a room of the host. Both are built from
 * these files, so nothing here may need a page or the host. Times are milliseconds since 1970.
 */

/** Rooms and sessions. */
export const ROOM_ID_PATTERN = /^[\w-]{1,100}$/;
/** Batches, nodes and assets. */
export const BATCH_ID_PATTERN = /^[\w-]{1,120}$/;
/** Threads and messages of comments. */
export const COMMENT_ID_PATTERN = /^[\w-]{1,80}$/;

/** Somebody as the host knows them; nobody can give a name other than their own. */
export interface CollabUser {
  uuid: string;
  username: string;
  /** Came by a link to one room, under a name that they typed themselves. */
  guest?: true;
}

/** A whole shared document as JSON; deleted nodes are absent. */
export interface RoomState {
  nodes: Record<string, Node>;
  assets: Record<string, Asset>;
  comments: DocumentComments | null;
  /** Of texts in which people have written since the document is shared, by their ids. */
  names?: Record<string, LetterNames>;
}

/** One shared change. */
export interface ChangeBatch {
  id: string;
  nodes?: NodeOp[];
  /** Only those that the change needs and the room doesn't have yet. */
  assets?: Record<string, Asset>;
  comments?: CommentOp[];
}

export type NodeOp = NodePut | NodeRemoval | NodeChange;

/** Creates the node or replaces its record. */
export interface NodePut {
  id: string;
  put: Node;
  /** The frame that has held the story of a text: with it comes what others have typed by then. */
  story?: string;
}

export interface NodeRemoval {
  id: string;
  del: true;
  /** The frame in which the story of a text goes on: with it what others have typed by then. */
  story?: string;
}

export interface NodeChange {
  id: string;
  /** Changed fields, never `id` or `children`. */
  set?: Record<string, unknown>;
  /** Fields that the record no longer has. */
  unset?: string[];
  kids?: KidEdit[];
  /** Edits of the root's lists, such as the swatches, by field: two people may add to one at once. */
  lists?: Record<string, EntryEdit[]>;
  /** Typing in a text: the difference is made to the text that the room then has. */
  text?: TextEdit;
}

export interface TextEdit {
  was: NamedContent;
  now: NamedContent;
  /** The data set that was shown by then, where it had filled the text: what was typed is a correction of that one. */
  dataSet?: string;
  /** The next frame of the story, in which that goes on when somebody deletes this one. */
  next?: string;
}

/** A change as the room keeps it. Numbers begin at 1 and leave no holes. */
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

/** `local` is the id of whoever wrote in a document that wasn't shared, while nobody was signed in. */
export interface CommentAuthor {
  id: string;
  name: string;
  guest?: true;
}

export interface CommentAnchor {
  x: number;
  y: number;
  /** The object that it is pinned to, with the point's way from the corner of its bounds at that time. */
  node?: string;
  dx?: number;
  dy?: number;
}

/** Creates a thread, or with `m` a message in it, unless that is there; or sets fields of it, if it is. */
export type CommentOp =
  | { t: string; m?: undefined; create: Pick<CommentThread, 'created' | 'author' | 'anchor' | 'resolved'> }
  | { t: string; m: string; create: Pick<CommentMessage, 'author' | 'text' | 'created'> }
  | { t: string; m?: undefined; set: Partial<Pick<CommentThread, (typeof COMMENT_THREAD_FIELDS)[number]>> }
  | { t: string; m: string; set: Partial<Pick<CommentMessage, (typeof COMMENT_MESSAGE_FIELDS)[number]>> };

export const COMMENT_THREAD_FIELDS = ['anchor', 'resolved', 'resolvedBy', 'resolvedAt', 'deleted'] as const;
export const COMMENT_MESSAGE_FIELDS = ['text', 'edited', 'deleted'] as const;

/** What a participant shows the others. */
export interface PresenceState {
  cursor?: { x: number; y: number };
  selection?: string[];
  /** The visible part of the document. */
  view?: { x: number; y: number; w: number; h: number };
  /** The session whose view this one follows. */
  following?: string;
  /** The comment tool is in hand. */
  commenting?: true;
}

/** A live session of a room. */
export interface PresenceEntry extends CollabUser {
  session: string;
  role: Role;
  review: boolean;
  state: PresenceState;
}
