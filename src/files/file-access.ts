import { UserError } from '../base/user-error';
import type { FileBinding } from '../core/editor/editor-types';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { baseName, DOCUMENT_EXTENSION, withExtension } from './format/file-names';
import { handToDevice } from './hand-to-device';
import { picked } from './picker-result';
import { replaceContent } from './store/file-handles';
import { toMilliseconds } from './store/storage-backend';

const RELEASE_AFTER = 60_000;

/** Whether the binding names a file that holds the document, and can be read and written. */
export function isOwnFile({ kind, path, handle }: FileBinding): boolean {
  return (kind === 'cirrane' && !!path) || (kind === 'local' && !!handle);
}

/** Reads a document's file, which is in the user's cloud or on this computer. */
export async function readFile(app: App, { path, handle }: FileBinding): Promise<Blob> {
  return handle ? handle.getFile() : app.cirrane!.fs.read(path!);
}

/** Returns when the file was last written by any program, or 0 if that is unknown. */
export async function modifiedAt(
  app: App,
  { path, handle }: Pick<FileBinding, 'path' | 'handle'>,
): Promise<number> {
  try {
    if (handle) return (await handle.getFile()).lastModified;
    return toMilliseconds((await app.cirrane!.fs.stat(path!)).modified);
  } catch {
    return 0;
  }
}

interface WriteConditions {
  /** Fails if there is a file already. */
  isNew?: boolean;
  /** Fails if the file was modified at another time. 0 allows any. */
  unchangedSince?: number;
}

/**
 * Writes a document to a file, as a download, or through the cloud's own picker if the binding has no path.
 * Returns where it is now, or null if the user canceled the picker. If a condition isn't met, throws an error
 * with the code `changed`.
 */
export async function writeFile(
  app: App,
  file: FileBinding,
  data: Blob,
  { isNew = false, unchangedSince = 0 }: WriteConditions = {},
): Promise<FileBinding | null> {
  const { kind, name, path, handle } = file;
  if (kind === 'download') {
    await handToDevice(data, name, RELEASE_AFTER);
    return file;
  }
  if (handle) {
    await replaceContent(handle, data, unchangedSince);
    return { ...file, modified: await modifiedAt(app, file) };
  }
  const options = { overwrite: !isNew, unchangedSince, dedupeName: false, createMissingParents: true };
  const item = path
    ? await app.cirrane!.fs.write(path, data, options)
    : await writeWithPicker(app, data, name);
  if (!item) return null;
  const written = item.path ?? path ?? name;
  return {
    kind: 'cirrane',
    path: written,
    name: item.name ?? baseName(written),
    modified: toMilliseconds(item.modified),
  };
}

async function writeWithPicker(app: App, data: Blob, suggestedName: string): Promise<CloudItem | undefined> {
  const { ui, fs } = app.cirrane!;
  if (!ui?.showSaveFilePicker) throw new UserError('The local Save dialog is not available here.');
  const item = await picked(ui.showSaveFilePicker(data, suggestedName));
  const name = item?.name || baseName(item?.path ?? '');
  if (!item?.path || name.toLowerCase().endsWith(DOCUMENT_EXTENSION) || !fs.rename) return item;
  // The user left out the extension.
  return (await fs.rename(item.path, withExtension(name)).catch(() => null)) ?? item;
}
