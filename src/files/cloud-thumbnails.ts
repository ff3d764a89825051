import { fnv1aHex } from '../base/hash';
import type { App } from '../shell/app/app';
import type { AppFiles } from './app-files';
import type { ListedFile } from './file-service';
import { readThumbnail, soundThumbnail } from './format/read-document';

const MAX_SIZE = 4_194_304;
const MAX_RUNNING = 3;

/** Thumbnails by path and time; null for files that were read and have none. */
const known = new Map<string, string | null>();

const waiting: (() => void)[] = [];
let running = 0;

/** Runs the job once fewer than `limit` others are running. */
async function thumbnailQueue<T>(job: () => Promise<T>, limit = MAX_RUNNING): Promise<T> {
  while (running >= limit) await new Promise<void>(resolve => waiting.push(resolve));
  running++;
  try {
    return await job();
  } finally {
    running--;
    waiting.shift()?.();
  }
}

/**
 * The picture of a document in the cloud for a list, from wherever it is at hand; the file itself is only read when it
 * is a small document.
 */
export async function cloudThumbnail(app: App, files: AppFiles, file: ListedFile): Promise<string | null> {
  const { path, modified, name } = file;
  const key = `${path}|${modified}`;
  const remembered = known.get(key);
  if (remembered !== undefined) return remembered;
  const cachePath = `thumbs/file-${fnv1aHex(key)}.json`;
  const cached = async () => {
    const stored = await files.cache.readJSON(cachePath).catch(() => null);
    return soundThumbnail((stored as { thumb?: unknown } | null)?.thumb);
  };
  const atHand = (await files.recent.thumb({ kind: 'cirrane', path, name, when: 0 })) ?? (await cached());
  if (atHand) {
    known.set(key, atHand);
    return atHand;
  }
  if (file.format !== 'native' || file.size > MAX_SIZE) return null;
  try {
    const thumb = await thumbnailQueue(async () => readThumbnail(await app.cirrane!.fs.read(path)));
    known.set(key, thumb);
    if (thumb) await files.cache.writeJSON(cachePath, { thumb }).catch(() => {});
    return thumb;
  } catch {
    return null;
  }
}
