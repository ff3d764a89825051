import { clamp } from '../../../base/numbers';
import type { RasterImage } from '../../../base/raster-image';
import { resizePixels } from '../../../base/resize-pixels';
import type { Point } from '../../../core/geometry/types';
import { srgbToOklab } from '../../../engines/tracing/oklab';
import { isConvexQuad } from '../quad';
import { largestInscribedQuad, polygonArea, regionHull } from './quad-in-region';

/** Longest side of the reduced image that is searched, in pixels. */
export const SURFACE_MAX_SIDE = 320;

export interface Surface {
  /** In pixels of the photo, in clockwise or counterclockwise order. */
  corners: Point[];
  /** How well the quad matches the detected area, from 0.8 to 1. */
  coverage: number;
}

/**
 * Returns the flat surface around a pixel, or null. A surface has a nearly uniform color and four corners.
 */
export function detectSurfaceQuad(photo: RasterImage, x: number, y: number): Surface | null {
  const scale = Math.min(1, SURFACE_MAX_SIDE / Math.max(photo.width, photo.height));
  const [width, height] = [photo.width, photo.height].map(side => Math.max(1, Math.round(side * scale)));
  const region = growSurfaceRegion(resizePixels(photo, width, height), x * scale, y * scale);
  const count = region?.reduce((sum, inside) => sum + inside, 0) ?? 0;
  const share = count / (width * height);
  // Too small or too large to be a surface.
  if (!region || share < 0.004 || share > 0.97) return null;
  const quad = largestInscribedQuad(regionHull(region, width, height));
  if (!quad) return null;
  const area = polygonArea(quad);
  const coverage = Math.min(area, count) / Math.max(area, count);
  const corners = quad.map(point => ({ x: point.x / scale, y: point.y / scale }));
  return coverage >= 0.8 && isConvexQuad(corners) ? { corners, coverage } : null;
}

/** How much colors may change between adjacent pixels, and in total. */
const [MOST_STEP, MOST_AWAY] = [0.027, 0.17];
const MOST_EDGE = 0.11;

/** Returns a mask with 1 for pixels of the surface, including anything printed on it. */
function growSurfaceRegion(pixels: RasterImage, x: number, y: number): Uint8Array | null {
  const { width, height } = pixels;
  const [light, greenRed, blueYellow] = smoothPlanes(pixels);
  const edges = edgePlane(light, width, height);
  const [column, row] = [clamp(Math.round(x), 0, width - 1), clamp(Math.round(y), 0, height - 1)];
  const start = [light, greenRed, blueYellow].map(plane => meanAround(plane, width, height, column, row, 2));
  const region = new Uint8Array(width * height);
  const queue = new Int32Array(width * height);
  let count = 1;
  queue[0] = row * width + column;
  region[queue[0]] = 1;
  const visit = (from: number, to: number): void => {
    if (region[to] || edges[to] > MOST_EDGE) return;
    const [l, a, b] = [light[to], greenRed[to], blueYellow[to]];
    if (Math.hypot(l - light[from], a - greenRed[from], b - blueYellow[from]) > MOST_STEP) return;
    if (Math.hypot(l - start[0], a - start[1], b - start[2]) > MOST_AWAY) return;
    region[to] = 1;
    queue[count++] = to;
  };
  for (let next = 0; next < count; next++) eachNeighbor(queue[next], width, height, visit);
  return count < 16 ? null : withoutHoles(region, width, height, queue);
}

function eachNeighbor(
  at: number,
  width: number,
  height: number,
  visit: (from: number, to: number) => void,
): void {
  const x = at % width;
  if (x > 0) visit(at, at - 1);
  if (x < width - 1) visit(at, at + 1);
  if (at >= width) visit(at, at - width);
  if (at < width * (height - 1)) visit(at, at + width);
}

/** Fills the holes of a region: everything that can't be reached from the border of the image. */
function withoutHoles(region: Uint8Array, width: number, height: number, queue: Int32Array): Uint8Array {
  const filled = new Uint8Array(region.length).fill(1);
  let count = 0;
  const visit = (_: number, to: number): void => {
    if (region[to] || !filled[to]) return;
    filled[to] = 0;
    queue[count++] = to;
  };
  for (let x = 0; x < width; x++) for (const at of [x, (height - 1) * width + x]) visit(at, at);
  for (let y = 0; y < height; y++) for (const at of [y * width, (y + 1) * width - 1]) visit(at, at);
  for (let next = 0; next < count; next++) eachNeighbor(queue[next], width, height, visit);
  return filled;
}

/** Returns the blurred OKLab channels of an image on a white background. */
function smoothPlanes({ width, height, data }: RasterImage): Float32Array[] {
  const planes = [0, 1, 2].map(() => new Float32Array(width * height));
  const lab = new Float64Array(3);
  for (let i = 0; i < width * height; i++) {
    const alpha = data[4 * i + 3] / 255;
    const onPaper = (c: number) => Math.round(data[4 * i + c] * alpha + 255 * (1 - alpha));
    srgbToOklab(onPaper(0), onPaper(1), onPaper(2), lab);
    for (const [c, plane] of planes.entries()) plane[i] = lab[c];
  }
  return planes.map(plane => {
    const smooth = new Float32Array(plane.length);
    for (let y = 0, i = 0; y < height; y++)
      for (let x = 0; x < width; x++, i++) smooth[i] = meanAround(plane, width, height, x, y, 1);
    return smooth;
  });
}

function meanAround(
  plane: Float32Array,
  width: number,
  height: number,
  x: number,
  y: number,
  reach: number,
): number {
  let [sum, count] = [0, 0];
  for (let row = Math.max(0, y - reach); row <= Math.min(height - 1, y + reach); row++)
    for (let column = Math.max(0, x - reach); column <= Math.min(width - 1, x + reach); column++, count++)
      sum += plane[row * width + column];
  return sum / count;
}

/** Returns the gradient of the brightness at each pixel. */
function edgePlane(light: Float32Array, width: number, height: number): Float32Array {
  const edges = new Float32Array(light.length);
  for (let y = 0, i = 0; y < height; y++) {
    const above = Math.max(0, y - 1) * width;
    const here = y * width;
    const below = Math.min(height - 1, y + 1) * width;
    for (let x = 0; x < width; x++, i++) {
      const [left, right] = [Math.max(0, x - 1), Math.min(width - 1, x + 1)];
      const corners = [light[above + left], light[above + right], light[below + left], light[below + right]];
      const gx =
        corners[1] + 2 * light[here + right] + corners[3] - corners[0] - 2 * light[here + left] - corners[2];
      const gy =
        corners[2] + 2 * light[below + x] + corners[3] - corners[0] - 2 * light[above + x] - corners[1];
      edges[i] = Math.hypot(gx, gy) / 4;
    }
  }
  return edges;
}
