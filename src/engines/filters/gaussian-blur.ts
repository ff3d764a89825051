import { cutFor, exactly } from './exact-sums';
import { copyPlane, unwrittenPlane } from './plane-memory';

/** Blurs a channel of an image. Repeats the edge pixels beyond the borders. */
export function gaussianBlur(
  channel: Float32Array,
  w: number,
  h: number,
  sigmaX: number,
  sigmaY = sigmaX,
): Float32Array {
  let result = channel;
  for (const [sigma, isRow] of [
    [w > 1 ? Math.min(sigmaX, w) : 0, true],
    [h > 1 ? Math.min(sigmaY, h) : 0, false],
  ] as const) {
    if (sigma < LEAST_SIGMA) continue;
    if (sigma < BOX_SIGMA) result = (isRow ? weighRows : weighColumns)(result, w, h, weightsOf(sigma));
    else {
      // Three box blurs approximate a Gaussian blur, and take the same time for any radius.
      const to = result === channel ? unwrittenPlane(channel.length) : result;
      (isRow ? boxRows : boxColumns)(result, to, w, h, gaussianBoxRadii(sigma));
      result = to;
    }
  }
  return result === channel ? copyPlane(channel) : result;
}

/** Returns how many pixels away a blur reads values. */
export function blurReach(sigma: number): number {
  if (sigma < LEAST_SIGMA) return 0;
  return sigma < BOX_SIGMA
    ? Math.ceil(3 * sigma)
    : gaussianBoxRadii(sigma).reduce((sum, radius) => sum + radius);
}

/** Smaller values have no visible effect. */
const LEAST_SIGMA = 0.1;
/**
 * Below this, box blurs aren't precise enough, as they have whole pixel widths. Gradients would show steps.
 */
const BOX_SIGMA = 2;

/** Returns the radii of three box blurs that approximate a Gaussian blur. */
function gaussianBoxRadii(sigma: number): number[] {
  const variance = 12 * sigma * sigma;
  const width = Math.floor(Math.sqrt(variance / 3 + 1));
  const narrow = width % 2 ? width : width - 1;
  const count = Math.round((variance - 3 * narrow * narrow - 12 * narrow - 9) / (-4 * narrow - 4));
  return [0, 1, 2].map(pass => ((pass < count ? narrow : narrow + 2) - 1) / 2);
}

/** Returns the weights of a pixel and its neighbors on one side. */
function weightsOf(sigma: number): number[] {
  const reach = Math.ceil(3 * sigma);
  const weights = Array.from({ length: reach + 1 }, (_, n) => Math.exp((-n * n) / (2 * sigma * sigma)));
  const sum = 2 * weights.reduce((total, weight) => total + weight) - 1;
  return weights.map(weight => weight / sum);
}

function weighRows(from: Float32Array, w: number, h: number, weights: readonly number[]): Float32Array {
  const to = unwrittenPlane(from.length);
  const reach = weights.length - 1;
  const row = new Float32Array(w + 2 * reach);
  for (let y = 0; y < h; y++) {
    const first = y * w;
    spreadRow(from, first, w, row, reach);
    for (let x = 0; x < w; x++) {
      let sum = row[x + reach] * weights[0];
      for (let n = 1; n <= reach; n++) sum += (row[x + reach - n] + row[x + reach + n]) * weights[n];
      to[first + x] = sum;
    }
  }
  return to;
}

function weighColumns(from: Float32Array, w: number, h: number, weights: readonly number[]): Float32Array {
  const to = unwrittenPlane(from.length);
  for (let y = 0; y < h; y++) {
    const at = y * w;
    for (let x = 0; x < w; x++) to[at + x] = from[at + x] * weights[0];
    for (let n = 1; n < weights.length; n++) {
      const above = Math.max(0, y - n) * w;
      const below = Math.min(h - 1, y + n) * w;
      const weight = weights[n];
      for (let x = 0; x < w; x++) to[at + x] += (from[above + x] + from[below + x]) * weight;
    }
  }
  return to;
}

/**
 * The number of rows that are blurred together. With a single sum, the processor would have to wait for each
 * addition.
 */
const LANES = 4;

