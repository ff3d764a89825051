import type { Texture } from './image-texture';

/** The target pixels, one number for each, in the byte order of `ImageData`. */
export interface PixelTarget {
  width: number;
  height: number;
  pixels: Uint32Array;
}

/** A corner with its position in the target and in the texture, both in pixels. */
export type TexturedCorner = readonly [x: number, y: number, u: number, v: number];

/**
 * Fills a triangle with a part of a texture. Adjacent triangles neither overlap nor leave gaps, so that
 * transparent images have no seams. Outside the texture, the color of its border is used.
 */
export function fillTexturedTriangle(
  { width, height, pixels }: PixelTarget,
  texture: Texture,
  smooth: boolean,
  a: TexturedCorner,
  b: TexturedCorner,
  c: TexturedCorner,
): void {
  const [abx, aby, abu, abv] = [b[0] - a[0], b[1] - a[1], b[2] - a[2], b[3] - a[3]];
  const [acx, acy, acu, acv] = [c[0] - a[0], c[1] - a[1], c[2] - a[2], c[3] - a[3]];
  const area = abx * acy - acx * aby;
  if (!(Math.abs(area) > 1e-12)) return;
  // The change of the texture position from one column, and one row, to the next.
  const ux = (abu * acy - acu * aby) / area;
  const vx = (abv * acy - acv * aby) / area;
  const uy = (acu * abx - abu * acx) / area;
  const vy = (acv * abx - abv * acx) / area;
  const top = Math.max(0, Math.ceil(Math.min(a[1], b[1], c[1]) - 0.5));
  const bottom = Math.min(height, Math.ceil(Math.max(a[1], b[1], c[1]) - 0.5));
  // Interpolation works between the centers of four texture pixels, which are offset by half a pixel.
  const shift = smooth ? 0.5 : 0;

  for (let row = top; row < bottom; row++) {
    const y = row + 0.5;
    // Each row crosses two of the three edges.
    const [ab, bc, ca] = [crossing(a, b, y), crossing(b, c, y), crossing(c, a, y)];
    const first = Number.isNaN(ab) ? ca : ab;
    const second = Number.isNaN(bc) ? ca : bc;
    const start = Math.max(0, Math.ceil(Math.min(first, second) - 0.5));
    const end = Math.min(width, Math.ceil(Math.max(first, second) - 0.5));
    const u = a[2] + (start + 0.5 - a[0]) * ux + (y - a[1]) * uy - shift;
    const v = a[3] + (start + 0.5 - a[0]) * vx + (y - a[1]) * vy - shift;
    if (smooth) fillSmooth(pixels, row * width + start, end - start, texture, u, v, ux, vx);
    else fillHard(pixels, row * width + start, end - start, texture, u, v, ux, vx);
  }
}

/** Masks every second byte of a pixel, so that two channels are interpolated at once. */
const PAIR = 0xff00ff;

function fillSmooth(
  pixels: Uint32Array,
  start: number,
  count: number,
  { width, height, texels, opaque }: Texture,
  firstU: number,
  firstV: number,
  stepU: number,
  stepV: number,
): void {
  const [lastU, lastV] = [width - 1, height - 1];
  let [u, v] = [firstU, firstV];
  for (let at = start; at < start + count; at++, u += stepU, v += stepV) {
    // Texture positions as integers in units of 1/256 pixel.
    const inU = u > 0 ? (u < lastU ? (u * 256) | 0 : lastU << 8) : 0;
    const inV = v > 0 ? (v < lastV ? (v * 256) | 0 : lastV << 8) : 0;
    const s = inU & 255;
    const t = inV & 255;
    const k = (inV >> 8) * width + (inU >> 8);
    const below = t ? k + width : k;
    const w4 = (s * t) >> 8;
    const w3 = t - w4;
    const w2 = s - w4;
    const w1 = 256 - s - w3;
    const a = texels[k];
    const b = s ? texels[k + 1] : a;
    const c = texels[below];
    const d = s ? texels[below + 1] : c;
    const even =
      Math.imul(a & PAIR, w1) + Math.imul(b & PAIR, w2) + Math.imul(c & PAIR, w3) + Math.imul(d & PAIR, w4);
    const odd =
      Math.imul((a >>> 8) & PAIR, w1) +
      Math.imul((b >>> 8) & PAIR, w2) +
      Math.imul((c >>> 8) & PAIR, w3) +
      Math.imul((d >>> 8) & PAIR, w4);
    const color = ((even >>> 8) & PAIR) | (odd & ~PAIR);
    pixels[at] = opaque ? color : undivided(color);
  }
}

function fillHard(
  pixels: Uint32Array,
  start: number,
  count: number,
  { width, height, texels, opaque }: Texture,
  firstU: number,
  firstV: number,
  stepU: number,
  stepV: number,
): void {
  let [u, v] = [firstU, firstV];
  for (let at = start; at < start + count; at++, u += stepU, v += stepV) {
    const column = u > 0 ? Math.min(u, width - 1) | 0 : 0;
    const line = v > 0 ? Math.min(v, height - 1) | 0 : 0;
    const color = texels[line * width + column];
    pixels[at] = opaque ? color : undivided(color);
  }
}

/** Converts a premultiplied color back to a plain one. */
function undivided(color: number): number {
  const alpha = color >>> 24;
  if (alpha === 0 || alpha === 255) return color;
  const part = 255 / alpha;
  const channel = (value: number) => Math.min(255, Math.round((value & 255) * part));
  return (alpha << 24) | (channel(color >> 16) << 16) | (channel(color >> 8) << 8) | channel(color);
}

/**
 * Returns the x coordinate where an edge crosses a pixel row, or NaN. The result is exactly the same for both
 * directions of the edge, which avoids seams.
 */
function crossing(p: TexturedCorner, q: TexturedCorner, y: number): number {
  if (p[1] > q[1]) return crossing(q, p, y);
  return p[1] <= y && y < q[1] ? p[0] + ((y - p[1]) * (q[0] - p[0])) / (q[1] - p[1]) : Number.NaN;
}
