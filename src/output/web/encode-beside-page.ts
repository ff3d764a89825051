import { WorkerJobs } from '../../base/worker-jobs';
import { encodeIndexed, type IndexedFile, type IndexedRequest } from './encode-indexed';

export type IndexedEncoder = WorkerJobs<IndexedRequest, IndexedFile>;

/**
 * Returns an encoder that runs in a worker, since reducing the colors of a large image takes about a second.
 */
export function indexedEncoder(): IndexedEncoder {
  return new WorkerJobs({
    start: () => new Worker(new URL('./indexed-worker.ts', import.meta.url), { type: 'module' }),
    inPage: encodeIndexed,
    tooMuch:
      'This picture is too large to be saved with few colors. Choose a smaller size or another format.',
  });
}
