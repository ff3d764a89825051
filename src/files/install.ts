/*
 * Wires the file features into an app: it creates the thumbnail cache, the recent files, the
 * autosaver and the file service, exposes them as `app.files`, and registers commands and event
 * handlers. The order follows their dependence, since the recent files take the cache, and the
 * service takes both the recent files and the autosaver. Window drops, desktop hooks and autosave
 * wait for `started`, and the recovery offer waits for `ready`.
 */
import { loadOnce } from '../base/load-once';
import type { App } from '../shell/app/app';
import { addIcons } from '../shell/ui/icons';
import { type AppFiles, refreshHome } from './app-files';
import { Autosaver } from './autosaver';
import { installDesktopHooks } from './desktop-hooks';
import { fileCommands, recentMenuItems } from './file-commands';
import { installWindowDrop } from './file-drop';
import { hasCloudStorage } from './file-locations';
import { FileService } from './file-service';
import { installRecentFilesHome } from './files-on-start-screen';
import { RecentFiles } from './recent-files';
import { makeCloudBackend } from './store/cloud-backend';
import { hasOriginPrivateFS, makeOriginPrivateBackend } from './store/private-backend';
import { makeMemoryBackend, type StorageBackend } from './store/storage-backend';

/**
 * Both dialogs are imported when first asked for, which keeps their code out of the initial load.
 */
const newDocument = loadOnce(() => import('./new-document/new-document-dialog'));
const peopleDialog = loadOnce(() => import('./host/people-dialog'));

/** Installs opening and saving of documents: commands, autosave, recovery, recent files, and drops. */
export function installFiles(app: App): void {
  addIcons({
    'bookmark-plus': [
      ['path', { d: 'M12 7v6M15 10H9' }],
      ['path', { d: 'm19 21-7-4-7 4V5a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2z' }],
    ],
    'rectangle-vertical': [['rect', { x: '6', y: '2', width: '12', height: '20', rx: '2' }]],
  });

  const cache = thumbnailCache(app);
  const recent = new RecentFiles(app.prefs, cache);
  const autosaver = new Autosaver(app);
  const service = new FileService(app, recent, autosaver);
  const files: AppFiles = {
    service,
    recent,
    autosaver,
    cache,
    // A getter, since signing in or out changes the answer while `files` stays the same object.
    get cloud() {
      return hasCloudStorage(app);
    },
    clearRecent() {
      recent.clear();
      refreshHome(app);
      app.notify('Cleared recent files.', { polite: true });
    },
  };
  app.files = files;
  app.newDocumentDialog = async () => (await newDocument()).newDocumentDialog(app);
  app.openFileBlob = (file, options) => service.openFileBlob(file, options);
  app.recentMenuItems = () => recentMenuItems(files);
  installRecentFilesHome(app, files);
  app.commands.register(fileCommands(files));
  // The command exists only where the host offers `people`. Elsewhere it isn't registered at all,
  // rather than being disabled.
  const { people } = app.cirrane ?? {};
  if (people)
    app.commands.register({
      id: 'file.people',
      label: 'People with Access...',
      run: async () => (await peopleDialog()).peopleDialog(people),
    });

  app.on('user', () => refreshHome(app));
  app.on('started', () => {
    installWindowDrop(app, files);
    installDesktopHooks(app, files);
    autosaver.start();
  });
  app.on('ready', () => {
    // A failed check is only logged, so it doesn't end as an unhandled rejection.
    autosaver.offerRecovery().catch(error => console.error('Recovery check failed', error));
  });
}

/** With the device store, thumbnails are stored there as well. Otherwise they stay in this browser. */
function thumbnailCache(app: App): StorageBackend {
  if (app.cirrane?.offline) return makeCloudBackend(app.cirrane, 'cache');
  // Without a private file system, thumbnails are only held in memory.
  return hasOriginPrivateFS() ? makeOriginPrivateBackend('tessary-cache') : makeMemoryBackend();
}
