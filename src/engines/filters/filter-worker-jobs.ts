import { WorkerJobs } from '../../base/worker-jobs';
import { type FilterJob, runFilterJob } from './filter-job';
import { bytesToHand } from './handed-bytes';

/**
 * Creates a queue for workers that run `filter-worker.ts`. Copies the bytes of each job. Callers should pass
 * results to `takeAnswer`, which reuses their memory.
 */
export function filterWorkerJobs(start: () => Worker): WorkerJobs<FilterJob, FilterJob['bytes']> {
  const withOwnBytes = (job: FilterJob) => ({ ...job, bytes: bytesToHand(job.bytes) });
  return new WorkerJobs({
    start,
    pack(job) {
      const message = withOwnBytes(job);
      return { message, buffers: [message.bytes.buffer] };
    },
    inPage: (job, { onProgress }) => runFilterJob(withOwnBytes(job), onProgress),
    tooMuch: 'An object is too large for its effects.',
  });
}
