import { answerJobs } from '../../base/answer-jobs';
import type { OnProgress } from '../../base/long-work';
import { bandCount, bandsOf, joinBands } from './filter-bands';
import { type FilterJob, runFilterJob } from './filter-job';
import { filterWorkerJobs } from './filter-worker-jobs';

/** Script of the worker that runs filters in the background. Splits large images between several workers. */
answerJobs(
  (job: FilterJob, onProgress) => {
    const count = job.band ? 1 : bandCount(job);
    return count > 1 ? runInBands(job, count, onProgress) : runFilterJob(job, onProgress);
  },
  bytes => [bytes.buffer],
);

/**
 * Workers for the bands. They are stopped after being idle for `REST` milliseconds, or together with this
 * worker.
 */
const others: ReturnType<typeof filterWorkerJobs>[] = [];
const REST = 60_000;
let timer: ReturnType<typeof setTimeout> | undefined;

async function runInBands(
  job: FilterJob,
  count: number,
  onProgress: OnProgress,
): Promise<FilterJob['bytes']> {
  clearTimeout(timer);
  while (others.length < count) others.push(filterWorkerJobs(startAnother));
  const shares = new Array<number>(count).fill(0);
  try {
    const answers = bandsOf(job, count).map((band, n) =>
      others[n].run(band, {
        onProgress(share) {
          shares[n] = share;
          onProgress(shares.reduce((sum, each) => sum + each) / count);
        },
      }),
    );
    return joinBands(job.bytes, await Promise.all(answers));
  } finally {
    timer = setTimeout(() => {
      for (const worker of others.splice(0)) worker.end();
    }, REST);
  }
}

/** Uses the current URL, because the bundler doesn't support a script that refers to itself. */
function startAnother(): Worker {
  return new Worker(self.location.href, { type: 'module' });
}
