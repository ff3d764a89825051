import type { App } from '../shell/app/app';
import type { CloudSdk } from '../shell/app/cloud-sdk';
import { joinPath } from './format/file-names';

/** The documents folder in the program's own cloud storage. */
export const APPDATA_DIR = 'Documents';
/** The program's folder within the user's documents. */
const DOCS_SUBDIR = 'Tessary';
/** Files opened with the device store's picker, each in a folder of its own. */
export const IMPORTS_DIR = 'Imports';

const DOCUMENTS = { name: 'Documents', access: 'write' };

/** Whether documents can be saved in the user's cloud. */
export function hasCloudStorage(app: App): boolean {
  return !!app.cirrane?.fs && (app.env === 'app' || !!app.user);
}

/** Finds the folders for documents. */
export class FileLocations {
  readonly app: App;
  private documents: string | null = null;

  constructor(app: App) {
    this.app = app;
  }

  get cirrane(): CloudSdk | null {
    return this.app.cirrane;
  }

  get cloud(): boolean {
    return hasCloudStorage(this.app);
  }

  /**
   * Returns the program's folder within the user's documents, or null without permission. `prompt` asks the
   * user for it.
   */
  async documentsDir({ prompt = false } = {}): Promise<string | null> {
    if (this.documents) return this.documents;
    const perms = this.cirrane?.perms;
    if (!perms?.check || !this.cloud) return null;
    try {
      let granted = await perms.check('folder', DOCUMENTS);
      if (!granted && prompt) granted = await perms.request?.('folder', DOCUMENTS);
      const home = this.app.user && `/${this.app.user.username}/Documents`;
      const folder = typeof granted === 'string' ? granted : granted ? home : null;
      if (folder) this.documents = joinPath(folder, DOCS_SUBDIR);
    } catch {
      return null;
    }
    return this.documents;
  }

  /** The folders listed under "Your files". */
  async folders(): Promise<string[]> {
    const documents = await this.documentsDir();
    return documents ? [documents, APPDATA_DIR] : [APPDATA_DIR];
  }

  /** The folder for new documents. */
  async defaultDir({ prompt = true } = {}): Promise<string> {
    const wanted = this.app.prefs.get('filesUseDocuments');
    return (wanted && (await this.documentsDir({ prompt }))) || APPDATA_DIR;
  }
}
