import type { WorkControls } from '../../base/long-work';
import { pictureHook } from '../../core/render/node-pictures';
import { bandCount } from '../../engines/filters/filter-bands';
import type { FilterJob } from '../../engines/filters/filter-job';
import { filterWorkerJobs } from '../../engines/filters/filter-worker-jobs';
import { takeAnswer } from '../../engines/filters/handed-bytes';

type Bytes = FilterJob['bytes'];

/** The number of workers is limited by memory. Images are independent of each other. */
const workers = Array.from(
  { length: Math.max(1, Math.min(3, Math.floor((globalThis.navigator?.hardwareConcurrency ?? 2) / 2))) },
  () => ({
    waiting: 0,
    jobs: filterWorkerJobs(
      () =>
        new Worker(new URL('../../engines/filters/filter-worker.ts', import.meta.url), { type: 'module' }),
    ),
  }),
);

/**
 * Filters an image in the least busy worker, in place. Large images always go to the first worker, which
 * distributes them to all cores.
 */
export async function filterInWorker(job: FilterJob, controls?: WorkControls): Promise<Bytes> {
  const worker =
    bandCount(job) > 1
      ? workers[0]
      : workers.reduce((best, each) => (each.waiting < best.waiting ? each : best));
  worker.waiting++;
  try {
    takeAnswer(await worker.jobs.run(job, controls), job.bytes);
    return job.bytes;
  } finally {
    worker.waiting--;
  }
}

/** The time without new drafts after which a slider counts as released, in milliseconds. */
const PAUSE = 120;

export type Finish = (run: (job: FilterJob) => Promise<Bytes>) => Promise<void>;

/** Jobs by image. A newer job replaces an older one for the same image. */
type Queue = Map<string, Finish>;
/** Jobs for images that aren't shown yet, and for those shown as drafts. */
const missing: Queue = new Map();
const drafts: Queue = new Map();
const busy = new Set<Queue>();
/** Jobs that were replaced before they started. */
const givenUp = new WeakSet<Finish>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Creates the first draft of an image in a worker. */
export function beginSoon(name: string, begin: Finish): void {
  enqueue(missing, name, begin);
  // Starts after the current frame.
  setTimeout(() => workOn(missing));
}

/** Creates the final version of an image in a worker while a draft is shown. */
export function finishLater(name: string, finish: Finish): void {
  enqueue(drafts, name, finish);
  clearTimeout(timer);
  timer = setTimeout(() => workOn(drafts), PAUSE);
}

/** Whether a job must be requested again because its image is shown once more, for example after Undo. */
export function wasGivenUp(work: Finish | undefined): work is Finish {
  return !!work && givenUp.has(work);
}

function enqueue(queue: Queue, name: string, work: Finish): void {
  const older = queue.get(name);
  if (older) givenUp.add(older);
  givenUp.delete(work);
  queue.set(name, work);
}

async function workOn(queue: Queue): Promise<void> {
  if (busy.has(queue)) return;
  busy.add(queue);
  await Promise.all(workers.map(() => takeFrom(queue)));
  busy.delete(queue);
}

/** Runs all jobs of a queue one after the other. */
async function takeFrom(queue: Queue): Promise<void> {
  for (const [name, work] of queue) {
    queue.delete(name);
    try {
      await work(filterInWorker);
      pictureHook.emit('done');
    } catch (error) {
      // The current draft stays visible.
      console.warn(error);
    }
  }
}
