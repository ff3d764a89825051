import type { DeviceRect } from '../core/render/draw-hooks';
import { hardenEdges } from '../engines/filters/color-model';

/** So many times as large, across and down, artwork is drawn to find out what fills most of a pixel. */
const TIMES = 4;
/** Fewer samples of one color are those of a photo or gradient, where the middle of the pixel counts. */
const ENOUGH = 4;
const MIDDLE = (TIMES + 1) * (TIMES / 2);
/** The side of the largest part that can be drawn at once, in pixels of the picture. */
export const HARD_SIDE = 512;

/** The side of the squares that are looked through for artwork, in pixels of the picture. */
const CELL = 32;
/** So far from where smooth edges show nothing at all, hinted letters may still have hard ones. */
const MARGIN = 2;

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
  const seen = new ImageData(w, h);
  const parts = drawnApart(w, h, 1, draw, context => paintedParts(context.getImageData(0, 0, w, h)));
  if (parts.length)
    drawnApart(w, h, TIMES, draw, context => {
      for (const part of parts) {
        const [left, top, width, height] = [part.x, part.y, part.w, part.h].map(each => each * TIMES);
        addMostlySeen(seen, part, context.getImageData(left, top, width, height));
      }
    });
  hardenEdges(seen.data);
  target.putImageData(seen, x, y);
}

/** Has artwork drawn so many times as large, and reads something from that. */
function drawnApart<T>(
  w: number,
  h: number,
  times: number,
  draw: EnlargedDraw,
  read: (context: CanvasRenderingContext2D) => T,
): T {
  const canvas = Object.assign(document.createElement('canvas'), { width: w * times, height: h * times });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  draw(context, times);
  const found = read(context);
  // Without a size the bitmap's memory is free at once.
  canvas.width = canvas.height = 0;
  return found;
}

/** Where there is something: sheets of line art are mostly paper, and enlarged it would take as long as the lines. */
function paintedParts({ data, width, height }: ImageData): DeviceRect[] {
  const colors = new Uint32Array(data.buffer);
  const isPainted = (left: number, top: number, right: number, bottom: number) => {
    for (let y = Math.max(0, top); y < Math.min(height, bottom); y++)
      for (let i = y * width + Math.max(0, left), end = y * width + Math.min(width, right); i < end; i++)
        if (colors[i]) return true;
    return false;
  };
  const parts: DeviceRect[] = [];
  for (let y = 0; y < height; y += CELL) {
    let last: DeviceRect | undefined;
    for (let x = 0; x < width; x += CELL) {
      const [right, bottom] = [Math.min(width, x + CELL), Math.min(height, y + CELL)];
      if (!isPainted(x - MARGIN, y - MARGIN, right + MARGIN, bottom + MARGIN)) last = undefined;
      else if (last) last.w = right - last.x;
      else parts.push((last = { x, y, w: right - x, h: bottom - y }));
    }
  }
  return parts;
}

/** Gives each pixel of a part the color of most of those that stand for it in the enlarged one. */
function addMostlySeen(seen: ImageData, part: DeviceRect, { data, width }: ImageData): void {
  const colors = new Uint32Array(data.buffer);
  const out = new Uint32Array(seen.data.buffer);
  const samples = new Uint32Array(TIMES * TIMES);
  for (let y = 0; y < part.h; y++)
    for (let x = 0, i = (part.y + y) * seen.width + part.x; x < part.w; x++, i++) {
      for (let row = 0; row < TIMES; row++) {
        const start = (y * TIMES + row) * width + x * TIMES;
        for (let column = 0; column < TIMES; column++) samples[row * TIMES + column] = colors[start + column];
      }
      out[i] = mostCommon(samples);
    }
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
