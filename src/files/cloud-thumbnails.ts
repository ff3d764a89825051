import { fnv1aHex } from '../base/hash';
import type { App } from '../shell/app/app';
import type { AppFiles } from './app-files';
import type { ListedFile } from './file-locations';
import { readThumbnail, soundThumbnail } from './format/read-document';

const MAX_SIZE = 4_194_304;
const MAX_RUNNING = 3;

/** Thumbnails by path and time. Null means that the file has none. */
const cloudThumbnailCache = new Map<string, string | null>();

const waiting: (() => void)[] = [];
let running = 0;

/** Runs a job as soon as fewer than `MAX_RUNNING` others are running. */
async function thumbnailQueue<T>(job: () => Promise<T>): Promise<T> {
  while (running >= MAX_RUNNING) await new Promise<void>(resolve => waiting.push(resolve));
  running++;
  try {
    return await job();
  } finally {
    running--;
    waiting.shift()?.();
  }
}

/**
 * Returns the thumbnail of a document in the cloud, from a cache if possible. Only small files are read for
 * it.
 */
export async function cloudThumbnail(app: App, files: AppFiles, file: ListedFile): Promise<string | null> {
  const { path, modified, name } = file;
  const key = `${path}|${modified}`;
  const remembered = cloudThumbnailCache.get(key);
  if (remembered !== undefined) return remembered;
  const cachePath = `thumbs/file-${fnv1aHex(key)}.json`;
  const cached = async () => {
    const stored = await files.cache.readJSON(cachePath).catch(() => null);
    return soundThumbnail((stored as { thumb?: unknown } | null)?.thumb);
  };
  const atHand = (await files.recent.thumb({ kind: 'cirrane', path, name, when: 0 })) ?? (await cached());
  if (atHand) {
    cloudThumbnailCache.set(key, atHand);
    return atHand;
  }
  if (file.format !== 'native' || file.size > MAX_SIZE) return null;
  try {
    const thumb = await thumbnailQueue(async () => readThumbnail(await app.cirrane!.fs.read(path)));
    cloudThumbnailCache.set(key, thumb);
    if (thumb) await files.cache.writeJSON(cachePath, { thumb }).catch(() => {});
    return thumb;
  } catch {
    return null;
  }
}
