import { WorkerJobs } from '../../base/worker-jobs';
import { type FilterJob, runFilterJob } from './filter-job';
import { bytesToHand } from './handed-bytes';

/**
 * Work for a worker whose script is `filter-worker.ts`. The job keeps its bytes; who has read an answer hands its memory
 * back by `takeAnswer`.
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
