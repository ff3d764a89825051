import type { App } from '../shell/app/app';
import type { Autosaver } from './autosaver';
import type { FileService } from './file-service';
import type { RecentFiles } from './recent-files';
import type { StorageBackend } from './store/storage-backend';

/** The file features that the rest of the program can use, as `app.files`. */
export interface AppFiles {
  service: FileService;
  recent: RecentFiles;
  autosaver: Autosaver;
  /** Storage for thumbnails. */
  cache: StorageBackend;
  /** Whether documents can be saved in the user's cloud. */
  readonly cloud: boolean;
  clearRecent(): void;
}

declare module '../shell/app/app' {
  interface AppExtras {
    files?: AppFiles;
    /** Opens a dropped or chosen file. */
    openFileBlob?: FileService['openFileBlob'];
    /** Reports what was lost when a file was opened or placed. */
    tellImportWarnings?: (warnings: readonly string[]) => void;
  }
}

/** Refreshes the start screen if it is visible. */
export function refreshHome(app: App): void {
  if (app.home && !app.home.hidden) app.renderHome?.(app.home);
}
