import type { WorkControls } from '../../base/long-work';
import { WorkerJobs } from '../../base/worker-jobs';
import { pictureHook } from '../../core/render/node-pictures';
import { type FilterJob, runFilterJob } from '../../filters/pixel/filter-job';

type Bytes = FilterJob['bytes'];

/** Pictures don't need each other; more workers than these would hold too much memory. */
const workers = Array.from(
  { length: Math.max(1, Math.min(3, Math.floor(navigator.hardwareConcurrency / 2))) },
  () => ({
    waiting: 0,
    jobs: new WorkerJobs<FilterJob, Bytes>({
      start: () =>
        new Worker(new URL('../../filters/pixel/filter-worker.ts', import.meta.url), { type: 'module' }),
      inPage: (job, { onProgress }) => runFilterJob(job, onProgress),
      tooMuch: 'An object is too large for its effects.',
    }),
  }),
);

/** Works on a picture beside the page, in the worker that has the least to do. */
export async function filterInWorker(job: FilterJob, controls?: WorkControls): Promise<Bytes> {
  const worker = workers.reduce((best, each) => (each.waiting < best.waiting ? each : best));
  worker.waiting++;
  try {
    return await worker.jobs.run(job, controls);
  } finally {
    worker.waiting--;
  }
}

/** After this time without a new draft, a slider counts as released. */
const PAUSE = 120;

export type Finish = (run: (job: FilterJob) => Promise<Bytes>) => Promise<void>;

/** Pictures of which only drafts are shown, by what they are pictures of: of several only the newest is finished. */
const drafts = new Map<string, Finish>();
let timer: ReturnType<typeof setTimeout> | undefined;
let isWorking = false;

/** Has a picture finished beside the page, of which the screen shows a draft. */
export function finishLater(name: string, finish: Finish): void {
  drafts.set(name, finish);
  clearTimeout(timer);
  timer = setTimeout(finishAll, PAUSE);
}

async function finishAll(): Promise<void> {
  if (isWorking) return;
  isWorking = true;
  await Promise.all(workers.map(finishOnes));
  isWorking = false;
}

/** Finishes one draft after the other until there are none. */
async function finishOnes(): Promise<void> {
  for (const [name, finish] of drafts) {
    drafts.delete(name);
    try {
      await finish(filterInWorker);
      pictureHook.emit('done');
    } catch (error) {
      // The draft stays, which is more than nothing.
      console.warn(error);
    }
  }
}
