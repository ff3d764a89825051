import { cutFor, exactly } from './exact-sums';
import { gaussianBlur } from './gaussian-blur';
import { clamp01 } from './mix-colors';
import { createPlanes, type PixelPlanes, shrunkPlanes } from './pixel-planes';
import { donePlanes, newPlane, unwrittenPlane } from './plane-memory';

/** Minimum weight, so that transparent pixels also have a color. */
const FLOOR = 0.001;

/**
 * How much less a light area may vary than a dark one to be preferred. On thin outlines, both can be equally
 * uniform, and rounding errors would make the result alternate between them.
 */
const DARK_FIRST = 0.3;

/** Blurs the colors of an image, weighted by opacity. Keeps the transparency. */
export function blurColor(planes: PixelPlanes, sigma: number): PixelPlanes {
  const { w, h } = planes;
  return softened(planes, channel => gaussianBlur(channel, w, h, sigma));
}

/** Sharpens edges. `sigma` is the radius in pixels. */
export function unsharpMask(planes: PixelPlanes, sigma: number, amount: number): PixelPlanes {
  if (!(amount > 0)) return planes;
  const result = blurColor(planes, sigma);
  for (const channel of ['r', 'g', 'b'] as const) {
    const [sharp, blurred] = [planes[channel], result[channel]];
    for (let i = 0; i < sharp.length; i++) blurred[i] = clamp01(sharp[i] + (sharp[i] - blurred[i]) * amount);
  }
  return result;
}

/**
 * Blurs colors along a diagonal of `length` pixels: down to the right for a `slope` of 1, up for -1. Uses
 * running sums, so the time doesn't depend on the length.
 */
export function motionBlur(planes: PixelPlanes, slope: 1 | -1, length: number): PixelPlanes {
  const steps = length / 2 / Math.SQRT2;
  if (steps < 0.35) return planes;
  const { w, h } = planes;
  return softened(planes, channel => sumDiagonals(channel, w, h, slope, steps));
}

/** Returns how many rows above and below a pixel the diagonal blur reads. */
export function motionBlurReach(length: number): number {
  return Math.ceil(length / 2 / Math.SQRT2) + 1;
}

/**
 * Averages colors weighted by opacity. `average` is also applied to the weights, so it doesn't have to be
 * normalized.
 */
function softened(planes: PixelPlanes, average: (channel: Float32Array) => Float32Array): PixelPlanes {
  const { w, h, a } = planes;
  const weighed = unwrittenPlane(a.length);
  for (let i = 0; i < a.length; i++) weighed[i] = a[i] + FLOOR;
  const shares = average(weighed);
  for (let i = 0; i < a.length; i++) shares[i] = 1 / shares[i];
  const mixed = (channel: Float32Array) => {
    for (let i = 0; i < a.length; i++) weighed[i] = channel[i] * (a[i] + FLOOR);
    const sum = average(weighed);
    for (let i = 0; i < a.length; i++) sum[i] *= shares[i];
    return sum;
  };
  const result = { w, h, r: mixed(planes.r), g: mixed(planes.g), b: mixed(planes.b), a };
  donePlanes(weighed, shares);
  return result;
}

/**
 * Adds the values within a number of steps along a diagonal. The outermost values are weighted by the
 * fraction of `steps`.
 */
function sumDiagonals(from: Float32Array, w: number, h: number, slope: 1 | -1, steps: number): Float32Array {
  const to = unwrittenPlane(from.length);
  const reach = Math.floor(steps);
  const part = steps - reach;
  // Padding with zeros avoids bounds checks.
  const margin = reach + 2;
  const width = w + 2 * margin;
  const padded = newPlane(width * (h + 2 * margin));
  const cut = cutFor(2 * reach + 1);
  for (let y = 0, i = 0; y < h; y++)
    for (let x = 0, at = (y + margin) * width + margin; x < w; x++) padded[at++] = exactly(from[i++], cut);
  const step = width + slope;
  let above = new Float64Array(w);
  let current = new Float64Array(w);
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const at = (y + margin) * width + margin + x;
      const before = x - slope;
      let sum = 0;
      if (y && before >= 0 && before < w)
        sum = above[before] + padded[at + reach * step] - padded[at - (reach + 1) * step];
      else for (let n = -reach; n <= reach; n++) sum += padded[at + n * step];
      current[x] = sum;
      to[y * w + x] = sum + part * (padded[at + (reach + 1) * step] + padded[at - (reach + 1) * step]);
    }
    [above, current] = [current, above];
  }
  donePlanes(padded);
  return to;
}

