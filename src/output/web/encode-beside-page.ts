import { encodeIndexed, type IndexedFile, type IndexedRequest } from './encode-indexed';
import type { WorkerReply, WorkerRequest } from './indexed-worker';

interface Waiting {
  picture: IndexedRequest;
  resolve(file: IndexedFile | Promise<IndexedFile>): void;
}

/**
 * Encodes pictures with few colours while the page goes on: choosing the colours of a large one takes about a second.
 * Where no worker can be had, the page does it itself.
 */
export class IndexedEncoder {
  private readonly worker: Worker | null;
  private readonly waiting = new Map<number, Waiting>();
  private count = 0;
  private isBroken = false;

  constructor() {
    this.worker = startWorker();
    this.worker?.addEventListener('message', ({ data }: MessageEvent<WorkerReply>) => {
      const asked = this.waiting.get(data.id);
      this.waiting.delete(data.id);
      asked?.resolve(data.file ?? encodeIndexed(asked.picture));
    });
    this.worker?.addEventListener('error', () => {
      this.isBroken = true;
      for (const { picture, resolve } of this.waiting.values()) resolve(encodeIndexed(picture));
      this.waiting.clear();
    });
  }

  encode(picture: IndexedRequest): Promise<IndexedFile> {
    const { worker } = this;
    if (!worker || this.isBroken) return encodeIndexed(picture);
    const id = ++this.count;
    return new Promise(resolve => {
      this.waiting.set(id, { picture, resolve });
      worker.postMessage({ id, picture } satisfies WorkerRequest);
    });
  }

  /** What is still being encoded is wanted no more. */
  end(): void {
    this.worker?.terminate();
    this.waiting.clear();
  }
}

function startWorker(): Worker | null {
  try {
    return new Worker(new URL('./indexed-worker.ts', import.meta.url), { type: 'module' });
  } catch {
    return null;
  }
}
