/*
 * Widens a picture with margins painted by a generative service. A gray-padded copy and a mask,
 * both scaled to fit the size limit, go out with a prompt; the reply is downloaded and blended
 * into margins that were first extended on the device at full size. The device result is the base
 * that is returned, so the reply contributes only through the blend. A failure on the way rejects
 * the promise, and no picture is returned.
 */
import type { WorkControls } from '../../../base/long-work';
import type { RasterImage } from '../../../base/raster-image';
import { resizePixels } from '../../../base/resize-pixels';
import type { Sides } from '../../../core/document/node';
import { pixelsToDataUrl } from '../../../raster/image-pixels';
import { type GenerativeProvider, raceAbort } from '../../service/access';
import { downloadPicture, PICTURE_MAX_SIDE } from '../../service/download-picture';
import { describeGenerativeError, GenerativeError, isAbortError } from '../../service/failures';
import { extendImageOnDevice } from './extend-on-device';
import { blendMargins, stretchedPaint } from './extend-pixels';

const GRAY = [128, 128, 128, 255];
const BLACK = [0, 0, 0, 255];
const WHITE = [255, 255, 255, 255];

/** Lets a service paint the margins of a picture. The picture itself and its edges don't change. */
export async function generateMargins(
  provider: GenerativeProvider,
  pixels: RasterImage,
  margins: Sides,
  description: string,
  { onProgress, signal }: WorkControls = {},
): Promise<RasterImage> {
  const { canvas, mask } = requestPictures(pixels, margins);
  const pictures = await Promise.all([pixelsToDataUrl(canvas), pixelsToDataUrl(mask)]);
  onProgress?.(0.15);
  const options = {
    input_images: pictures,
    ratio: { w: canvas.width, h: canvas.height },
  };
  const asked = provider.txt2img(outpaintPrompt(description), options, signal);
  // Cancellation passes through unchanged so that callers can still tell it from a failure; other
  // errors are turned into a `GenerativeError` with a described message.
  const answer = await raceAbort(asked, signal).catch(error => {
    if (isAbortError(error)) throw error;
    throw new GenerativeError(describeGenerativeError(error));
  });
  onProgress?.(0.7);
  const generated = await downloadPicture(answer);
  const extended = await extendImageOnDevice(pixels, margins, {
    signal,
    // Maps the share of the device step to the range from 0.7 to 0.95, so half of it reports
    // 0.825.
    onProgress: share => onProgress?.(0.7 + 0.25 * share),
  });
  blendMargins(extended, margins, stretchedPaint(generated, extended));
  return extended;
}

/** Returns the picture on a larger gray canvas, and a mask that is white where the service should paint. */
export function requestPictures(pixels: RasterImage, { left, right, top, bottom }: Sides) {
  const [w, h] = [pixels.width + left + right, pixels.height + top + bottom];
  const scale = Math.min(1, PICTURE_MAX_SIDE / Math.max(w, h));
  const size = (length: number) => Math.max(1, Math.round(length * scale));
  const [width, height] = [size(w), size(h)];
  const [x, y] = [Math.round(left * scale), Math.round(top * scale)];
  // Offset and size are rounded separately, so together they can pass the canvas edge. At scale
  // 0.5 with a left margin of 3 and a picture 5 wide, the canvas is 4 wide, x is 2 and the picture
  // would round to 3; the cap makes it 2. Without it, rows would spill into the next ones.
  const inner = resizePixels(
    pixels,
    Math.min(width - x, size(pixels.width)),
    Math.min(height - y, size(pixels.height)),
  );
  const [canvas, mask] = [GRAY, WHITE].map(color => {
    const data = new Uint8ClampedArray(4 * width * height);
    for (let i = 0; i < data.length; i += 4) data.set(color, i);
    return { width, height, data };
  });
  for (let row = 0; row < inner.height; row++) {
    const at = 4 * ((y + row) * width + x);
    canvas.data.set(inner.data.subarray(4 * row * inner.width, 4 * (row + 1) * inner.width), at);
    for (let column = 0; column < inner.width; column++) mask.data.set(BLACK, at + 4 * column);
  }
  return { canvas, mask };
}

function outpaintPrompt(description: string): string {
  const wanted = description.trim() || 'a natural continuation of the picture';
  return `The first input image is a picture on a larger canvas with gray margins; the second input image marks those margins in white. Paint the white areas to extend the picture outward with ${wanted}. Leave the area that is black in the mask unchanged. Continue lines, horizon, perspective, lighting, colors, focus and grain seamlessly. Return the whole picture at the same aspect ratio and framing.`;
}
