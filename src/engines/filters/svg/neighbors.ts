import { clamp } from '../../../base/numbers';
import { clamp01, mapPlane } from '../mix-colors';
import { newPlane } from '../plane-memory';
import { emptyImage, type FilterPlanes, mapImage } from './filter-planes';
import type { FilterSpace } from './filter-space';
import { type FilterPrimitive, filterNumber, filterNumberList, pairIn } from './svg-filter';

/** Makes shapes thicker or thinner. */
export function morphology(
  { attrs }: FilterPrimitive,
  image: FilterPlanes,
  space: FilterSpace,
): FilterPlanes {
  const { w, h } = image;
  const [x, y] = space.lengths(attrs.radius);
  if (!(x > 0 || y > 0) || x < 0 || y < 0) return image;
  // Larger radii have the same effect as the size of the image.
  const [rx, ry] = [clamp(Math.round(x), 0, w), clamp(Math.round(y), 0, h)];
  const best = attrs.operator === 'dilate' ? Math.max : Math.min;
  return mapImage(image, plane => {
    const rows = newPlane(plane.length);
    for (let row = 0; row < h; row++) slide(plane, rows, row * w, 1, w, rx, best);
    if (!ry) return rows;
    const result = newPlane(plane.length);
    for (let column = 0; column < w; column++) slide(rows, result, column, w, h, ry, best);
    return result;
  });
}

/**
 * Calculates the minimum or maximum within a radius, for one row or column. Each window is the end of one
 * block and the start of the next, whose results are precalculated, so the time doesn't depend on the radius.
 */
function slide(
  from: Float32Array,
  to: Float32Array,
  start: number,
  stride: number,
  count: number,
  radius: number,
  best: (a: number, b: number) => number,
): void {
  const size = 2 * radius + 1;
  const length = count + 2 * radius;
  // Values beyond the ends are 0.
  const values = new Float32Array(length);
  for (let i = 0; i < count; i++) values[i + radius] = from[start + i * stride];
  const fromStart = values.slice();
  const toEnd = values.slice();
  for (let i = 1; i < length; i++) if (i % size) fromStart[i] = best(fromStart[i], fromStart[i - 1]);
  for (let i = length - 2; i >= 0; i--) if ((i + 1) % size) toEnd[i] = best(toEnd[i], toEnd[i + 1]);
  for (let i = 0; i < count; i++) to[start + i * stride] = best(toEnd[i], fromStart[i + size - 1]);
}

/** Applies a convolution matrix, whose cells are one filter unit apart. */
export function convolve({ attrs }: FilterPrimitive, image: FilterPlanes, space: FilterSpace): FilterPlanes {
  const { w, h, planes } = image;
  const [columns, rows] = pairIn(attrs.order, 3);
  const kernel = filterNumberList(attrs.kernelMatrix);
  if (columns > 0 && rows > 0 && kernel.length !== columns * rows) return image;
  const bias = filterNumber(attrs.bias);
  const [left, top] = [
    filterNumber(attrs.targetX, Math.floor(columns / 2)),
    filterNumber(attrs.targetY, Math.floor(rows / 2)),
  ];
  const isInside = left >= 0 && left < columns && top >= 0 && top < rows;
  const total = kernel.reduce((sum, value) => sum + value, 0);
  // Decimals that add up to 0 can leave a rounding error.
  const divisor = filterNumber(attrs.divisor, Math.abs(total) < 1e-9 ? 1 : total);
  // Browsers draw nothing in this case.
  if (!isInside || !divisor) return emptyImage(w, h);
  const [stepX, stepY] = pairIn(attrs.kernelUnitLength, 1).map(unit => (unit > 0 ? unit : 1) * space.k);
  const taps = kernel.flatMap((_, n) => {
    const [i, j] = [n % columns, Math.floor(n / columns)];
    const weight = kernel[kernel.length - 1 - n] / divisor;
    return weight ? [{ x: Math.round((i - left) * stepX), y: Math.round((j - top) * stepY), weight }] : [];
  });
  const edge = EDGES[attrs.edgeMode ?? ''] ?? EDGES.duplicate;
  const mix = (plane: Float32Array) => {
    const result = newPlane(plane.length);
    for (let y = 0, i = 0; y < h; y++) {
      for (let x = 0; x < w; x++, i++) {
        let sum = bias;
        for (const tap of taps) {
          const [sx, sy] = [edge(x + tap.x, w), edge(y + tap.y, h)];
          if (sx >= 0 && sy >= 0) sum += plane[sy * w + sx] * tap.weight;
        }
        result[i] = clamp01(sum);
      }
    }
    return result;
  };
  const alpha = planes[3];
  if (attrs.preserveAlpha === 'true')
    return mapImage(image, (plane, channel) => {
      if (channel === 3) return plane;
      const straight = mapPlane(plane, (value, i) => (alpha[i] ? value / alpha[i] : 0));
      return mapPlane(mix(straight), (value, i) => value * alpha[i]);
    });
  const shown = mix(alpha);
  return mapImage(image, (plane, channel) =>
    channel === 3 ? shown : mapPlane(mix(plane), (value, i) => Math.min(value, shown[i])),
  );
}

/** Returns the index of the pixel to use beyond the edge, or -1 for none. */
const EDGES: Readonly<Record<string, (at: number, size: number) => number>> = {
  duplicate: (at, size) => clamp(at, 0, size - 1),
  wrap: (at, size) => ((at % size) + size) % size,
  none: (at, size) => (at < 0 || at >= size ? -1 : at),
};
