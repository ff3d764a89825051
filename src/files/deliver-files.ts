import { createZip } from '../base/zip';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { handToDevice } from './hand-to-device';
import { picked } from './picker-result';

export { safeFileName } from './format/file-names';

/** A finished file for the user. Its name includes the extension. */
export interface DeliveryFile {
  name: string;
  blob: Blob;
}

export interface DeliveryOptions {
  dest?: 'device' | 'cirrane';
  /** Packs several files into one ZIP archive. */
  zip?: boolean;
  zipName?: string;
}

/** Milliseconds between two downloads. Browsers may drop downloads that follow faster. */
const DOWNLOAD_PAUSE = 250;

/** Whether files can be saved with the cloud's own picker. */
export function canSaveToCirrane(app: App): boolean {
  return !!app.cirrane?.ui?.showSaveFilePicker && !!app.user;
}

/** The name of the user's cloud in the interface. */
export function cloudName({ cirrane }: App): string {
  return cirrane?.offline || cirrane?.placeOf ? 'Your files' : 'Cirrane';
}

/**
 * Downloads files or saves them in the cloud. Returns a message for the user, or null if nothing was saved,
 * such as after a canceled picker.
 */
export async function deliverFiles(
  app: App,
  files: readonly DeliveryFile[],
  { dest = 'device', zip = false, zipName = 'Export.zip' }: DeliveryOptions = {},
): Promise<string | null> {
  if (!files.length) return null;
  const packed = async (): Promise<DeliveryFile> => ({
    name: zipName,
    blob: await createZip(files.map(({ name, blob }) => ({ name, data: blob }))),
  });
  const all = zip && files.length > 1 ? [await packed()] : files;
  if (dest === 'cirrane' && canSaveToCirrane(app)) {
    if (all.length === 1) return saveOne(app, all[0]);
    return app.cirrane!.ui!.showDirectoryPicker ? saveIntoFolder(app, all) : saveOne(app, await packed());
  }
  for (const [i, file] of all.entries()) {
    if (i) await new Promise(resolve => setTimeout(resolve, DOWNLOAD_PAUSE));
    await downloadBlob(file.blob, file.name);
  }
  return all.length === 1 ? `Downloaded ${all[0].name}.` : `Downloaded ${all.length} files.`;
}

/** Downloads a file. Reports a failure to the user as well, since callers may not await the result. */
export async function downloadBlob(data: Blob, name: string): Promise<void> {
  try {
    await handToDevice(data, name);
  } catch (error) {
    const detail = error instanceof Error ? error.message : String(error);
    window.dispatchEvent(new CustomEvent('tessary-native-error', { detail }));
    throw error;
  }
}

async function saveOne(app: App, { name, blob }: DeliveryFile): Promise<string | null> {
  const saved = await picked(app.cirrane!.ui!.showSaveFilePicker!(blob, name));
  return saved ? `Saved ${saved.name || name} to ${cloudName(app)}.` : null;
}

async function saveIntoFolder(app: App, files: readonly DeliveryFile[]): Promise<string | null> {
  const { ui, fs } = app.cirrane!;
  const answer: CloudItem | CloudItem[] | undefined = await picked(ui!.showDirectoryPicker!());
  const folder = Array.isArray(answer) ? answer[0] : answer;
  if (!folder?.path) return null;
  for (const { name, blob } of files) await fs.write(`${folder.path}/${name}`, blob, { dedupeName: true });
  return `Saved ${files.length} files to ${folder.name || cloudName(app)}.`;
}
