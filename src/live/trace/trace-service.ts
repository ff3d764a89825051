/*
 * Keeps trace results in step with the document by running traces in the background. A committed
 * change leads to a check for stale traces, which get a job with a timer; when it fires, the job
 * joins a promise chain that runs one trace after another. The jobs map decides what still counts:
 * a replaced or canceled job is no longer in it, so its result, progress and errors are dropped.
 * For files, a separate function renews stale traces directly, without jobs.
 */
import { loadOnce } from '../../base/load-once';
import { isCanceled } from '../../base/long-work';
import type { Document } from '../../core/document/document';
import { walkArtwork } from '../../core/document/document-view';
import { transactionsEnded } from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import {
  isTraceObject,
  isTraceStale,
  type TraceNode,
  traceResultKey,
  traceSourceImage,
} from './trace-object';

declare module '../../shell/app/app' {
  interface AppEvents {
    /** Progress of a trace that is being updated, from 0 to 1, or null when it has ended. */
    'trace-progress': { doc: Document; id: string; value: number | null };
  }
  interface AppExtras {
    traceService?: TraceService;
  }
}

/**
 * Both modules are imported on first use, so the tracing code isn't loaded until a trace is
 * needed.
 */
const tracing = loadOnce(() => import('./trace-image-asset'));
const edits = loadOnce(() => import('./trace-edits'));

export const TRACE_FAILED = 'The image could not be traced.';

/** The time without further edits after which a trace is updated, in milliseconds. */
const EDIT_DELAY = 280;

interface TraceJob {
  /** Key of the expected result. Changes that don't affect it don't restart the job. */
  key: string;
  cancelling: AbortController;
  timer?: ReturnType<typeof setTimeout>;
  value: number;
}

/** Updates traces one at a time whenever their options, their image or the swatches change. */
export class TraceService {
  private readonly app: App;
  /**
   * Holds at most one job per trace id in a watched document. isCurrent compares jobs by identity,
   * so a replaced job doesn't pass even if its key is the same.
   */
  private readonly jobs = new Map<Document, Map<string, TraceJob>>();
  /** Resolves when the last queued trace is done. */
  private row: Promise<unknown> = Promise.resolve();

  constructor(app: App) {
    this.app = app;
  }

  /** Watches a document. Returns a function that stops watching. */
  watch(doc: Document): () => void {
    this.jobs.set(doc, new Map());
    const forget = doc.on('change', ({ ids, commit, amend }) => {
      if (!commit || amend) return;
      // A change of the root can alter the swatches, which traces may depend on, so the whole
      // document is scanned.
      if (ids.has('root')) this.scan(doc);
      for (const id of ids) this.look(doc, id);
    });
    this.scan(doc);
    return () => {
      forget();
      for (const id of [...this.jobs.get(doc)!.keys()]) this.cancel(doc, id);
      this.jobs.delete(doc);
    };
  }

  scan(doc: Document): void {
    doc.walk(node => {
      if (isTraceStale(doc, node)) this.refresh(doc, node.id);
    });
  }

  progress(doc: Document, id: string): number | null {
    return this.jobs.get(doc)?.get(id)?.value ?? null;
  }

  cancel(doc: Document, id: string): void {
    const job = this.jobs.get(doc)?.get(id);
    if (!job) return;
    clearTimeout(job.timer);
    // The job is taken out before the abort, so run no longer finds it current when the
    // cancellation reaches it.
    this.end(doc, id, job);
    job.cancelling.abort();
  }

  /** Traces an image again after a delay in milliseconds. */
  schedule(doc: Document, id: string, delay = 0): void {
    this.cancel(doc, id);
    const job: TraceJob = { key: wantedKey(doc, id), cancelling: new AbortController(), value: 0 };
    this.jobs.get(doc)?.set(id, job);
    this.tell(doc, id, 0);
    job.timer = setTimeout(() => {
      // run handles a failed trace itself, so the jobs queued after it still start.
      this.row = this.row.then(() => this.run(doc, id, job));
    }, delay);
  }