/** Applies box blurs to each row, one for each radius. The results can be added exactly by `boxColumns`. */
function boxRows(from: Float32Array, to: Float32Array, w: number, h: number, radii: readonly number[]): void {
  const margin = LANES * (Math.max(...radii) + 1);
  const end = margin + LANES * w;
  const cut = cutFor(radii.reduce((count, radius) => count * (2 * radius + 1), 1));
  let line = new Float32Array(end + margin);
  let next = new Float32Array(end + margin);
  for (let y = 0; y < h; y += LANES) {
    // The last row can be included more than once.
    const [a, b, c, d] = [0, 1, 2, 3].map(lane => Math.min(h - 1, y + lane) * w);
    for (let x = 0, at = margin; x < w; x++, at += LANES) {
      line[at] = from[a + x];
      line[at + 1] = from[b + x];
      line[at + 2] = from[c + x];
      line[at + 3] = from[d + x];
    }
    for (const radius of radii) {
      for (let at = margin - 1; at >= 0; at--) line[at] = line[at + LANES];
      for (let at = end; at < line.length; at++) line[at] = line[at - LANES];
      boxLanes(line, next, margin, end, radius);
      [line, next] = [next, line];
    }
    for (let x = 0, at = margin; x < w; x++, at += LANES) {
      to[a + x] = exactly(line[at], cut);
      to[b + x] = exactly(line[at + 1], cut);
      to[c + x] = exactly(line[at + 2], cut);
      to[d + x] = exactly(line[at + 3], cut);
    }
  }
}

/** Applies one box blur to rows with interleaved values and margins on both sides. */
function boxLanes(from: Float32Array, to: Float32Array, start: number, end: number, radius: number): void {
  const share = 1 / (2 * radius + 1);
  const reach = LANES * radius;
  let [a, b, c, d] = [0, 0, 0, 0];
  for (let at = start - reach; at <= start + reach; at += LANES) {
    a += from[at];
    b += from[at + 1];
    c += from[at + 2];
    d += from[at + 3];
  }
  for (let at = start, enters = start + reach + LANES, leaves = start - reach; at < end; at += LANES) {
    to[at] = a * share;
    to[at + 1] = b * share;
    to[at + 2] = c * share;
    to[at + 3] = d * share;
    a += from[enters] - from[leaves];
    b += from[enters + 1] - from[leaves + 1];
    c += from[enters + 2] - from[leaves + 2];
    d += from[enters + 3] - from[leaves + 3];
    enters += LANES;
    leaves += LANES;
  }
}

/** Copies a row and extends both ends with the edge pixels. */
function spreadRow(from: Float32Array, first: number, w: number, row: Float32Array, reach: number): void {
  row.fill(from[first], 0, reach);
  row.set(from.subarray(first, first + w), reach);
  row.fill(from[first + w - 1], reach + w);
}

/** The number of columns that are processed together. They fit into the processor's cache. */
const STRIP = 32;

/** Applies three box blurs to columns, in memory order. `to` can be the same as `from`. */
function boxColumns(
  from: Float32Array,
  to: Float32Array,
  w: number,
  h: number,
  [first, second, third]: readonly number[],
): void {
  // Only the last pass divides, as quotients can't be added exactly.
  const share = 1 / ((2 * first + 1) * (2 * second + 1) * (2 * third + 1));
  const [once, twice] = [unwrittenPlane(STRIP * h), unwrittenPlane(STRIP * h)];
  for (let x = 0; x < w; x += STRIP) {
    const width = Math.min(STRIP, w - x);
    boxStrip(from, x, w, once, 0, STRIP, width, h, first, 1);
    boxStrip(once, 0, STRIP, twice, 0, STRIP, width, h, second, 1);
    boxStrip(twice, 0, STRIP, to, x, w, width, h, third, share);
  }
}

/**
 * Applies one box blur to several columns and multiplies the sums by `share`. Source and target each have a
 * start index and a row stride.
 */
function boxStrip(
  from: Float32Array,
  fromStart: number,
  fromStride: number,
  to: Float32Array,
  toStart: number,
  toStride: number,
  width: number,
  h: number,
  radius: number,
  share: number,
): void {
  const row = (y: number) => fromStart + Math.min(h - 1, Math.max(0, y)) * fromStride;
  const sums = new Float64Array(width);
  for (let n = -radius; n <= radius; n++)
    for (let x = 0, at = row(n); x < width; x++) sums[x] += from[at + x];
  for (let y = 0; y < h; y++) {
    const [enters, leaves] = [row(y + radius + 1), row(y - radius)];
    for (let x = 0, at = toStart + y * toStride; x < width; x++) {
      to[at + x] = sums[x] * share;
      sums[x] += from[enters + x] - from[leaves + x];
    }
  }
}
