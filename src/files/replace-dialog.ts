import type { CloudFileSystem } from '../shell/app/cloud-sdk';
import { confirmDialog } from '../shell/ui/dialogs';
import { baseName } from './format/file-names';
import { isNotFoundError } from './store/storage-errors';

/**
 * Whether a file may be written here: nothing is there yet (`free`), or the user lets it be replaced. Fails when the
 * cloud can't tell, since writing then could replace a file unasked.
 */
export async function mayReplace(fs: CloudFileSystem, path: string): Promise<'free' | 'replace' | false> {
  try {
    await fs.stat(path);
  } catch (error) {
    if (isNotFoundError(error)) return 'free';
    throw error;
  }
  const message = `"${baseName(path)}" already exists. Do you want to replace it?`;
  const answer = await confirmDialog({ title: 'Replace File?', message, okLabel: 'Replace', danger: true });
  return answer === true && 'replace';
}
