import type { WorkControls } from '../../base/long-work';
import { bandCount } from '../../engines/filters/filter-bands';
import type { FilterJob } from '../../engines/filters/filter-job';
import { filterWorkerJobs } from '../../engines/filters/filter-worker-jobs';
import { takeAnswer } from '../../engines/filters/handed-bytes';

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
export async function filterInWorker(job: FilterJob, controls?: WorkControls): Promise<FilterJob['bytes']> {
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

/** The time without new requests after which a hand counts as resting, in milliseconds. */
const REST = 120;

/** Work on images by name. Newer work replaces older work of the same name that hasn't begun. */
class Queue {
  private readonly waiting = new Map<string, () => Promise<void>>();
  private readonly running = new Set<string>();
  private busy = 0;

  add(name: string, work: () => Promise<void>): void {
    this.waiting.set(name, work);
  }

  /** Takes up work for one more worker, if there is any. */
  async run(): Promise<void> {
    if (this.busy === workers.length) return;
    this.busy++;
    for (const [name, work] of this.waiting) {
      // The worker that is busy with an earlier request comes to this one later.
      if (this.running.has(name)) continue;
      this.waiting.delete(name);
      this.running.add(name);
      // After an error, the object stays as it is shown.
      await work().catch(error => console.warn(error));
      this.running.delete(name);
    }
    this.busy--;
  }
}

const soon = new Queue();
const onRest = new Queue();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Runs work that needs a worker after the current frame. */
export function runSoon(name: string, work: () => Promise<void>): void {
  soon.add(name, work);
  setTimeout(() => soon.run());
}

/** Runs work that needs a worker as soon as the hand rests. */
export function runOnRest(name: string, work: () => Promise<void>): void {
  onRest.add(name, work);
  clearTimeout(timer);
  timer = setTimeout(() => {
    for (const _ of workers) onRest.run();
  }, REST);
}
