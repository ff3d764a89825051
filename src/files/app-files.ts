import type { App } from '../shell/app/app';
import type { Autosaver } from './autosaver';
import type { FileService } from './file-service';
import type { RecentFiles } from './recent-files';
import type { StorageBackend } from './store/storage-backend';

/** What the file feature offers to the rest of the program, as the `App`'s `files`. */
export interface AppFiles {
  service: FileService;
  recent: RecentFiles;
  autosaver: Autosaver;
  /** Where thumbnails are kept. */
  cache: StorageBackend;
  /** Whether documents can be kept in the user's cloud. */
  readonly cloud: boolean;
  clearRecent(): void;
}

declare module '../shell/app/app' {
  interface AppExtras {
    files?: AppFiles;
    /** Opens a dropped or chosen file. */
    openFileBlob?: FileService['openFileBlob'];
    /** Says what an opened or placed file has lost. */
    tellImportWarnings?: (warnings: readonly string[]) => void;
  }
}

/** Draws the start screen again if it is in view. */
export function refreshHome(app: App): void {
  if (app.home && !app.home.hidden) app.renderHome?.(app.home);
}