  /**
   * The changed node may be the trace or a direct child such as its source image. If an edit, for
   * instance an undo, makes the stored result fit again, the pending job is canceled.
   */
  private look(doc: Document, changed: string): void {
    const node = doc.get(changed);
    const trace = isTraceObject(node) ? node : doc.get(node?.parent ?? '');
    if (!isTraceObject(trace)) return;
    if (isTraceStale(doc, trace)) this.refresh(doc, trace.id, EDIT_DELAY);
    else this.cancel(doc, trace.id);
  }

  /**
   * A job that is already working toward the wanted key keeps going. Without a delay, schedule's
   * default of 0 applies.
   */
  private refresh(doc: Document, id: string, delay?: number): void {
    if (this.jobs.get(doc)?.get(id)?.key !== wantedKey(doc, id)) this.schedule(doc, id, delay);
  }

  private isCurrent(doc: Document, id: string, job: TraceJob): boolean {
    return this.jobs.get(doc)?.get(id) === job;
  }

  private async run(doc: Document, id: string, job: TraceJob): Promise<void> {
    const node = doc.get(id);
    const image = isTraceObject(node) && traceSourceImage(doc, node);
    try {
      if (!image || !this.isCurrent(doc, id, job)) return;
      const onProgress = (value: number) => {
        job.value = value;
        if (this.isCurrent(doc, id, job)) this.tell(doc, id, value);
      };
      const { traceImageAsset } = await tracing();
      const { signal } = job.cancelling;
      const result = await traceImageAsset(doc, image, node.live.options, { onProgress, signal });
      const { storeTraceResult } = await edits();
      // The result waits for open transactions to end. The job is then checked again because it
      // may have been replaced during the waits.
      await transactionsEnded(doc);
      if (this.isCurrent(doc, id, job)) storeTraceResult(doc, id, result);
    } catch (error) {
      if (!isCanceled(error) && this.isCurrent(doc, id, job))
        this.app.notify((error as Error).message || TRACE_FAILED, { error: true });
    } finally {
      this.end(doc, id, job);
    }
  }

  private end(doc: Document, id: string, job: TraceJob): void {
    if (!this.isCurrent(doc, id, job)) return;
    this.jobs.get(doc)!.delete(id);
    this.tell(doc, id, null);
  }

  private tell(doc: Document, id: string, value: number | null): void {
    this.app.emit('trace-progress', { doc, id, value });
  }
}

/** Updates all visible traces that are out of date, before a document is written to a file. */
export async function renewTraces(still: Document, signal?: AbortSignal): Promise<void> {
  const stale: TraceNode[] = [];
  walkArtwork(still, node => {
    if (isTraceStale(still, node)) stale.push(node as TraceNode);
    return !node.hidden;
  });
  if (!stale.length) return;
  const [{ traceImageAsset }, { storeTraceResult }] = await Promise.all([tracing(), edits()]);
  const failures: unknown[] = [];
  for (const trace of stale)
    try {
      const image = traceSourceImage(still, trace)!;
      storeTraceResult(still, trace.id, await traceImageAsset(still, image, trace.live.options, { signal }));
    } catch (error) {
      // A cancellation ends the whole loop. Other errors are kept so that the remaining traces
      // still get their turn, and the first one is thrown at the end.
      signal?.throwIfAborted();
      failures.push(error);
    }
  if (failures.length) throw failures[0];
}

/**
 * Key of the result that the trace's present image and options call for, or an empty string when
 * there is no trace or no source image.
 */
function wantedKey(doc: Document, id: string): string {
  const trace = doc.get(id);
  const image = isTraceObject(trace) && traceSourceImage(doc, trace);
  return image ? traceResultKey(doc, image.asset, trace.live.options) : '';
}
