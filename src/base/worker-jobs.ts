import type { WorkerMessage } from './answer-jobs';
import type { WorkControls } from './long-work';
import { nextTask } from './time-slices';
import { UserError } from './user-error';

export interface WorkerKind<Request, Answer> {
  /**
   * Starts the worker, whose script calls `answerJobs`. Its URL must be written inside `new Worker` for the
   * bundler.
   */
  start(): Worker;
  /** Runs a job in the page if no worker is available. */
  inPage(request: Request, controls: WorkControls): Answer | Promise<Answer>;
  /**
   * Returns the message to send for a request, and the buffers to transfer instead of copying. Called again
   * for a second try, so the request must keep its own buffers.
   */
  pack?(request: Request): { message: Request; buffers: Transferable[] };
  /** Error message for a job that needs too much memory or never ends. */
  tooMuch: string;
}

/** Milliseconds without a message after which a worker counts as stuck. Far more than any real job takes. */
const SILENCE = 60_000;

interface Job<Request, Answer> {
  request: Request;
  controls: WorkControls;
  resolve(answer: Answer): void;
  reject(error: unknown): void;
  /** Whether a worker has already been lost during this job. */
  isSecondTry: boolean;
}

/**
 * Runs jobs in a worker, one after another. If a worker crashes or stops responding, it is replaced and the
 * job is tried again. A job that fails in this way twice is rejected. It is never run in the page, which
 * would crash instead.
 */
export class WorkerJobs<Request, Answer> {
  private readonly kind: WorkerKind<Request, Answer>;
  /** The first one is running. */
  private readonly jobs: Job<Request, Answer>[] = [];
  private worker: Worker | null = null;
  /** Whether the worker's script has started. If it can't, no worker is available. */
  private isReady = false;
  private isPageAlone = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(kind: WorkerKind<Request, Answer>) {
    this.kind = kind;
  }

  /** Runs a job. The request isn't modified. Errors in the worker are thrown here with the same message. */
  async run(request: Request, controls: WorkControls = {}): Promise<Answer> {
    const { signal } = controls;
    signal?.throwIfAborted();
    let cancel = () => {};
    try {
      return await new Promise<Answer>((resolve, reject) => {
        const job = { request, controls, resolve, reject, isSecondTry: false };
        cancel = () => {
          this.drop(job);
          reject(signal!.reason);
        };
        signal?.addEventListener('abort', cancel);
        this.jobs.push(job);
        if (this.jobs.length === 1) this.begin();
      });
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  /** Ends the worker. The promises of its jobs never settle. */
  end(): void {
    this.jobs.length = 0;
    this.dismiss();
  }

  private begin(): void {
    const [job] = this.jobs;
    if (!job) return;
    const worker = this.startedWorker();
    if (!worker) {
      for (const each of this.jobs.splice(0)) this.doInPage(each);
      return;
    }
    this.watch();
    try {
      const { message, buffers } = this.kind.pack?.(job.request) ?? { message: job.request, buffers: [] };
      worker.postMessage(message, buffers);
    } catch (error) {
      this.finish().reject(error);
    }
  }

  private startedWorker(): Worker | null {
    if (this.worker || this.isPageAlone) return this.worker;
    try {
      const worker = this.kind.start();
      const hear = (type: string, answer: (event: Event) => void) =>
        worker.addEventListener(type, event => {
          if (worker === this.worker) answer(event);
        });
      hear('message', event => this.take((event as MessageEvent<WorkerMessage<Answer>>).data));
      hear('messageerror', () => this.replace());
      hear('error', event => {
        event.preventDefault();
        this.isPageAlone = !this.isReady;
        this.replace();
      });
      this.worker = worker;
    } catch {
      this.isPageAlone = true;
    }
    return this.worker;
  }

  private take(message: WorkerMessage<Answer>): void {
    this.isReady = true;
    this.watch();
    if ('share' in message) this.jobs[0].controls.onProgress?.(message.share);
    else if ('answer' in message) this.finish().resolve(message.answer);
    else if ('failure' in message) {
      const { failure, reason } = message;
      // A worker that has run out of memory doesn't release it.
      if (reason === 'memory') this.dismiss();
      this.finish().reject(
        reason === 'fault'
          ? new Error(failure)
          : new UserError(reason === 'memory' ? this.kind.tooMuch : failure),
      );
    }
  }

  /** Removes the running job from the list and starts the next one. */
  private finish(): Job<Request, Answer> {
    clearTimeout(this.timer);
    const job = this.jobs.shift()!;
    this.begin();
    return job;
  }

  private drop(job: Job<Request, Answer>): void {
    const index = this.jobs.indexOf(job);
    if (index < 0) return;
    this.jobs.splice(index, 1);
    if (index > 0) return;
    this.dismiss();
    this.begin();
  }

  private watch(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.replace(), SILENCE);
  }

  /** Continues with a new worker, or in the page if there are no workers. */
  private replace(): void {
    this.dismiss();
    const [job] = this.jobs;
    if (!job) return;
    if (job.isSecondTry && !this.isPageAlone) this.finish().reject(new UserError(this.kind.tooMuch));
    else {
      job.isSecondTry = true;
      this.begin();
    }
  }

  private dismiss(): void {
    clearTimeout(this.timer);
    this.worker?.terminate();
    this.worker = null;
    this.isReady = false;
  }

  private async doInPage({ request, controls, resolve, reject }: Job<Request, Answer>): Promise<void> {
    await nextTask();
    if (controls.signal?.aborted) return;
    try {
      resolve(await this.kind.inPage(request, controls));
    } catch (error) {
      reject(error);
    }
  }
}
