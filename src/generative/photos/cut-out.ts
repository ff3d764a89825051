import type { RasterImage } from '../../base/raster-image';
import { srgbToOklab } from '../../engines/tracing/oklab';
import { borderColors } from './background-mask';

/** Converts the mask to opacities from 0 to 255. With `smooth`, blurs the edge by one pixel on each side. */
export function matteFromMask(mask: Uint8Array, width: number, height: number, smooth = true): Uint8Array {
  const matte = mask.map(kept => 255 * kept);
  if (!smooth) return matte;
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++) {
      let [sum, count] = [0, 0];
      for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++)
        for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++, count++)
          sum += mask[row * width + column];
      if (sum && sum < count) matte[i] = Math.round((255 * sum) / count);
    }
  return matte;
}

/** How far the background color bleeds into the subject of a soft picture, in mask pixels. */
const DEEPEST = 6;
/** Differences in contrast to the background below this OKLab distance are noise. */
const SAME = 0.01;

/**
 * Finds, for each pixel near the subject's edge, a pixel further inside whose color should replace its own.
 * Edge pixels are partly background, which would show as an outline on another background. Picks the color
 * least like the background, so that drawn outlines are kept. All other pixels map to themselves.
 */
function insideOfEdge(
  mask: Uint8Array,
  width: number,
  unlikeBackground: (pixel: number) => number,
): Int32Array {
  const inside = Int32Array.from(mask.keys());
  // Smoothing reaches two pixels beyond the edge.
  const rings = [...edgeRings(mask, width, 1, DEEPEST).reverse(), ...edgeRings(mask, width, 0, 2)];
  const unlike = new Float32Array(mask.length);
  const isSettled = new Uint8Array(mask.length);
  for (const ring of rings) {
    for (const i of ring) unlike[i] = mask[i] ? unlikeBackground(i) : -1;
    let waiting = ring;
    // Pixels at the tips of corners have no neighbor further inside, so they follow those beside them.
    for (let round = 0; round < DEEPEST && waiting.length; round++) {
      const reached: number[] = [];
      for (const i of waiting) {
        let isReached = false;
        let most = unlike[i] + SAME;
        eachAround(i, width, mask.length, at => {
          if (!isSettled[at]) return;
          isReached = true;
          if (unlike[at] <= most) return;
          most = unlike[at];
          inside[i] = inside[at];
        });
        if (inside[i] !== i) unlike[i] = most;
        if (isReached) reached.push(i);
      }
      for (const i of reached) isSettled[i] = 1;
      if (!reached.length) break;
      waiting = waiting.filter(i => !isSettled[i]);
    }
    for (const i of waiting) isSettled[i] = 1;
  }
  return inside;
}

/** Returns the pixels along the mask's edge on one side, as rings with increasing distance. */
function edgeRings(mask: Uint8Array, width: number, side: 0 | 1, count: number): number[][] {
  const isTaken = new Uint8Array(mask.length);
  const first: number[] = [];
  for (let i = 0; i < mask.length; i++) {
    if (mask[i] !== side) continue;
    let isEdge = false;
    eachAround(i, width, mask.length, at => {
      if (mask[at] !== side) isEdge = true;
    });
    if (isEdge) first.push(i);
  }
  const rings = [first];
  for (const i of first) isTaken[i] = 1;
  while (rings.length < count) {
    const next: number[] = [];
    for (const from of rings.at(-1)!)
      eachAround(from, width, mask.length, at => {
        if (mask[at] !== side || isTaken[at]) return;
        isTaken[at] = 1;
        next.push(at);
      });
    rings.push(next);
  }
  return rings;
}

function eachAround(i: number, width: number, count: number, visit: (at: number) => void): void {
  const x = i % width;
  for (let row = i - width; row <= i + width; row += width) {
    if (row < 0 || row >= count) continue;
    if (x > 0) visit(row - 1);
    if (row !== i) visit(row);
    if (x < width - 1) visit(row + 1);
  }
}

/** Returns a function that measures how much a mask pixel's color differs from the photo's border colors. */
function backgroundContrast(
  photo: RasterImage,
  size: { width: number; height: number },
): (pixel: number) => number {
  const colors = borderColors(photo);
  const lab = new Float64Array(3);
  return pixel => {
    const x = Math.floor((((pixel % size.width) + 0.5) * photo.width) / size.width);
    const y = Math.floor(((Math.floor(pixel / size.width) + 0.5) * photo.height) / size.height);
    const at = 4 * (y * photo.width + x);
    srgbToOklab(photo.data[at], photo.data[at + 1], photo.data[at + 2], lab);
    return Math.min(4, ...colors.map(([l, a, b]) => Math.hypot(lab[0] - l, lab[1] - a, lab[2] - b)));
  };
}

/** Copies a picture of any size and makes everything but the subject transparent. Yields after some rows. */
export function* cutOut(
  photo: RasterImage,
  mask: Uint8Array,
  size: { width: number; height: number },
  smooth: boolean,
): Generator<void, RasterImage> {
  const { width, height } = photo;
  const data = photo.data.slice();
  const matte = matteFromMask(mask, size.width, size.height, smooth);
  const inside = insideOfEdge(mask, size.width, backgroundContrast(photo, size));
  const columns = places(width, size.width);
  const rows = places(height, size.height);
  const pixels = new Uint32Array(data.buffer);
  const source = new Uint32Array(photo.data.buffer, photo.data.byteOffset, width * height);
  for (let y = 0, i = 0; y < height; y++) {
    const upper = rows.first[y] * size.width;
    const lower = rows.second[y] * size.width;
    const down = rows.share[y];
    if (y % 64 === 63) yield;
    for (let x = 0; x < width; x++, i++) {
      const [left, right, across] = [columns.first[x], columns.second[x], columns.share[x]];
      const [a, b, c, d] = [
        matte[upper + left],
        matte[upper + right],
        matte[lower + left],
        matte[lower + right],
      ];
      const at = rows.own[y] * size.width + columns.own[x];
      const from = inside[at];
      // Fast path: most pixels are entirely subject or background.
      if (a === b && a === c && a === d && (a === 0 || (a === 255 && from === at))) {
        if (!a) data[4 * i + 3] = 0;
        continue;
      }
      const above = a + (b - a) * across;
      const below = c + (d - c) * across;
      const kept = above + (below - above) * down;
      if (kept > 0) {
        if (from !== at) {
          // The picture may have several pixels for each mask pixel. This keeps the position within it.
          const dx = Math.round((((from % size.width) - columns.own[x]) * width) / size.width);
          const dy = Math.round(((Math.floor(from / size.width) - rows.own[y]) * height) / size.height);
          const column = Math.min(width - 1, Math.max(0, x + dx));
          pixels[i] = source[Math.min(height - 1, Math.max(0, y + dy)) * width + column];
        }
      }
      data[4 * i + 3] = (photo.data[4 * i + 3] * kept) / 255;
    }
  }
  return { width, height, data };
}

/** For each pixel along a side: the nearest two mask pixels, the second one's weight, and the pixel's own. */
function places(count: number, old: number) {
  const [first, second, own] = [0, 1, 2].map(() => new Int32Array(count));
  const share = new Float32Array(count);
  for (let i = 0; i < count; i++) {
    const place = Math.min(old - 1, Math.max(0, ((i + 0.5) * old) / count - 0.5));
    first[i] = Math.floor(place);
    second[i] = Math.min(old - 1, first[i] + 1);
    share[i] = place - first[i];
    own[i] = Math.min(old - 1, Math.floor(((i + 0.5) * old) / count));
  }
  return { first, second, share, own };
}
