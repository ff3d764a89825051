import type { CloudFileSystem } from '../shell/app/cloud-sdk';
import { confirmDialog } from '../shell/ui/dialogs';
import { baseName } from './format/file-names';
import { isNotFoundError } from './store/storage-errors';

/**
 * Checks whether a file may be written: `free` if none exists, `replace` if the user agrees to replace it.
 * Throws if the cloud can't be reached, since a file might then be replaced without asking.
 */
export async function mayReplace(fs: CloudFileSystem, path: string): Promise<'free' | 'replace' | false> {
  try {
    await fs.stat(path);
  } catch (error) {
    if (isNotFoundError(error)) return 'free';
    throw error;
  }
  return replaceDialog(baseName(path));
}

/** Asks whether to replace an existing file. */
export async function replaceDialog(name: string): Promise<'replace' | false> {
  const message = `"${name}" already exists. Do you want to replace it?`;
  const answer = await confirmDialog({ title: 'Replace File?', message, okLabel: 'Replace', danger: true });
  return answer === true && 'replace';
}
