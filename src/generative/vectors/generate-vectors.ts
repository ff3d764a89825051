/*
 * Requests several pictures at once and turns each into vector shapes: generate, download, crop if
 * a place is given, then trace. Each picture has its own share of the progress, where the first
 * half stands for the service and the second for tracing. A picture that fails is only counted as
 * long as another succeeds, whereas an abort discards everything. Failures are turned into errors
 * with a readable message on the way.
 */
import type { WorkControls } from '../../base/long-work';
import type { RasterImage } from '../../base/raster-image';
import type { TraceOptions } from '../../engines/tracing/trace-options';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { traceInWorker } from '../../live/trace/trace-image-asset';
import { cropPixelBlock } from '../../pictures/crop/crop-image';
import { type GenerativeProvider, raceAbort } from '../service/access';
import { downloadPicture } from '../service/download-picture';
import { describeGenerativeError, GenerativeError, isAbortError, makeAbortError } from '../service/failures';
import type { Proportion } from '../service/prompt-text';
import { buildImagePrompt, type GenerationSettings, vectorTraceOptions } from './picture-prompt';

export interface Generation {
  results: TraceResult[];
  /** The number of requested pictures that failed. */
  failed: number;
}

/** While the service works, the progress approaches this value at a rate given by the usual time. */
const WAITING = 0.45;
/**
 * In milliseconds. After 9 seconds the waiting share is 0.45 × (1 − 1/e), or about 0.28.
 */
const USUAL_WAIT = 9000;

/** Generates pictures from a description and traces them. Throws only if all of them fail. */
export async function generateVectors(
  provider: GenerativeProvider,
  settings: GenerationSettings,
  count: number,
  { signal, onProgress }: WorkControls,
): Promise<Generation> {
  const prompt = buildImagePrompt(settings);
  const traceOptions = vectorTraceOptions(settings);
  const { ratio } = settings;
  const shares: number[] = Array(count).fill(0);
  // Reports the mean of all shares, and nothing if the share hasn't changed. With three pictures,
  // one at 0.5 and two at 0 give about 0.17.
  const tell = (index: number, share: number) => {
    if (share === shares[index]) return;
    shares[index] = share;
    onProgress?.(shares.reduce((sum, each) => sum + each) / shares.length);
  };
  const start = Date.now();
  const timer = setInterval(() => {
    const waited = WAITING * (1 - Math.exp((start - Date.now()) / USUAL_WAIT));
    // Moves only pictures that are still waiting. The estimate stays below 0.5, the value set once
    // the service has answered, and the maximum keeps a share from going back.
    for (const [i, share] of shares.entries()) if (share < 0.5) tell(i, Math.max(share, waited));
  }, 250);

  const generate = async (index: number): Promise<TraceResult> => {
    const answer = await raceAbort(provider.txt2img(prompt, { ratio }, signal), signal).catch(error => {
      // Aborts pass unchanged, because the check after all pictures have settled recognizes them
      // by their kind.
      if (isAbortError(error)) throw error;
      const message = describeGenerativeError(error, 'The picture could not be generated. Try again.');
      throw new GenerativeError(message);
    });
    tell(index, 0.5);
    const picture = await raceAbort(downloadPicture(answer), signal);
    const pixels = settings.place ? cutTo(settings.place, picture) : picture;
    const result = await traceGeneratedPicture(pixels, traceOptions, {
      signal,
      onProgress: share => tell(index, 0.5 + share / 2),
    });
    // A trace without shapes counts as a failed picture, so it never reaches the results as empty
    // art.
    if (!result.shapes.length)
      throw new GenerativeError('The generated picture had nothing to trace. Try another description.');
    return result;
  };

  try {
    // Waits for every picture, so that one failure doesn't discard the others.
    const outcomes = await Promise.allSettled(shares.map((_, i) => generate(i)));
    const failures = outcomes.flatMap(each => (each.status === 'rejected' ? [each.reason] : []));
    if (signal?.aborted || failures.some(isAbortError)) throw makeAbortError();
    const results = outcomes.flatMap(each => (each.status === 'fulfilled' ? [each.value] : []));
    if (results.length) return { results, failed: failures.length };
    const [first] = failures;
    if (first instanceof GenerativeError) throw first;
    throw new GenerativeError(describeGenerativeError(first, 'Nothing could be generated. Try again.'));
  } finally {
    // Runs on success, failure and abort alike. Otherwise the timer would go on reporting progress
    // after the work has ended.
    clearInterval(timer);
  }
}

/** Crops a picture at its center to another aspect ratio. */
function cutTo(place: Proportion, picture: RasterImage): RasterImage {
  const { width, height } = picture;
  // Only one side shrinks, since the other is capped at the picture's size. A picture of 1024 by
  // 1024 for a place of 2 to 1 stays 1024 wide and becomes 512 high, cut from y = 256.
  const w = Math.min(width, Math.max(1, Math.round((height * place.w) / place.h)));
  const h = Math.min(height, Math.max(1, Math.round((width * place.h) / place.w)));
  return cropPixelBlock(picture, { x: Math.floor((width - w) / 2), y: Math.floor((height - h) / 2), w, h });
}

/** Traces a picture in a worker, at the size that its detail requires. */
async function traceGeneratedPicture(
  pixels: RasterImage,
  options: Partial<TraceOptions>,
  controls: WorkControls = {},
): Promise<TraceResult> {
  const { w, h, shapes, seams, stats } = await traceInWorker(
    pixels,
    options,
    { keepsInnerWhite: true },
    controls,
  );
  // Seams cover the gaps between the fills, through which the background would be visible.
  return { w, h, shapes, ...(seams?.length && { seams }), stats };
}
