/*
 * Defines the message that describes one trace and the function that passes its parts to
 * `tracePixels`, reporting progress if asked to.
 */
import type { OnProgress } from '../../base/long-work';
import type { RasterImage } from '../../base/raster-image';
import type { TraceOptions } from '../../engines/tracing/trace-options';
import { type TraceExtras, tracePixels } from '../../engines/tracing/trace-pixels';
import type { TraceResult } from '../../engines/tracing/trace-result';

/** A job for the worker. */
export interface TraceJob {
  image: RasterImage;
  /**
   * May be incomplete by type, but `traceImageAsset` and `traceInWorker` both send normalized
   * options.
   */
  options: Partial<TraceOptions>;
  extra: TraceExtras;
}

export function runTraceJob({ image, options, extra }: TraceJob, onProgress?: OnProgress): TraceResult {
  return tracePixels(image, options, extra, onProgress);
}
