import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { canSaveToCirrane } from './deliver-files';
import { formatOf } from './file-formats';
import { baseName } from './format/file-names';
import { picked } from './picker-result';
import { toMilliseconds } from './store/storage-backend';

/** A file that was picked from the user's cloud, and where it lies there. */
export type CloudFile = File & { cirranePath?: string };

/** Whether the cloud has files of its own to pick. On a phone's own store its picker is the device's. */
export function hasCloudFiles(app: App): boolean {
  return canSaveToCirrane(app) && !!app.cirrane!.ui!.showOpenFilePicker && !app.cirrane!.offline;
}

/** The button beside "From This Device...". */
export const fromCloudLabel = ({ cirrane }: App): string =>
  `From ${cirrane?.placeOf ? 'Your Files' : 'Cirrane'}...`;

/** Lets the user choose among the files in the cloud that have one of these extensions; none when it is cancelled. */
export async function pickCloudFiles(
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
