import { fnv1aHex } from '../base/hash';
import { clamp } from '../base/numbers';
import type { Preferences, RecentFileEntry } from '../core/document/preferences';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { soundThumbnail } from './format/read-document';
import { isFolder } from './store/cloud-backend';
import type { StorageBackend } from './store/storage-backend';
import { isNotFoundError } from './store/storage-errors';

/** The length of the list if the preferences don't state one. */
const USUAL_LIMIT = 20;
const MOST = 50;
/** Milliseconds after which the existence of a file is checked again. */
const STALE_AFTER = 300_000;

/** A file to add, with its thumbnail. */
export interface RecentFile extends Pick<RecentFileEntry, 'kind' | 'name'> {
  path?: string | null;
  handleId?: string | null;
  thumb?: string | null;
}

/** Entries with the same key are the same file. */
export function recentFileKey({ kind, path, name, handleId }: Omit<RecentFileEntry, 'when'>): string {
  return `${kind}:${kind === 'local' ? handleId || name : path}`;
}

/** The recently opened and saved documents, newest first. Stored in the preferences. */
export class RecentFiles {
  private readonly prefs: Preferences;
  private readonly cache: StorageBackend;
  /** When each file was last known to exist. */
  private readonly confirmed = new Map<string, number>();
  private readonly thumbs = new Map<string, string>();

  /** `cache` keeps the thumbnails. */
  constructor(prefs: Preferences, cache: StorageBackend) {
    this.prefs = prefs;
    this.cache = cache;
  }

  get limit(): number {
    const max = this.prefs.get('recentFilesMax');
    return max > 0 ? clamp(Math.round(max), 1, MOST) : USUAL_LIMIT;
  }

  list(): RecentFileEntry[] {
    return this.prefs.get('recentFiles').filter(isEntry).slice(0, this.limit);
  }

  async add({ kind, name, path = null, handleId, thumb }: RecentFile): Promise<RecentFileEntry> {
    const when = Date.now();
    const entry: RecentFileEntry = { kind, path, name, when, ...(handleId && { handleId }) };
    const key = recentFileKey(entry);
    const all = [entry, ...this.others(key)];
    this.prefs.set('recentFiles', all.slice(0, this.limit));
    this.confirmed.set(key, when);
    if (thumb) await this.setThumb(entry, thumb);
    for (const dropped of all.slice(this.limit)) void this.dropThumb(dropped);
    return entry;
  }

  async remove(entry: RecentFileEntry): Promise<void> {
    const key = recentFileKey(entry);
    this.prefs.set('recentFiles', this.others(key));
    this.confirmed.delete(key);
    await this.dropThumb(entry);
  }

  clear(): void {
    for (const entry of this.others('')) void this.dropThumb(entry);
    this.prefs.set('recentFiles', []);
  }

  thumbPath(entry: RecentFileEntry): string {
    return `thumbs/${fnv1aHex(recentFileKey(entry))}.json`;
  }

  async setThumb(entry: RecentFileEntry, thumb: string): Promise<void> {
    const key = recentFileKey(entry);
    this.thumbs.set(key, thumb);
    await this.cache.writeJSON(this.thumbPath(entry), { key, thumb }).catch(() => {});
  }

  async thumb(entry: RecentFileEntry): Promise<string | null> {
    const key = recentFileKey(entry);
    const known = this.thumbs.get(key);
    if (known) return known;
    const stored = (await this.cache.readJSON(this.thumbPath(entry)).catch(() => null)) as {
      key?: unknown;
      thumb?: unknown;
    } | null;
    // Different files may have the same hash.
    const thumb = stored?.key === key ? soundThumbnail(stored.thumb) : null;
    if (thumb) this.thumbs.set(key, thumb);
    return thumb;
  }

  /** Checks files that weren't confirmed recently. Removes and returns those that no longer exist. */
  async validate(stat: (path: string) => Promise<CloudItem>): Promise<RecentFileEntry[]> {
    const isStale = (entry: RecentFileEntry) =>
      Date.now() - (this.confirmed.get(recentFileKey(entry)) ?? 0) >= STALE_AFTER;
    const asked = this.list().filter(entry => entry.kind === 'cirrane' && isStale(entry));
    const gone = await Promise.all(asked.map(entry => this.isGone(entry, stat)));
    const removed = asked.filter((_, i) => gone[i]);
    for (const entry of removed) await this.remove(entry);
    return removed;
  }

  private async isGone(entry: RecentFileEntry, stat: (path: string) => Promise<CloudItem>): Promise<boolean> {
    const key = recentFileKey(entry);
    try {
      if (isFolder(await stat(entry.path!))) return true;
      this.confirmed.set(key, Date.now());
      return false;
    } catch (error) {
      if (isNotFoundError(error)) return true;
      this.confirmed.delete(key);
      return false;
    }
  }

  /** Returns all entries except one. Reads the preferences again, since other windows may have added some. */
  private others(key: string): RecentFileEntry[] {
    this.prefs.reread('recentFiles');
    return this.list().filter(entry => recentFileKey(entry) !== key);
  }

  private async dropThumb(entry: RecentFileEntry): Promise<void> {
    this.thumbs.delete(recentFileKey(entry));
    await this.cache.remove(this.thumbPath(entry)).catch(() => {});
  }
}

function isEntry(value: unknown): value is RecentFileEntry {
  if (typeof value !== 'object' || value === null) return false;
  const { kind, path, handleId } = value as RecentFileEntry;
  return kind === 'cirrane' ? typeof path === 'string' : kind === 'local' && !!handleId;
}
