import { wrap } from '../base/plug';
import type { RecentFileEntry } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import type { RecentFileView } from '../shell/app/recent-list';
import type { AppFiles } from './app-files';
import { cloudThumbnail } from './cloud-thumbnails';
import { fileExtension } from './format/file-names';
import { relativeTime } from './relative-time';
import { toMilliseconds } from './store/storage-backend';
import { yourFilesSection } from './your-files';

/** Shows recent files and the user's documents on the start screen. */
export function installRecentFilesHome(app: App, files: AppFiles): void {
  app.recentFiles = async () => {
    void revalidate(app, files);
    return files.recent.list().map(entry => ({ ...viewOf(entry), thumb: pictureOf(entry, app, files) }));
  };
  app.openRecent = file => files.service.openRecent(entryOf(file));
  app.removeRecent = file => files.recent.remove(entryOf(file));

  wrap(app, 'renderHome', renderHome => async host => {
    const rendered = renderHome?.(host);
    host.querySelector('.home-main')?.append(yourFilesSection(app, files));
    await rendered;
  });
}

/** Checks whether recent files still exist. The screen is shown at once, and refreshed if some are gone. */
async function revalidate(app: App, files: AppFiles): Promise<void> {
  const fs = app.cirrane?.fs;
  if (!files.cloud || !fs) return;
  const gone = await files.recent.validate(path => fs.stat(path)).catch(() => []);
  if (gone.length && !app.home.hidden) app.renderHome?.(app.home);
}

/** Returns the thumbnail of a recent file. Reads it from the file itself if this browser has none. */
async function pictureOf(entry: RecentFileEntry, app: App, files: AppFiles): Promise<string | null> {
  const { kind, name, path } = entry;
  const known = await files.recent.thumb(entry);
  const fs = app.cirrane?.fs;
  if (known || kind !== 'cirrane' || !path || !fs) return known;
  const { modified, size = 0 } = await fs.stat(path);
  const format = fileExtension(path) === '.tessary' ? 'native' : 'svg';
  return cloudThumbnail(app, files, { kind, name, path, modified: toMilliseconds(modified), size, format });
}

function viewOf(entry: RecentFileEntry): RecentFileView {
  const { name, path, kind } = entry;
  const when = [relativeTime(entry.when), kind === 'local' && 'On this computer'].filter(Boolean).join(' · ');
  return { name, path, kind, when, entry };
}

const entryOf = (file: RecentFileView | RecentFileEntry) => ('entry' in file ? file.entry : file);
