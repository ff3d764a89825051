import { encodeIndexed, type IndexedFile, type IndexedRequest } from './encode-indexed';

/** The script of a worker that encodes pictures with few colours. */

export interface WorkerRequest {
  id: number;
  picture: IndexedRequest;
}

/** Without a file where encoding has failed. */
export interface WorkerReply {
  id: number;
  file?: IndexedFile;
}

self.addEventListener('message', async ({ data: { id, picture } }: MessageEvent<WorkerRequest>) => {
  const file = await encodeIndexed(picture).catch(() => undefined);
  const transfer = file ? [file.bytes.buffer, file.rgba.buffer] : [];
  self.postMessage({ id, file } satisfies WorkerReply, { transfer });
});
