import { isRecord } from '../../base/is-record';
import { isFiniteNumber } from '../../base/numbers';
import {
  COMMENT_ID_PATTERN,
  COMMENT_MAX_CHARS,
  type CommentMessage,
  type CommentThread,
  type DocumentComments,
} from './records';

type Given = Record<string, unknown>;

/**
 * Returns the valid comments of a file, or of a drawing that is being shared. Returns the same record if all
 * are valid, and null if there are none.
 */
export function soundComments(given: unknown): DocumentComments | null {
  if (!isRecord(given)) return null;
  const threads = isRecord(given.threads) ? given.threads : {};
  const sound = soundEntries(threads, isThread, withSoundMessages);
  return sound === given.threads ? (given as DocumentComments) : { ...given, threads: sound };
}

/** Keeps the valid entries of a record, each changed by `mend`. */
function soundEntries<T extends object>(
  given: Given,
  isSound: (entry: unknown, id: string) => entry is T,
  mend: (entry: T) => T,
): Record<string, T> {
  const entries = Object.entries(given);
  const sound = entries.flatMap(([id, entry]) =>
    COMMENT_ID_PATTERN.test(id) && isSound(entry, id) ? [[id, mend(entry)] as const] : [],
  );
  const isSame = sound.length === entries.length && sound.every(([, entry], i) => entry === entries[i][1]);
  return isSame ? (given as Record<string, T>) : Object.fromEntries(sound);
}

function withSoundMessages(thread: CommentThread): CommentThread {
  const messages = soundEntries(thread.messages as unknown as Given, isMessage, message => message);
  return messages === thread.messages ? thread : { ...thread, messages };
}

function isThread(thread: unknown, id: string): thread is CommentThread {
  if (!isRecord(thread) || thread.id !== id || !isRecord(thread.messages)) return false;
  const { created, author, anchor, resolvedBy, resolvedAt } = thread;
  const isResolvedSoundly = isAuthor(resolvedBy) && isNumberOrNone(resolvedAt);
  return isFiniteNumber(created) && isAuthor(author) && isAnchor(anchor) && isResolvedSoundly;
}

function isMessage(message: unknown, id: string): message is CommentMessage {
  if (!isRecord(message) || message.id !== id) return false;
  const { created, author, text, edited } = message;
  const isShort = typeof text === 'string' && text.length <= COMMENT_MAX_CHARS;
  return isShort && isFiniteNumber(created) && isAuthor(author) && isNumberOrNone(edited);
}

/** An absent author stands for the owner of the document. */
const isAuthor = (author: unknown): boolean =>
  author == null || (isRecord(author) && typeof author.id === 'string' && typeof author.name === 'string');

function isAnchor(anchor: unknown): boolean {
  if (!isRecord(anchor)) return anchor == null;
  const { x, y, node, dx, dy } = anchor;
  return (node == null || typeof node === 'string') && [x, y, dx, dy].every(isNumberOrNone);
}

const isNumberOrNone = (value: unknown): boolean => value == null || isFiniteNumber(value);
