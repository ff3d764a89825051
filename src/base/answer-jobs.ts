import type { OnProgress } from './long-work';
import { isExpectedError } from './user-error';

/**
 * Messages from a worker to the page: first that its script runs, then for each job any number of progress
 * messages and one result or failure. A worker gets one job at a time.
 */
export type WorkerMessage<Answer> =
  | { isReady: true }
  | { share: number }
  | { answer: Answer }
  | { failure: string; reason: 'told' | 'memory' | 'fault' };

/**
 * Runs in a worker and answers the requests of `WorkerJobs`. `buffers` returns the buffers of a result that
 * are transferred instead of copied.
 */
export function answerJobs<Request, Answer>(
  work: (request: Request, onProgress: OnProgress) => Answer | Promise<Answer>,
  buffers: (answer: Answer) => Transferable[] = () => [],
): void {
  const post = (message: WorkerMessage<Answer>, transfer: Transferable[] = []) =>
    self.postMessage(message, { transfer });
  self.addEventListener('message', async ({ data }: MessageEvent<Request>) => {
    let lastPercent = 0;
    const onProgress = (share: number) => {
      const percent = Math.floor(share * 100);
      if (percent !== lastPercent) post({ share });
      lastPercent = percent;
    };
    try {
      const answer = await work(data, onProgress);
      post({ answer }, buffers(answer));
    } catch (error) {
      post({ failure: (error as Error)?.message || String(error), reason: reasonOf(error) });
    }
  });
  post({ isReady: true });
}

function reasonOf(error: unknown): 'told' | 'memory' | 'fault' {
  if (isExpectedError(error)) return 'told';
  // Browsers have no specific error type for this.
  return /\bmemory\b|allocation failed/i.test(String(error)) ? 'memory' : 'fault';
}
