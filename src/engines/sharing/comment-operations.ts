import { deepEqual } from '../../base/equal';
import { newId } from '../../core/document/ids';
import type { Rect } from '../../core/geometry/types';
import {
  COMMENT_MAX_CHARS,
  COMMENT_MESSAGE_FIELDS,
  COMMENT_THREAD_FIELDS,
  type CommentAnchor,
  type CommentAuthor,
  type CommentMessage,
  type CommentOp,
  type CommentThread,
  type DocumentComments,
} from './records';

/** Applies changes to comments. Returns the same object if they only concern missing threads or messages. */
export function applyCommentOps(
  comments: DocumentComments | null,
  ops: readonly CommentOp[],
): DocumentComments | null {
  const threads = new Map(Object.entries(comments?.threads ?? {}));
  const changed = new Set<string>();
  /**
   * The messages of changed threads. Each thread is copied once, since a copy for every change would be slow.
   */
  const said = new Map<string, Map<string, CommentMessage>>();
  const messagesIn = (id: string, thread: CommentThread) => {
    const messages = said.get(id) ?? new Map(Object.entries(thread.messages));
    said.set(id, messages);
    return messages;
  };
  for (const op of ops) {
    const thread = threads.get(op.t);
    if (op.m === undefined) {
      const next = changedThread(thread, op);
      if (!next || next === thread) continue;
      threads.set(op.t, next);
      // People who join later must not receive the messages of a deleted thread.
      if (next.deleted) messagesIn(op.t, next).clear();
    } else {
      const messages = thread && messagesIn(op.t, thread);
      const message = messages?.get(op.m);
      const next = messages && changedMessage(message, op);
      if (!next || next === message) continue;
      messages.set(op.m, next);
    }
    changed.add(op.t);
  }
  if (!changed.size) return comments;
  for (const id of changed) {
    const messages = said.get(id);
    if (messages) threads.set(id, { ...threads.get(id)!, messages: Object.fromEntries(messages) });
  }
  return { ...comments, threads: Object.fromEntries(threads) };
}

function changedThread(
  thread: CommentThread | undefined,
  op: CommentOp & { m?: undefined },
): CommentThread | undefined {
  if ('create' in op) return thread ?? { ...op.create, id: op.t, messages: {} };
  return thread && { ...thread, ...picked(op.set, COMMENT_THREAD_FIELDS) };
}

function changedMessage(
  message: CommentMessage | undefined,
  op: CommentOp & { m: string },
): CommentMessage | undefined {
  if ('create' in op) return message ?? { ...op.create, id: op.m };
  return message && { ...message, ...picked(op.set, COMMENT_MESSAGE_FIELDS) };
}

function picked<T extends object, K extends keyof T>(record: T, names: readonly K[]): Pick<T, K> {
  const entries = names.filter(name => Object.hasOwn(record, name)).map(name => [name, record[name]]);
  return Object.fromEntries(entries) as Pick<T, K>;
}

/** Returns a new id for a thread (`ct`) or a message (`cm`). */
export function commentId(prefix: 'ct' | 'cm'): string {
  const random = Math.random().toString(36).slice(2, 6);
  return (newId(prefix) + random).replace(/[^\w-]/g, '');
}

/** Returns the operations that turn the comments `before` into those of `now`. */
export function diffComments(before: DocumentComments | null, now: DocumentComments | null): CommentOp[] {
  const threads = new Map(commentThreads(before).map(thread => [thread.id, thread]));
  return commentThreads(now).flatMap(thread => {
    const { id: t, created, author, anchor } = thread;
    const old = threads.get(t);
    const create = { created, author, anchor, resolved: false };
    const set = changedFields(old ?? create, thread, COMMENT_THREAD_FIELDS);
    const messages = new Map(Object.entries(old?.messages ?? {}));
    return [
      ...(old ? [] : [{ t, create }]),
      ...(set ? [{ t, set }] : []),
      ...Object.values(thread.messages).flatMap(message => diffMessage(t, messages.get(message.id), message)),
    ];
  });
}

