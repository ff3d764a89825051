import type { OnProgress } from './long-work';
import { isExpectedError } from './user-error';

/**
 * What a worker tells the page: that its script runs, then for each job any number of shares and one answer or failure.
 * It gets one job at a time.
 */
export type WorkerMessage<Answer> =
  | { isReady: true }
  | { share: number }
  | { answer: Answer }
  | { failure: string; reason: 'told' | 'memory' | 'fault' };

/**
 * The whole script of a worker: does what `WorkerJobs` in the page asks for. `buffers` are those of an answer that are
 * handed over instead of copied.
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
  // Browsers have no error of its own for this.
  return /\bmemory\b|allocation failed/i.test(String(error)) ? 'memory' : 'fault';
}
