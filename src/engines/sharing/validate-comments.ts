import { isRecord } from '../../base/is-record';
import { isFiniteNumber } from '../../base/numbers';
import { CollabError } from './collab-error';
import { applyCommentOps } from './comment-operations';
import {
  COMMENT_ID_PATTERN,
  COMMENT_MAX_CHARS,
  COMMENT_MESSAGE_FIELDS,
  COMMENT_THREAD_FIELDS,
  type CollabUser,
  type CommentAnchor,
  type CommentAuthor,
  type CommentOp,
  type DocumentComments,
} from './records';
import { canCommentRole, canEditRole, type Role } from './roles';

const MAX_THREADS = 1000;
const MAX_MESSAGES = 200;
/** Maximum number of characters of all comments in a document. Everybody downloads them with it. */
const MAX_CHARACTERS = 5_000_000;

type Given = Record<string, unknown>;

/** The authors of a thread and its messages. */
interface KnownThread {
  author?: string;
  messages: Map<string, string | undefined>;
}

/**
 * Checks a user's changes of comments and returns them as they are stored: signed with the user's name on the
 * host, and without unknown fields. Changes without an effect are left out. Throws for changes that the user
 * may not make.
 */
export function validateCommentOps(
  ops: readonly unknown[],
  comments: DocumentComments | null,
  caller: CollabUser,
  role: Role,
): CommentOp[] {
  need(canCommentRole(role), 403, 'You cannot comment on this document.');
  const check = new CommentCheck(comments, caller, canEditRole(role));
  const checked = ops.map(op => check.checked(op)).filter(op => op !== null);
  const size = sizeOf(applyCommentOps(comments, checked));
  // Changes that make the comments shorter are accepted even above the limit.
  need(size <= MAX_CHARACTERS || size < sizeOf(comments), 422, 'This document has too many comments.');
  return checked;
}

const sizeOf = (comments: DocumentComments | null) => JSON.stringify(comments).length;

class CommentCheck {
  private readonly threads = new Map<string, KnownThread>();
  private readonly caller: CollabUser;
  private readonly canEdit: boolean;
  private readonly signature: CommentAuthor;

  constructor(comments: DocumentComments | null, caller: CollabUser, canEdit: boolean) {
    for (const [id, { author, messages = {} }] of Object.entries(comments?.threads ?? {})) {
      const authors = Object.entries(messages).map(([m, message]) => [m, message.author?.id] as const);
      this.threads.set(id, { author: author?.id, messages: new Map(authors) });
    }
    this.caller = caller;
    this.canEdit = canEdit;
    this.signature = { id: caller.uuid, name: caller.username, ...(caller.guest && { guest: true }) };
  }

  /** Checks a change, taking the earlier ones in the same batch into account. */
  checked(op: unknown): CommentOp | null {
    need(isRecord(op) && isId(op.t) && (op.m === undefined || isId(op.m)), 400, 'Invalid comment.');
    const { t, m, create, set } = op as { t: string; m?: string; create?: unknown; set?: unknown };
    need((create === undefined) !== (set === undefined), 400, 'Invalid comment.');
    const fields = create ?? set;
    need(isRecord(fields), 400, 'Invalid comment.');
    const thread = this.threads.get(t);
    if (m === undefined) {
      if (create !== undefined) return thread ? null : this.newThread(t, fields);
      return thread ? { t, set: this.threadChange(thread, fields) } : null;
    }
    if (!thread) return null;
    if (create === undefined)
      return thread.messages.has(m)
        ? { t, m, set: this.messageChange(thread.messages.get(m), fields) }
        : null;
    return thread.messages.has(m) ? null : this.newMessage(t, m, thread, fields);
  }

