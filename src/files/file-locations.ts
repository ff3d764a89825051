import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { fileExtension, joinPath } from './format/file-names';
import { isFolder } from './store/cloud-backend';
import { toMilliseconds } from './store/storage-backend';
import { isNotFoundError } from './store/storage-errors';

/** The documents folder in the program's own cloud storage. */
export const APPDATA_DIR = 'Documents';
/** The program's folder within the user's documents. */
const DOCS_SUBDIR = 'Tessary';
/** Files opened with the device store's picker, each in a folder of its own. */
const IMPORTS_DIR = 'Imports';

const DOCUMENTS = { name: 'Documents', access: 'write' };

/** The extensions that the start screen lists. */
const LISTED: readonly string[] = ['.tessary', '.svg', '.svgz'];

/** A document in the user's cloud. */
export interface ListedFile {
  kind: 'cirrane';
  name: string;
  path: string;
  /** Milliseconds since 1970. */
  modified: number;
  size: number;
  format: 'native' | 'svg';
}

/** Whether documents can be saved in the user's cloud. */
export function hasCloudStorage(app: App): boolean {
  return !!app.cirrane?.fs && (app.env === 'app' || !!app.user);
}

/** The folder in the user's documents, once it was found. */
const known = new WeakMap<App, string>();

/**
 * Returns the program's folder within the user's documents, or null without permission. `prompt` asks the
 * user for it.
 */
export async function documentsDir(app: App, { prompt = false } = {}): Promise<string | null> {
  const perms = app.cirrane?.perms;
  if (known.has(app) || !perms?.check || !hasCloudStorage(app)) return known.get(app) ?? null;
  try {
    let granted = await perms.check('folder', DOCUMENTS);
    if (!granted && prompt) granted = await perms.request?.('folder', DOCUMENTS);
    const home = app.user && `/${app.user.username}/Documents`;
    const folder = typeof granted === 'string' ? granted : granted ? home : null;
    if (folder) known.set(app, joinPath(folder, DOCS_SUBDIR));
  } catch {
    return null;
  }
  return known.get(app) ?? null;
}

/** The folder for new documents. */
export async function defaultDir(app: App, { prompt = true } = {}): Promise<string> {
  const wanted = app.prefs.get('filesUseDocuments');
  return (wanted && (await documentsDir(app, { prompt }))) || APPDATA_DIR;
}

/** The documents in the user's cloud, newest first. */
export async function listYourFiles(app: App): Promise<ListedFile[]> {
  if (!hasCloudStorage(app)) return [];
  const found = new Map<string, ListedFile>();
  for (const folder of await folders(app)) {
    for (const item of await itemsOf(app, folder)) {
      const extension = fileExtension(item.name);
      if (isFolder(item) || !LISTED.includes(extension)) continue;
      const path = item.path ?? joinPath(folder, item.name);
      if (found.has(path)) continue;
      found.set(path, {
        kind: 'cirrane',
        name: item.name,
        path,
        modified: toMilliseconds(item.modified),
        size: item.size ?? 0,
        format: extension === '.tessary' ? 'native' : 'svg',
      });
    }
  }
  return [...found.values()].sort((a, b) => b.modified - a.modified);
}

/** The folders listed under "Your files". */
async function folders(app: App): Promise<string[]> {
  const all = [await documentsDir(app), APPDATA_DIR].filter(folder => folder !== null);
  if (!app.cirrane?.offline) return all;
  // The device store copies each opened file into a folder of its own. Only this list finds it there.
  const imports = (await itemsOf(app, IMPORTS_DIR)).filter(isFolder);
  return [...all, ...imports.map(folder => folder.path ?? joinPath(IMPORTS_DIR, folder.name))];
}

async function itemsOf(app: App, folder: string): Promise<CloudItem[]> {
  try {
    return await app.cirrane!.fs.readdir(folder);
  } catch (error) {
    if (isNotFoundError(error)) return [];
    throw error;
  }
}
