import { UserError } from '../../base/user-error';
import { TOO_INTRICATE } from './geometry-engine';
import type { GeometryReply, GeometryRequest } from './geometry-worker';

/**
 * The one worker that all large geometry jobs of the page share. It may fail or fall silent; no job is lost by
 * that: after a failure all run in the page instead, and a silent worker is replaced by a new one.
 */

/** A job can be packed again, since the worker keeps what it is sent. */
export interface GeometryJob {
  op: number;
  tol: number;
  encode(): Float64Array<ArrayBuffer>;
}

interface PendingJob extends GeometryJob {
  resolve(result: Float64Array<ArrayBuffer>): void;
  reject(error: Error): void;
  repeated: boolean;
}

/** Far longer than any real job takes. */
const SILENCE_MS = 60_000;

let worker: Worker | null = null;
let disabled = false;
let lastId = 0;
/** In the order in which the worker takes them. */
const pending = new Map<number, PendingJob>();
let watch: ReturnType<typeof setTimeout> | undefined;

/** Thrown for a job whose worker failed; the page runs it instead. Never shown. */
export const WORKER_FAILED = 'worker-failed';

/** The shared worker, started on first use; null where there are none or it has failed before. */
export function geometryWorker(module: WebAssembly.Module): Worker | null {
  if (disabled || typeof Worker === 'undefined') return null;
  if (worker) return worker;
  try {
    const started = new Worker(new URL('./geometry-worker.ts', import.meta.url), { type: 'module' });
    started.addEventListener('message', ({ data }: MessageEvent<GeometryReply>) => {
      if (worker === started) settle(data);
    });
    started.addEventListener('error', () => {
      if (worker === started) disableWorker();
    });
    started.postMessage({ type: 'init', module } satisfies GeometryRequest);
    worker = started;
  } catch {
    disabled = true;
  }
  return worker;
}

/** Has the worker do a job. Rejects with `WORKER_FAILED` when the page has to do it. */
export function runInWorker(
  module: WebAssembly.Module,
  job: GeometryJob,
): Promise<Float64Array<ArrayBuffer>> {
  return new Promise((resolve, reject) => {
    const id = ++lastId;
    pending.set(id, { ...job, resolve, reject, repeated: false });
    send(module, id);
    if (pending.size === 1) watchSilence(module);
  });
}

function send(module: WebAssembly.Module, id: number): void {
  const job = pending.get(id)!;
  const target = geometryWorker(module);
  if (!target) {
    pending.delete(id);
    job.reject(new Error(WORKER_FAILED));
    return;
  }
  const input = job.encode();
  const request: GeometryRequest = { type: 'run', id, op: job.op, input, tol: job.tol };
  target.postMessage(request, [input.buffer]);
}

function settle(reply: GeometryReply): void {
  const job = pending.get(reply.id);
  if (!job) return;
  pending.delete(reply.id);
  silentSince = Date.now();
  if ('error' in reply) job.reject(new UserError(reply.error));
  else job.resolve(reply.result);
}

function disableWorker(): void {
  disabled = true;
  dropWorker();
  const jobs = [...pending.values()];
  pending.clear();
  for (const job of jobs) job.reject(new Error(WORKER_FAILED));
}

function dropWorker(): void {
  worker?.terminate();
  worker = null;
}

let silentSince = 0;

function watchSilence(module: WebAssembly.Module): void {
  silentSince = Date.now();
  clearTimeout(watch);
  const look = () => {
    if (!pending.size) return;
    const rest = silentSince + SILENCE_MS - Date.now();
    if (rest <= 0) replaceWorker(module);
    watch = setTimeout(look, Math.max(rest, 0) || SILENCE_MS);
  };
  watch = setTimeout(look, SILENCE_MS);
}

/** Starts the waiting jobs again in a new worker; the one that silenced two of them is given up. */
function replaceWorker(module: WebAssembly.Module): void {
  dropWorker();
  silentSince = Date.now();
  const [stuck] = pending;
  if (stuck?.[1].repeated) {
    pending.delete(stuck[0]);
    stuck[1].reject(new UserError(TOO_INTRICATE));
  } else if (stuck) stuck[1].repeated = true;
  for (const id of [...pending.keys()]) send(module, id);
}
