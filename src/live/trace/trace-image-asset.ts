/*
 * Gets images traced by handing pixels, normalized options and a scale to worker jobs. An image in
 * a document is loaded at working size and goes through one worker shared by the module, and its
 * result carries a key for a later check. Loose pixels are resized here and get a worker that ends
 * with the job.
 */
import type { WorkControls } from '../../base/long-work';
import type { RasterImage } from '../../base/raster-image';
import { resizePixels } from '../../base/resize-pixels';
import { WorkerJobs } from '../../base/worker-jobs';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { normalizeTraceOptions, traceWorkingSize } from '../../engines/tracing/trace-options';
import type { TraceExtras } from '../../engines/tracing/trace-pixels';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { loadImagePixels, naturalImageSize } from '../../raster/image-pixels';
import { runTraceJob, type TraceJob } from './trace-job';
import { documentSwatchColors, type KeyedTraceResult, traceResultKey, usesSwatches } from './trace-object';

const newWorker = () =>
  new WorkerJobs<TraceJob, TraceResult>({
    start: () => new Worker(new URL('./trace-worker.ts', import.meta.url), { type: 'module' }),
    // Runs the same job function in the page, so both routes take the same `TraceJob`.
    inPage: (job, { onProgress }) => runTraceJob(job, onProgress),
    tooMuch: 'The image is too large to be traced.',
  });

const worker = newWorker();

/** Traces the image of a node in a worker. */
export async function traceImageAsset(
  doc: DocumentView,
  { asset }: ImageNode,
  given: unknown,
  controls: WorkControls = {},
): Promise<KeyedTraceResult> {
  const options = normalizeTraceOptions(given);
  // Key and swatches are read before the first `await`, so they describe the document as it was at
  // the start. If the image or the options change during the work, `storeTraceResult` finds
  // another key and drops the result.
  const key = traceResultKey(doc, asset, options);
  const swatches = usesSwatches(options) ? documentSwatchColors(doc) : null;
  const natural = await naturalImageSize(doc, asset);
  const { w, h } = traceWorkingSize(natural.width, natural.height, options.detail);
  const { width, height, data } = await loadImagePixels(doc, asset, { width: w, height: h });
  // Working pixels per original pixel: an image 1600 wide that is traced at 400 gives 0.25.
  const extra = { scale: w / natural.width, swatches };
  const result = await worker.run({ image: { width, height, data }, options, extra }, controls);
  return { ...result, key };
}

/** Traces an image that isn't part of a document, in a worker of its own. */
export async function traceInWorker(
  pixels: RasterImage,
  given: unknown,
  extra: Pick<TraceExtras, 'keepsInnerWhite'> = {},
  controls: WorkControls = {},
): Promise<TraceResult> {
  const options = normalizeTraceOptions(given);
  const { w, h } = traceWorkingSize(pixels.width, pixels.height, options.detail);
  const own = newWorker();
  try {
    const image = resizePixels(pixels, w, h);
    return await own.run({ image, options, extra: { ...extra, scale: w / pixels.width } }, controls);
  } finally {
    // Runs after a failure too, so no worker is left behind.
    own.end();
  }
}
