import { WorkerJobs } from '../../base/worker-jobs';
import { TOO_LARGE } from './codec-engine';
import { decodeHere, type Scan, type ScanPicture } from './scans';

let jobs: WorkerJobs<Scan, ScanPicture> | null = null;

/** Decodes a picture in a worker. */
export async function decodeScan<S extends Scan>(scan: S): Promise<ScanPicture<S['filter']>> {
  jobs ??= new WorkerJobs<Scan, ScanPicture>({
    start: () => new Worker(new URL('./scan-worker.ts', import.meta.url), { type: 'module' }),
    inPage: decodeHere,
    tooMuch: TOO_LARGE,
  });
  clearTimeout(dismissal);
  underWay++;
  try {
    return (await jobs.run({ ...scan, bytes: apart(scan.bytes) })) as ScanPicture<S['filter']>;
  } finally {
    if (--underWay === 0) dismissal = setTimeout(() => jobs?.end(), PATIENCE);
  }
}

/** How long an idle worker is kept, in milliseconds. Large pictures may have filled its memory. */
const PATIENCE = 10_000;
let underWay = 0;
let dismissal: ReturnType<typeof setTimeout> | undefined;

/** Copies bytes that are part of a larger buffer, since the worker would otherwise get the whole buffer. */
const apart = (bytes: Uint8Array): Uint8Array =>
  bytes.byteLength < bytes.buffer.byteLength ? bytes.slice() : bytes;