/**
 * Smooths colors but keeps the edges between them, like paint (a Kuwahara filter): each pixel gets the
 * average of the adjacent area with the least variation. Several small passes look like strokes, while one
 * large pass would look like scales. Large radii start at half the resolution, and the last pass restores
 * sharp edges.
 */
export function edgePreservingSmooth(planes: PixelPlanes, radius: number): PixelPlanes {
  const { half, less } = roundsOf(radius);
  if (half === 1) return takeCalmest(takeCalmest(takeCalmest(planes, 1), 1), 1);
  const ground = takeCalmest(takeCalmest(halfAsLarge(planes), less), less);
  return takeCalmest(twiceAsLarge(ground, planes), half);
}

/** Returns how many rows away `edgePreservingSmooth` reads colors. Each pass uses areas next to the pixel. */
export function paintReach(radius: number): number {
  const { half, less } = roundsOf(radius);
  return half === 1 ? 6 : 2 * half + 8 * less + 4;
}

/** Returns half the width of the areas, in the last pass and at half the resolution. */
function roundsOf(radius: number): { half: number; less: number } {
  const half = Math.max(1, Math.round(radius / 6));
  return { half, less: Math.max(1, Math.round(half / 2 - 0.25)) };
}

/**
 * Replaces each pixel with the average of the most uniform area next to it. `half` is half the width of the
 * areas, whose corners meet at the pixel.
 */
function takeCalmest(planes: PixelPlanes, half: number): PixelPlanes {
  const { w, h } = planes;
  const { r, g, b, restless } = neighborhoods(planes, half);
  const result = { ...createPlanes(w, h, unwrittenPlane), a: planes.a };
  // For each column, the more uniform of the areas above and below. Used by the pixels on both sides.
  const calmer = new Int32Array(w);
  const unrest = new Float32Array(w);
  for (let y = 0, i = 0; y < h; y++) {
    const above = Math.max(0, y - half) * w;
    const below = Math.min(h - 1, y + half) * w;
    for (let x = 0; x < w; x++) {
      const isBelow = restless[below + x] < restless[above + x];
      calmer[x] = isBelow ? below + x : above + x;
      unrest[x] = restless[calmer[x]];
    }
    for (let x = 0; x < w; x++, i++) {
      const left = Math.max(0, x - half);
      const right = Math.min(w - 1, x + half);
      const calmest = calmer[unrest[right] < unrest[left] ? right : left];
      result.r[i] = r[calmest];
      result.g[i] = g[calmest];
      result.b[i] = b[calmest];
    }
  }
  donePlanes(r, g, b, restless);
  return result;
}

/** Halves the size of an image. */
function halfAsLarge(planes: PixelPlanes): PixelPlanes {
  const small = shrunkPlanes(planes, 2, FLOOR);
  for (let i = 0; i < small.a.length; i++) {
    small.r[i] /= small.a[i];
    small.g[i] /= small.a[i];
    small.b[i] /= small.a[i];
    small.a[i] -= FLOOR;
  }
  return small;
}

