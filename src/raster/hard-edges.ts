import type { DeviceRect } from '../core/render/draw-hooks';
import { hardenEdges } from '../engines/filters/color-model';

/** So many times as large, across and down, artwork is drawn to find out what fills most of a pixel. */
const TIMES = 4;
/** Fewer samples of one color are those of a photo or gradient, where the middle of the pixel counts. */
const ENOUGH = 4;
const MIDDLE = (TIMES + 1) * (TIMES / 2);
/** The side of the largest part that can be drawn at once, in pixels of the picture. */
export const HARD_SIDE = 512;

/** Draws artwork, so many times as large, into a context of its own. */
export type EnlargedDraw = (context: CanvasRenderingContext2D, times: number) => void;

/**
 * Draws a part of a picture without smoothing: browsers have none for shapes, so that each pixel gets the color that fills most
 * of it. Where that is nothing it stays empty.
 */
export function drawHardEdges(
  target: CanvasRenderingContext2D,
  { x, y, w, h }: DeviceRect,
  draw: EnlargedDraw,
): void {
  const large = Object.assign(document.createElement('canvas'), { width: w * TIMES, height: h * TIMES });
  const context = large.getContext('2d', { willReadFrequently: true })!;
  draw(context, TIMES);
  const pixels = mostlySeen(context.getImageData(0, 0, large.width, large.height));
  hardenEdges(pixels.data);
  target.putImageData(pixels, x, y);
  // Without a size the bitmap's memory is free at once.
  large.width = large.height = 0;
}

/** A picture in which one pixel has the color of most of those that it stands for. */
function mostlySeen({ data, width, height }: ImageData): ImageData {
  const colors = new Uint32Array(data.buffer);
  const seen = new ImageData(width / TIMES, height / TIMES);
  const out = new Uint32Array(seen.data.buffer);
  const samples = new Uint32Array(TIMES * TIMES);
  for (let y = 0, i = 0; y < seen.height; y++)
    for (let x = 0; x < seen.width; x++, i++) {
      for (let row = 0; row < TIMES; row++) {
        const start = (y * TIMES + row) * width + x * TIMES;
        for (let column = 0; column < TIMES; column++) samples[row * TIMES + column] = colors[start + column];
      }
      out[i] = mostCommon(samples);
    }
  return seen;
}

function mostCommon(samples: Uint32Array): number {
  let [found, most] = [samples[MIDDLE], ENOUGH - 1];
  for (let i = 0; i < samples.length - most; i++) {
    let count = 1;
    for (let j = i + 1; j < samples.length; j++) if (samples[j] === samples[i]) count++;
    if (count > most) [found, most] = [samples[i], count];
  }
  return found;
}
