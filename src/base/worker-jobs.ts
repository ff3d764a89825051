import type { WorkerMessage } from './answer-jobs';
import type { WorkControls } from './long-work';
import { nextTask } from './time-slices';
import { UserError } from './user-error';

export interface WorkerKind<Request, Answer> {
  /** Starts the worker, whose script calls `answerJobs`. Its address has to stand in `new Worker` for the bundler. */
  start(): Worker;
  /** Does a job where no worker can be had. */
  inPage(request: Request, controls: WorkControls): Answer | Promise<Answer>;
  /**
   * What is sent in place of a request, with those of its buffers that are handed over and not copied. It is asked again
   * for a second try, so that the request has to keep its own.
   */
  pack?(request: Request): { message: Request; buffers: Transferable[] };
  /** What people are told of a job that needs too much memory or never ends. */
  tooMuch: string;
  /** After so many milliseconds without a word a worker counts as stuck: far more than any real job takes. */
  silence?: number;
}

interface Job<Request, Answer> {
  request: Request;
  controls: WorkControls;
  resolve(answer: Answer): void;
  reject(error: unknown): void;
  /** Whether a worker was lost over it before. */
  isSecondTry: boolean;
}

/**
 * Work that a worker does one job after the other, so that the page goes on. No job is lost: a worker that dies or falls
 * silent is replaced, and only the job that does it to two is given up. It is never tried in the page, which would die
 * instead.
 */
export class WorkerJobs<Request, Answer> {
  private readonly kind: WorkerKind<Request, Answer>;
  /** The first one is under way. */
  private readonly jobs: Job<Request, Answer>[] = [];
  private worker: Worker | null = null;
  /** Whether the worker's script has begun: if it can't, there are none to be had. */
  private isReady = false;
  private isPageAlone = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(kind: WorkerKind<Request, Answer>) {
    this.kind = kind;
  }

  /** The request stays as it is; what fails in the worker fails here with the same message. */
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

  /** Lets the worker go. Nobody hears of what it was doing. */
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
      // What has filled its memory once keeps it.
      if (reason === 'memory') this.dismiss();
      this.finish().reject(
        reason === 'fault'
          ? new Error(failure)
          : new UserError(reason === 'memory' ? this.kind.tooMuch : failure),
      );
    }
  }

  /** Takes the job that is under way off the list, and begins the next one. */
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
    this.timer = setTimeout(() => this.replace(), this.kind.silence ?? 60_000);
  }

  /** Goes on with a new worker, or in the page where that is all there is. */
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