/** Doubles the size of an image. `w`, `h` and `a` are those of the result. */
function twiceAsLarge(small: PixelPlanes, { w, h, a }: PixelPlanes): PixelPlanes {
  const enlarged = (from: Float32Array) => {
    const plane = unwrittenPlane(w * h);
    const row = new Float32Array(small.w);
    for (let y = 0, i = 0; y < h; y++) {
      // The center of each pixel is a quarter of a source pixel away from the center of that pixel.
      const near = (y >> 1) * small.w;
      const far = Math.min(small.h - 1, Math.max(0, (y >> 1) + (y & 1 ? 1 : -1))) * small.w;
      for (let x = 0; x < small.w; x++) row[x] = 0.75 * from[near + x] + 0.25 * from[far + x];
      for (let x = 0; x < small.w; x++) {
        const here = 0.75 * row[x];
        plane[i++] = here + 0.25 * row[x ? x - 1 : 0];
        if (2 * x + 1 < w) plane[i++] = here + 0.25 * row[x < small.w - 1 ? x + 1 : x];
      }
    }
    return plane;
  };
  return { w, h, r: enlarged(small.r), g: enlarged(small.g), b: enlarged(small.b), a };
}

/**
 * Returns the average color and the variation of luminance in a square around each pixel. Uses running sums,
 * first down the columns and then along the rows, so that the image is read only once.
 */
function neighborhoods({ w, h, r, g, b, a }: PixelPlanes, half: number) {
  const plane = () => unwrittenPlane(w * h);
  const result = { r: plane(), g: plane(), b: plane(), restless: plane() };
  // For each column, the sums of weight, red, green, blue and squared luminance. The edge columns are
  // repeated beyond the borders.
  const width = w + 2 * half + 1;
  const sums = new Float64Array(5 * width);
  const cut = cutFor(2 * half + 1);
  // The values that each row has added to the sums, to be subtracted when the row leaves the square.
  const rows = 2 * half + 1;
  const added = new Float64Array(5 * w * rows);
  const moveOnTo = (row: number) => {
    let i = Math.min(h - 1, Math.max(0, row)) * w;
    for (let x = 0, at = 5 * half, own = 5 * w * ((row + rows) % rows); x < w; x++, at += 5, own += 5, i++) {
      const weight = a[i] + FLOOR;
      const light = 0.299 * r[i] + 0.587 * g[i] + 0.114 * b[i];
      const seen = exactly(weight, cut);
      const red = exactly(r[i] * weight, cut);
      const green = exactly(g[i] * weight, cut);
      const blue = exactly(b[i] * weight, cut);
      const square = exactly(light * light * weight, cut);
      sums[at] += seen - added[own];
      sums[at + 1] += red - added[own + 1];
      sums[at + 2] += green - added[own + 2];
      sums[at + 3] += blue - added[own + 3];
      sums[at + 4] += square - added[own + 4];
      added[own] = seen;
      added[own + 1] = red;
      added[own + 2] = green;
      added[own + 3] = blue;
      added[own + 4] = square;
    }
  };
  for (let row = -half; row <= half; row++) moveOnTo(row);
  for (let y = 0, i = 0; y < h; y++) {
    for (let x = 0; x < half; x++) sums.copyWithin(5 * x, 5 * half, 5 * half + 5);
    for (let x = half + w; x < width; x++) sums.copyWithin(5 * x, 5 * (half + w - 1), 5 * (half + w));
    let [weight, red, green, blue, square] = [0, 0, 0, 0, 0];
    for (let at = 0; at < 5 * (2 * half + 1); at += 5) {
      weight += sums[at];
      red += sums[at + 1];
      green += sums[at + 2];
      blue += sums[at + 3];
      square += sums[at + 4];
    }
    for (let x = 0, out = 0, next = 5 * (2 * half + 1); x < w; x++, i++, out += 5, next += 5) {
      const share = 1 / weight;
      const light = (0.299 * red + 0.587 * green + 0.114 * blue) * share;
      result.r[i] = red * share;
      result.g[i] = green * share;
      result.b[i] = blue * share;
      result.restless[i] = (square * share - light * light) * (1 + DARK_FIRST * light);
      weight += sums[next] - sums[out];
      red += sums[next + 1] - sums[out + 1];
      green += sums[next + 2] - sums[out + 2];
      blue += sums[next + 3] - sums[out + 3];
      square += sums[next + 4] - sums[out + 4];
    }
    moveOnTo(y + half + 1);
  }
  return result;
}
