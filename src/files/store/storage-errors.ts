import { MISSING_PART } from '../../base/load-once';
import { FileFormatError } from '../format/file-format-error';

/** Browsers' messages for a module that couldn't be loaded. */
const MISSING_MODULE = /dynamically imported module|importing a module script|unable to preload/i;

/** Error code for requests that fail because the host can't be reached. */
export const HOST_AWAY = 'host_away';

export type StorageErrorKind = 'format' | 'offline' | 'quota' | 'permission' | 'missing' | 'other';

/** Explains a storage error to the user. */
export interface StorageFailure {
  kind: StorageErrorKind;
  /** A full sentence. */
  message: string;
  /** Trying again may help. */
  transient: boolean;
}

interface ErrorParts {
  code?: unknown;
  status?: unknown;
  name?: unknown;
  message?: unknown;
  error?: { code?: unknown; message?: unknown };
}

/** Returns the message of an error, whatever form the storage service uses. */
export function errorMessageOf(error: unknown): string {
  if (typeof error === 'string') return error;
  const { message, error: inner } = partsOf(error);
  const text = String(message || inner?.message || '');
  return MISSING_MODULE.test(text) ? MISSING_PART : text;
}

export function isNotFoundError(error: unknown): boolean {
  return (
    /^(?:subject_does_not_exist|not_found|dest_does_not_exist)$/.test(codeOf(error)) ||
    partsOf(error).status === 404 ||
    partsOf(error).name === 'NotFoundError' ||
    /does not exist|not found|no such/i.test(errorMessageOf(error))
  );
}

/** Classifies a storage error and explains it in a sentence. */
export function classifyStorageError(error: unknown): StorageFailure {
  const { status, name } = partsOf(error);
  const message = errorMessageOf(error);
  const text = `${codeOf(error)} ${message}`;
  const failure = (kind: StorageErrorKind, sentence: string, transient = false): StorageFailure => ({
    kind,
    message: sentence,
    transient,
  });

  if (error instanceof FileFormatError) return failure('format', message);
  if (codeOf(error) === HOST_AWAY) return failure('offline', message, true);
  const disconnected = () =>
    failure(
      'offline',
      'You appear to be offline or the connection dropped. Check your connection and try again.',
      true,
    );
  const isNetwork = /network|failed to fetch|offline|timeout|time out|timedout|timed out|ECONN|socket/i.test(
    message,
  );
  if (name === 'NetworkError' || isNetwork) return disconnected();
  if (
    name === 'QuotaExceededError' ||
    /quota|storage_limit|storage limit|insufficient|no space|disk full|exceed/i.test(text)
  )
    return failure(
      'quota',
      'Your storage is full. Free up space (empty the Trash or delete files you no longer need), then try again.',
    );
  if (
    name === 'NotAllowedError' ||
    status === 401 ||
    status === 403 ||
    /permission|forbidden|not allowed|access denied|unauthori[sz]ed|401|403/i.test(text)
  )
    return failure(
      'permission',
      'Tessary is not allowed to write to this location. Choose another location with Save As.',
    );
  if (isNotFoundError(error))
    return failure('missing', 'The file or its folder no longer exists. It may have been moved or deleted.');
  // Errors with a code come from storage on this device, which works without a connection.
  if (navigator.onLine === false && !codeOf(error)) return disconnected();
  return failure(
    'other',
    message
      ? `The storage service reported: ${message}`
      : 'Something went wrong while talking to the storage service.',
    true,
  );
}

function codeOf(error: unknown): string {
  const { code, error: inner } = partsOf(error);
  return String(code || inner?.code || '');
}

const partsOf = (error: unknown): ErrorParts =>
  typeof error === 'object' && error !== null ? (error as ErrorParts) : {};