function diffMessage(t: string, old: CommentMessage | undefined, now: CommentMessage): CommentOp[] {
  const { id: m, author, text, created } = now;
  const set = changedFields(old ?? { text }, now, COMMENT_MESSAGE_FIELDS);
  return [...(old ? [] : replyOps(t, m, author, text, created)), ...(set ? [{ t, m, set }] : [])];
}

function changedFields<T extends object, K extends keyof T>(old: Partial<T>, now: T, names: readonly K[]) {
  const changed = names.filter(name => now[name] !== undefined && !deepEqual(old[name], now[name]));
  return changed.length ? picked(now, changed) : null;
}

const shortened = (text: string) => text.slice(0, COMMENT_MAX_CHARS);

export function newThreadOps(
  t: string,
  m: string,
  author: CommentAuthor,
  text: string,
  anchor: CommentAnchor,
): CommentOp[] {
  const now = Date.now();
  const thread: CommentOp = { t, create: { created: now, author, anchor, resolved: false } };
  return [thread, ...replyOps(t, m, author, text, now)];
}

export function replyOps(
  t: string,
  m: string,
  author: CommentAuthor,
  text: string,
  now = Date.now(),
): CommentOp[] {
  return [{ t, m, create: { author, text: shortened(text), created: now } }];
}

export function editMessageOps(t: string, m: string, text: string): CommentOp[] {
  return [{ t, m, set: { text: shortened(text), edited: Date.now() } }];
}

export function deleteMessageOps(t: string, m: string): CommentOp[] {
  return [{ t, m, set: { deleted: true, text: '' } }];
}

export function resolveThreadOps(t: string, resolved: boolean, author: CommentAuthor): CommentOp[] {
  const by = resolved
    ? { resolvedBy: author, resolvedAt: Date.now() }
    : { resolvedBy: null, resolvedAt: null };
  return [{ t, set: { resolved, ...by } }];
}

export function deleteThreadOps(t: string): CommentOp[] {
  return [{ t, set: { deleted: true } }];
}

function commentThreads(comments: DocumentComments | null | undefined): CommentThread[] {
  return Object.values(comments?.threads ?? {});
}

const byAge = (a: { created: number; id: string }, b: { created: number; id: string }): number =>
  a.created - b.created || (a.id < b.id ? -1 : 1);

export function threadMessages(thread: CommentThread): CommentMessage[] {
  return Object.values(thread.messages).sort(byAge);
}

/** Returns the visible threads in the order of their numbers. */
export function visibleThreads(comments: DocumentComments | null | undefined): CommentThread[] {
  const isVisible = ({ deleted, messages }: CommentThread) =>
    !deleted && Object.values(messages).some(message => !message.deleted);
  return commentThreads(comments).filter(isVisible).sort(byAge);
}

/**
 * Returns the position of a thread's pin. It keeps its offset from the corner of the object that it is pinned
 * to, or its last position if the object is deleted.
 */
export function threadPinPosition(
  { anchor }: Pick<CommentThread, 'anchor'>,
  boundsOf: (id: string) => Rect | null | undefined,
): { x: number; y: number; attached: boolean } {
  const { x = 0, y = 0, node, dx = 0, dy = 0 } = anchor ?? {};
  const bounds = node ? boundsOf(node) : null;
  return bounds ? { x: bounds.x + dx, y: bounds.y + dy, attached: true } : { x, y, attached: false };
}

/** Assigns comments that were written before signing in to the person who shares the document. */
export function assignLocalAuthor(
  comments: DocumentComments | null,
  author: CommentAuthor,
): DocumentComments | null {
  if (!comments?.threads) return comments;
  const signed = <T extends { author?: CommentAuthor }>(record: T): T =>
    !record.author || record.author.id === 'local' ? { ...record, author } : record;
  const mapped = <T>(records: Record<string, T>, change: (record: T) => T): Record<string, T> =>
    Object.fromEntries(Object.entries(records ?? {}).map(([id, record]) => [id, change(record)]));
  const threads = mapped(comments.threads, thread => ({
    ...signed(thread),
    messages: mapped(thread.messages, signed),
  }));
  return { ...comments, threads };
}
