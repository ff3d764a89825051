import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { canSaveToCirrane } from './deliver-files';
import { formatOf } from './file-formats';
import { baseName } from './format/file-names';
import { picked } from './picker-result';
import { toMilliseconds } from './store/storage-backend';

/** A file picked from the user's cloud, with its path there. */
export type CloudFile = File & { cirranePath?: string };

/**
 * Whether the cloud has files of its own to pick. The device store doesn't, since its picker shows the
 * device's files.
 */
export function hasCloudFiles(app: App): boolean {
  return canSaveToCirrane(app) && !!app.cirrane!.ui!.showOpenFilePicker && !app.cirrane!.offline;
}

/** Label of the button beside "From This Device...". */
export const fromCloudLabel = ({ cirrane }: App): string =>
  `From ${cirrane?.placeOf ? 'Your Files' : 'Cirrane'}...`;

/**
 * Lets the user choose files with certain extensions from the cloud. Returns an empty list if the user
 * cancels.
 */
export async function pickCirraneFiles(
  app: App,
  accept: string[],
  { multiple = true } = {},
): Promise<CloudFile[]> {
  const { ui, fs } = app.cirrane!;
  const items = await picked(ui!.showOpenFilePicker!({ multiple, accept }));
  const files: CloudFile[] = [];
  for (const item of [items ?? []].flat())
    files.push(fileOf(item, item.read ? await item.read() : await fs.read(item.path!)));
  return files;
}

function fileOf({ name, path, modified }: CloudItem, blob: Blob): CloudFile {
  const fileName = name || baseName(path ?? '') || 'image';
  const file: CloudFile = new File([blob], fileName, {
    type: blob.type || Object.keys(formatOf({ name: fileName })?.types ?? {})[0],
    lastModified: toMilliseconds(modified) || Date.now(),
  });
  if (path) file.cirranePath = path;
  return file;
}
