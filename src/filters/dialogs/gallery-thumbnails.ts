/*
 * Draws small previews of gallery filters by running each filter on a generated landscape.
 * Requests for filters without a picture are collected in `waiting`, and a timer works through
 * them in short slices so that the page can respond in between. Finished pictures stay in
 * `thumbnails`, and later requests for them are painted at once. The landscape is computed on
 * first use, point by point, and then shared by all filters.
 */
import { clamp, lerp } from '../../base/numbers';
import { makeGalleryEntry, runGalleryStack } from '../../engines/filters/gallery/gallery-stack';
import { smoothstep } from '../../engines/filters/mix-colors';
import { cellHash, fractalNoise } from '../../engines/filters/noise';
import { createPlanes, type PixelPlanes, planesToPixels } from '../../engines/filters/pixel-planes';

/** Size of the filter thumbnails in pixels. */
export const THUMBNAIL = { w: 96, h: 72 };

type Rgb = readonly [number, number, number];

const { w, h } = THUMBNAIL;
const thumbnails = new Map<string, ImageData>();
const waiting = new Map<string, HTMLCanvasElement[]>();
/**
 * True from the first request until the queue is empty, so that only one timer runs at a time.
 */
let isDue = false;
let sample: PixelPlanes | undefined;

/**
 * Draws the thumbnail of a filter. New thumbnails are created after a short delay, as many are requested at
 * once.
 */
export function queueGalleryThumbnail(filter: string, canvas: HTMLCanvasElement): void {
  const known = thumbnails.get(filter);
  if (known) {
    paint(canvas, known);
    return;
  }
  // Several canvases can wait for the same filter, which is then computed once for all of them.
  waiting.set(filter, [...(waiting.get(filter) ?? []), canvas]);
  if (!isDue) setTimeout(paintWaiting, 30);
  isDue = true;
}

function paintWaiting(): void {
  const start = performance.now();
  for (const [filter, canvases] of waiting) {
    // The time is checked between filters, so a slow one can exceed the 24 ms. The rest stays in
    // `waiting` for the next slice.
    if (performance.now() - start > 24) {
      setTimeout(paintWaiting, 16);
      return;
    }
    waiting.delete(filter);
    const picture = galleryThumbnail(filter);
    thumbnails.set(filter, picture);
    for (const canvas of canvases) paint(canvas, picture);
  }
  isDue = false;
}

function paint(canvas: HTMLCanvasElement, picture: ImageData): void {
  Object.assign(canvas, { width: w, height: h });
  canvas.getContext('2d')!.putImageData(picture, 0, 0);
}

function galleryThumbnail(filter: string): ImageData {
  sample ??= gallerySampleImage();
  const context = {
    k: 0.5,
    finalK: 0.5,
    ox: 0,
    oy: 0,
    seed: 1234,
    bounds: { x: 0, y: 0, w, h },
    isPhoto: true,
  };
  const planes = runGalleryStack(sample, { stack: [makeGalleryEntry(filter)!], scale: 1 }, context);
  return new ImageData(planesToPixels(planes) as Uint8ClampedArray<ArrayBuffer>, w, h);
}

/** Draws a sample landscape with flat areas, gradients, edges and fine detail. */
function gallerySampleImage(): PixelPlanes {
  const planes = createPlanes(w, h);
  planes.a.fill(1);
  // Samples pixel centers. The factor 0.75 is h / w, which gives u and v the same unit and keeps
  // circles round: pixel (1, 1) has u = 1.5 / 96 and v = 1.5 / 72 * 0.75, both 0.0156.
  for (let i = 0; i < w * h; i++)
    [planes.r[i], planes.g[i], planes.b[i]] = landscapeAt(
      ((i % w) + 0.5) / w,
      ((Math.floor(i / w) + 0.5) / h) * 0.75,
    );
  return planes;
}

/**
 * Tests the shapes from front to back, and the first match wins: crown, trunk, meadow with
 * flowers, hills, sky.
 */
function landscapeAt(u: number, v: number): Rgb {
  const inCrown = Math.hypot(u - 0.26, v - 0.42 * 0.75) < 0.13;
  if (inCrown) return shaded([0.2, 0.42, 0.16], 0.6 + 0.8 * fractalNoise(30 * u, 30 * v, 5, 3));
  if (Math.abs(u - 0.26) < 0.018 && v > 0.48 * 0.75 && v < 0.78 * 0.75) return [0.36, 0.24, 0.14];
  if (v > 0.68 * 0.75 - 0.05 * Math.sin(4.5 * u + 2))
    return flowerAt(u, v) ?? shaded([0.38, 0.58, 0.2], 0.7 + 0.6 * fractalNoise(40 * u, 40 * v, 9, 3));
  if (v > 0.55 * 0.75 - 0.06 * Math.sin(7 * u + 1) - 0.03 * Math.sin(17 * u)) return [0.42, 0.5, 0.6];
  return skyAt(u, v);
}

function flowerAt(u: number, v: number): Rgb | null {
  if (v < 0.86 * 0.75) return null;
  // Each grid cell holds one flower. Its center depends only on the cell's indexes, so all pixels
  // of a cell agree on it.
  const [i, j] = [Math.floor(u * 28), Math.floor(v * 28)];
  const x = (i + 0.2 + 0.6 * cellHash(i, j, 1)) / 28;
  const y = (j + 0.2 + 0.6 * cellHash(i, j, 2)) / 28;
  if (Math.hypot(u - x, v - y) > 0.012) return null;
  return cellHash(i, j, 3) > 0.5 ? [0.86, 0.2, 0.18] : [0.98, 0.82, 0.22];
}

function skyAt(u: number, v: number): Rgb {
  const low = clamp(v / (0.62 * 0.75), 0, 1);
  const cloud = 0.7 * smoothstep(0.55, 0.75, fractalNoise(5 * u, 9 * v, 3, 4));
  const distance = Math.hypot(u - 0.74, v - 0.24 * 0.75);
  if (distance < 0.075) return [1, 0.84, 0.3];
  // The glow falls to 0 at distance 0.2 and so has no visible rim. At 0.1 it is 0.5 ** 2 * 0.6 =
  // 0.15.
  const glow = distance < 0.2 ? (1 - distance / 0.2) ** 2 * 0.6 : 0;
  const sky: Rgb = [lerp(0.36, 0.93, low), lerp(0.6, 0.83, low), lerp(0.92, 0.7, low)];
  return mixed(mixed(sky, [1, 1, 1], cloud), [1, 0.93, 0.6], glow);
}

function mixed(a: Rgb, b: Rgb, t: number): Rgb {
  return [lerp(a[0], b[0], t), lerp(a[1], b[1], t), lerp(a[2], b[2], t)];
}

function shaded([r, g, b]: Rgb, light: number): Rgb {
  return [r * light, g * light, b * light];
}
