import { clamp } from '../../base/numbers';
import { exactly } from './exact-sums';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';

/** Interpolates a value between pixels. Repeats the edge pixels beyond the borders. */
export function sampleClamped(channel: Float32Array, w: number, h: number, x: number, y: number): number {
  const cx = clamp(x, 0, w - 1);
  const cy = clamp(y, 0, h - 1);
  const i = cx | 0;
  const j = cy | 0;
  const at = j * w + i;
  const right = i < w - 1 ? 1 : 0;
  const below = j < h - 1 ? w : 0;
  const fx = cx - i;
  const fy = cy - j;
  const q00 = channel[at];
  const q10 = channel[at + right];
  const q01 = channel[at + below];
  return (
    q00 + (q10 - q00) * fx + (q01 - q00) * fy + (q00 - q10 - q01 + channel[at + right + below]) * fx * fy
  );
}

/** Interpolates a value between pixels. Values beyond the borders are 0. */
export function sampleZero(channel: Float32Array, w: number, h: number, x: number, y: number): number {
  if (!(x > -1 && y > -1 && x < w && y < h)) return 0;
  const i = Math.floor(x);
  const j = Math.floor(y);
  const fx = x - i;
  const fy = y - j;
  const at = j * w + i;
  const left = i >= 0;
  const right = i + 1 < w;
  let sum = 0;
  if (j >= 0) {
    if (left) sum += channel[at] * (1 - fx) * (1 - fy);
    if (right) sum += channel[at + 1] * fx * (1 - fy);
  }
  if (j + 1 < h) {
    if (left) sum += channel[at + w] * (1 - fx) * fy;
    if (right) sum += channel[at + w + 1] * fx * fy;
  }
  return sum;
}

/**
 * Rounds offsets to about a millionth of a pixel, so that they have the same fraction in each band of an
 * image.
 */
const CUT = 1.5 * 2 ** 32;

/**
 * Moves pixels. `wayTo` writes the offset to the source of each pixel into `way`. Pixels from outside the
 * image are transparent.
 */
export function remapPlanes(
  { w, h, r, g, b, a }: PixelPlanes,
  wayTo: (x: number, y: number, way: { x: number; y: number }) => void,
): PixelPlanes {
  const plane = () => unwrittenPlane(w * h);
  const result = { w, h, r: plane(), g: plane(), b: plane(), a: plane() };
  const way = { x: 0, y: 0 };
  for (let y = 0, i = 0; y < h; y++) {
    for (let x = 0; x < w; x++, i++) {
      wayTo(x, y, way);
      const fromX = x + exactly(way.x, CUT);
      const fromY = y + exactly(way.y, CUT);
      result.r[i] = sampleClamped(r, w, h, fromX, fromY);
      result.g[i] = sampleClamped(g, w, h, fromX, fromY);
      result.b[i] = sampleClamped(b, w, h, fromX, fromY);
      result.a[i] = sampleZero(a, w, h, fromX, fromY);
    }
  }
  return result;
}