  private newThread(t: string, { created, author, anchor }: Given): CommentOp {
    need(this.threads.size < MAX_THREADS, 422, 'This document has too many comments.');
    this.needOwn(author, 'Comments can only be written as yourself.');
    this.threads.set(t, { author: this.caller.uuid, messages: new Map() });
    const create = { created: soundTime(created), author: this.signature, anchor: soundAnchor(anchor) };
    return { t, create: { ...create, resolved: false } };
  }

  private newMessage(t: string, m: string, { messages }: KnownThread, given: Given): CommentOp {
    this.needOwn(given.author, 'Comments can only be written as yourself.');
    const text = soundText(given.text);
    need(messages.size < MAX_MESSAGES, 422, 'This discussion has too many replies.');
    messages.set(m, this.caller.uuid);
    return { t, m, create: { author: this.signature, text, created: soundTime(given.created) } };
  }

  private threadChange(thread: KnownThread, given: Given) {
    const set = changedFields(given, COMMENT_THREAD_FIELDS);
    const mayChange = this.canEdit || thread.author === this.caller.uuid;
    const { resolved, resolvedBy, resolvedAt, deleted } = set;
    if (set.anchor !== undefined) {
      set.anchor = soundAnchor(set.anchor);
      need(mayChange, 403, 'Only its author or an editor can move this comment.');
    }
    if (deleted !== undefined) need(mayChange, 403, 'Only its author or an editor can delete this comment.');
    if (resolvedBy != null) {
      this.needOwn(resolvedBy, 'Comments can only be resolved as yourself.');
      set.resolvedBy = this.signature;
    }
    const isSound =
      isFlagOrAbsent(resolved) &&
      isFlagOrAbsent(deleted) &&
      (resolvedAt == null || isFiniteNumber(resolvedAt));
    need(isSound, 400, 'Invalid comment change.');
    return set;
  }

  private messageChange(author: string | undefined, given: Given) {
    need(author === this.caller.uuid, 403, 'You can only change your own comments.');
    const set = changedFields(given, COMMENT_MESSAGE_FIELDS);
    if (set.text !== undefined) soundText(set.text);
    const isSound = isFlagOrAbsent(set.deleted) && (set.edited === undefined || isFiniteNumber(set.edited));
    need(isSound, 400, 'Invalid comment change.');
    return set;
  }

  private needOwn(author: unknown, message: string): void {
    need(isRecord(author) && author.id === this.caller.uuid, 403, message);
  }
}

/** Returns a copy, so that signing it doesn't change the request. */
function changedFields(given: Given, allowed: readonly string[]): Given {
  need(
    Object.keys(given).every(name => allowed.includes(name)),
    400,
    'Invalid comment change.',
  );
  return { ...given };
}

function soundAnchor(given: unknown): CommentAnchor {
  const isPlace = isRecord(given) && isFiniteNumber(given.x) && isFiniteNumber(given.y);
  need(isPlace && isNodeIdOrAbsent(given.node), 400, 'Invalid comment position.');
  const anchor = { x: given.x, y: given.y } as CommentAnchor;
  if (given.node === undefined) return anchor;
  anchor.node = given.node as string;
  for (const name of ['dx', 'dy'] as const) {
    const value = given[name];
    if (isFiniteNumber(value)) anchor[name] = value;
  }
  return anchor;
}

function soundText(text: unknown): string {
  const isShort = typeof text === 'string' && text.length <= COMMENT_MAX_CHARS;
  need(isShort, 422, 'Comments are limited to 4,000 characters.');
  return text;
}

const soundTime = (time: unknown): number => (isFiniteNumber(time) ? time : Date.now());

const isId = (value: unknown): value is string => typeof value === 'string' && COMMENT_ID_PATTERN.test(value);

const isNodeIdOrAbsent = (value: unknown): boolean =>
  value === undefined || (typeof value === 'string' && value.length <= 120);

const isFlagOrAbsent = (value: unknown): boolean => value === undefined || typeof value === 'boolean';

function need(holds: boolean, status: number, message: string): asserts holds {
  if (!holds) throw new CollabError(message, status);
}
