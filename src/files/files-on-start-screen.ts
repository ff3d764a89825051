import { wrap } from '../base/plug';
import type { RecentFileEntry } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import type { RecentFileView } from '../shell/app/recent-list';
import type { AppFiles } from './app-files';
import { relativeTime } from './relative-time';
import { yourFilesSection } from './your-files';

/** Lists the recent files and the user's own ones on the start screen. */
export function installFilesOnStartScreen(app: App, files: AppFiles): void {
  app.recentFiles = () => {
    void revalidate(app, files);
    return Promise.all(files.recent.list().map(entry => viewOf(entry, files)));
  };
  app.openRecent = file => files.service.openRecent(entryOf(file));
  app.removeRecent = file => files.recent.remove(entryOf(file));

  wrap(app, 'renderHome', renderHome => async host => {
    const rendered = renderHome?.(host);
    host.querySelector('.home-main')?.append(yourFilesSection(app, files));
    await rendered;
  });
}

/** Asks the cloud whether the files are still there; the screen is shown at once and again if some are not. */
async function revalidate(app: App, files: AppFiles): Promise<void> {
  const fs = app.cirrane?.fs;
  if (!files.cloud || !fs) return;
  const gone = await files.recent.validate(path => fs.stat(path)).catch(() => []);
  if (gone.length && !app.home.hidden) app.renderHome?.(app.home);
}

async function viewOf(entry: RecentFileEntry, files: AppFiles): Promise<RecentFileView> {
  const { name, path, kind } = entry;
  const when = [relativeTime(entry.when), kind === 'local' && 'On this computer'].filter(Boolean).join(' · ');
  return { name, path, kind, when, thumb: await files.recent.thumb(entry), entry };
}

const entryOf = (file: RecentFileView | RecentFileEntry) => ('entry' in file ? file.entry : file);
