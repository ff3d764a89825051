import { fnv1aHex } from '../../base/hash';
import type { FileBinding } from '../../core/editor/editor-types';

/** Returns the key for the versions of a document. A file that was moved or renamed gets a new one. */
export function versionKey(file: FileBinding | null | undefined, documentName = ''): string {
  if (file?.kind === 'cirrane' && file.path) return fnv1aHex(`cirrane:${file.path}`);
  if (file?.kind === 'local' && file.handleId) return fnv1aHex(`local:${file.handleId}`);
  if (file?.kind === 'shared' && file.room) return fnv1aHex(`room:${file.room}`);
  return fnv1aHex(`name:${file?.name || documentName}`);
}
