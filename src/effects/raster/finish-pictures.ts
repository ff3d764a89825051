import { WorkerJobs } from '../../base/worker-jobs';
import { pictureHook } from '../../core/render/node-pictures';
import { type FilterJob, runFilterJob } from '../../filters/pixel/filter-job';

type Bytes = FilterJob['bytes'];

const worker = new WorkerJobs<FilterJob, Bytes>({
  start: () =>
    new Worker(new URL('../../filters/pixel/filter-worker.ts', import.meta.url), { type: 'module' }),
  inPage: runFilterJob,
  tooMuch: 'The object is too large for its effects, which are shown roughly.',
});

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
  for (const [name, finish] of drafts) {
    drafts.delete(name);
    try {
      await finish(job => worker.run(job));
      pictureHook.emit('done');
    } catch (error) {
      // The draft stays, which is more than nothing.
      console.warn(error);
    }
  }
  isWorking = false;
}
