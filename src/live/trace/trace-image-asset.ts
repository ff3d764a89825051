import type { WorkControls } from '../../base/long-work';
import { WorkerJobs } from '../../base/worker-jobs';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { loadImagePixels, naturalImageSize } from '../../raster/image-pixels';
import { normalizeTraceOptions, traceWorkingSize } from './engine/trace-options';
import type { TraceResult } from './engine/trace-result';
import { runTraceJob, type TraceJob } from './trace-job';
import { documentSwatchColors, type KeyedTraceResult, traceResultKey, usesSwatches } from './trace-object';

const worker = new WorkerJobs<TraceJob, TraceResult>({
  start: () => new Worker(new URL('./trace-worker.ts', import.meta.url), { type: 'module' }),
  inPage: (job, { onProgress }) => runTraceJob(job, onProgress),
  tooMuch: 'The image is too large to be traced.',
});

/** Traces the picture of an image node beside the page. */
export async function traceImageAsset(
  doc: DocumentView,
  { asset }: ImageNode,
  given: unknown,
  controls: WorkControls = {},
): Promise<KeyedTraceResult> {
  const options = normalizeTraceOptions(given);
  const key = traceResultKey(doc, asset, options);
  const swatches = usesSwatches(options) ? documentSwatchColors(doc) : null;
  const natural = await naturalImageSize(doc, asset);
  const { w, h } = traceWorkingSize(natural.width, natural.height, options.detail);
  const { width, height, data } = await loadImagePixels(doc, asset, { width: w, height: h });
  const extra = { scale: w / natural.width, swatches };
  const result = await worker.run({ image: { width, height, data }, options, extra }, controls);
  return { ...result, key };
}
