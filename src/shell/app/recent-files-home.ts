import { wrap } from '../../base/plug';
import type { RecentFileEntry } from '../../core/document/preferences';
import type { App } from './app';
import type { CloudItem } from './cloud-sdk';
import type { RecentFileView } from './recent-list';

/** What the start screen needs of the file service. */
export interface HomeFiles {
  service: { openRecent(entry: RecentFileEntry): unknown };
  recent: {
    list(): RecentFileEntry[];
    thumb(entry: RecentFileEntry): Promise<string | null>;
    remove(entry: RecentFileEntry): unknown;
    /** Removes the entries whose files are gone, and answers them. */
    validate(stat: (path: string) => Promise<CloudItem>): Promise<RecentFileEntry[]>;
  };
  readonly cloud: boolean;
}

export interface HomeFilesParts {
  relativeTime(milliseconds: number): string;
  /** The list of the user's own files. */
  yourFilesSection(): HTMLElement;
}

/** Lists the recent files and the user's own ones on the start screen. */
export function installRecentFilesHome(app: App, files: HomeFiles, parts: HomeFilesParts): void {
  app.recentFiles = () => {
    void revalidate(app, files);
    return Promise.all(files.recent.list().map(entry => viewOf(entry, files, parts)));
  };
  app.openRecent = file => files.service.openRecent(entryOf(file));
  app.removeRecent = file => files.recent.remove(entryOf(file));

  wrap(app, 'renderHome', renderHome => async host => {
    const rendered = renderHome?.(host);
    host.querySelector('.home-main')?.append(parts.yourFilesSection());
    await rendered;
  });
}

/** Asks the cloud whether the files are still there; the screen is shown at once and again if some are not. */
async function revalidate(app: App, files: HomeFiles): Promise<void> {
  const fs = app.cirrane?.fs;
  if (!files.cloud || !fs) return;
  const gone = await files.recent.validate(path => fs.stat(path)).catch(() => []);
  if (gone.length && !app.home.hidden) app.renderHome?.(app.home);
}

async function viewOf(
  entry: RecentFileEntry,
  files: HomeFiles,
  { relativeTime }: HomeFilesParts,
): Promise<RecentFileView> {
  const { name, path, kind } = entry;
  const when = [relativeTime(entry.when), kind === 'local' && 'On this computer'].filter(Boolean).join(' · ');
  return { name, path, kind, when, thumb: await files.recent.thumb(entry), entry };
}

const entryOf = (file: RecentFileView | RecentFileEntry) => ('entry' in file ? file.entry : file);
