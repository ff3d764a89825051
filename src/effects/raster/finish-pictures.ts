import type { WorkControls } from '../../base/long-work';
import { pictureHook } from '../../core/render/node-pictures';
import { bandCount } from '../../engines/filters/filter-bands';
import type { FilterJob } from '../../engines/filters/filter-job';
import { filterWorkerJobs } from '../../engines/filters/filter-worker-jobs';
import { takeAnswer } from '../../engines/filters/handed-bytes';

type Bytes = FilterJob['bytes'];

/** Pictures don't need each other; more workers than these would hold too much memory. */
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
 * Works on a picture beside the page, in the worker that has the least to do. Large pictures all go to the first one, which
 * has every core work on them. What the picture becomes stands in the job's own bytes.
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

/** After this time without a new draft, a slider counts as released. */
const PAUSE = 120;

export type Finish = (run: (job: FilterJob) => Promise<Bytes>) => Promise<void>;

/** Work by what it makes a picture of: of several only the newest counts. */
type Queue = Map<string, Finish>;
/** Pictures of which nothing is shown yet, and those of which there are drafts. */
const missing: Queue = new Map();
const drafts: Queue = new Map();
const busy = new Set<Queue>();
/** Work that was never begun, since something newer took its place. */
const givenUp = new WeakSet<Finish>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Has the first draft of a picture made beside the page. */
export function beginSoon(name: string, begin: Finish): void {
  enqueue(missing, name, begin);
  // The frame that asks for it comes first.
  setTimeout(() => workOn(missing));
}

/** Has a picture finished beside the page, of which the screen shows a draft. */
export function finishLater(name: string, finish: Finish): void {
  enqueue(drafts, name, finish);
  clearTimeout(timer);
  timer = setTimeout(() => workOn(drafts), PAUSE);
}

/** Whether work has to be asked for again, because its picture is shown once more: Undo brings back earlier ones. */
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

/** Does one piece of work after the other until there are none. */
async function takeFrom(queue: Queue): Promise<void> {
  for (const [name, work] of queue) {
    queue.delete(name);
    try {
      await work(filterInWorker);
      pictureHook.emit('done');
    } catch (error) {
      // What is shown stays, which is more than nothing.
      console.warn(error);
    }
  }
}
