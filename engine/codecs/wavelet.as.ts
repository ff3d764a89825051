import { take } from './memory.as';

/**
 * Converts JPEG 2000's bands back to samples. The smooth and the detailed half of a row are stored one after
 * the other, and each step changes one half by pairs of neighbors from the other. Sixteen columns are
 * processed at a time, so that rows and columns use the same steps: only the distance between neighbors
 * differs.
 */
const ACROSS = 16;

/** Buffers for the two halves, with room for their mirrored ends. */
let smooth: usize = 0;
let detail: usize = 0;

/** Allocates the buffers for lines of up to `longest` samples. */
export function prepareWavelet(longest: i32): void {
  const half = (((longest + 1) >> 1) + 4) * ACROSS * 4;
  smooth = take(half) + 2 * ACROSS * 4;
  detail = take(half) + 2 * ACROSS * 4;
}

/**
 * Combines a resolution and its three bands into the next higher resolution, in place. (x, y) is the new
 * origin, of which only the lowest bits matter. Rows are `stride` bytes apart.
 */
export function raiseResolution(
  at: usize,
  stride: i32,
  width: i32,
  height: i32,
  x: i32,
  y: i32,
  isWhole: bool,
): void {
  const oddX = x & 1;
  const smoothWidth = (width + 1 - oddX) >> 1;
  for (let row = 0; row < height; row++) {
    const line = at + row * stride;
    memory.copy(smooth, line, smoothWidth << 2);
    memory.copy(detail, line + (smoothWidth << 2), (width - smoothWidth) << 2);
    // Steps process four samples at a time and can pass the end. Values there must not become denormal, which
    // would be extremely slow.
    v128.store(smooth + (smoothWidth << 2), i32x4.splat(0));
    v128.store(detail + ((width - smoothWidth) << 2), i32x4.splat(0));
    inverseWavelet1D(smoothWidth, width - smoothWidth, oddX, 1, isWhole);
    interleave(line, width, oddX);
  }
  const oddY = y & 1;
  const smoothHeight = (height + 1 - oddY) >> 1;
  for (let column = 0; column < width; column += ACROSS) {
    const bytes = min(ACROSS, width - column) << 2;
    const top = at + (column << 2);
    for (let row = 0; row < height; row++) {
      const to = row < smoothHeight ? smooth + row * 64 : detail + (row - smoothHeight) * 64;
      copyLine(to, top + row * stride, bytes);
    }
    inverseWavelet1D(smoothHeight, height - smoothHeight, oddY, ACROSS, isWhole);
    for (let row = 0; row < height; row++) {
      const from = ((row ^ oddY) & 1 ? detail : smooth) + (row >> 1) * 64;
      copyLine(top + row * stride, from, bytes);
    }
  }
}

// @ts-ignore: decorator
@inline
function copyLine(to: usize, from: usize, bytes: i32): void {
  if (bytes < 64) memory.copy(to, from, bytes);
  else {
    v128.store(to, v128.load(from));
    v128.store(to, v128.load(from, 16), 16);
    v128.store(to, v128.load(from, 32), 32);
    v128.store(to, v128.load(from, 48), 48);
  }
}

/** Reverses the steps on `s` smooth and `d` detailed samples. If `odd` is set, a detailed one is first. */
function inverseWavelet1D(s: i32, d: i32, odd: i32, gap: i32, isWhole: bool): void {
  if (s + d < 2) {
    if (d) halve(gap, isWhole);
    return;
  }
  const behind = gap << 2;
  // The addresses of the first sample's neighbors, for each half.
  const forSmooth = odd ? detail : detail - behind;
  const forDetail = odd ? smooth - behind : smooth;
  if (isWhole) {
    mirror(detail, d, gap);
    stepWhole(smooth, forSmooth, s * gap, behind, 2, 2, -1);
    mirror(smooth, s, gap);
    stepWhole(detail, forDetail, d * gap, behind, 0, 1, 1);
    return;
  }
  scale(smooth, s * gap, 1.230174104914001);
  scale(detail, d * gap, 1 / 1.230174104914001);
  mirror(detail, d, gap);
  step(smooth, forSmooth, s * gap, behind, 0.443506852043971);
  mirror(smooth, s, gap);
  step(detail, forDetail, d * gap, behind, 0.882911075530934);
  mirror(detail, d, gap);
  step(smooth, forSmooth, s * gap, behind, -0.052980118572961);
  mirror(smooth, s, gap);
  step(detail, forDetail, d * gap, behind, -1.586134342059924);
}

/** Handles a detailed sample without neighbors. */
function halve(gap: i32, isWhole: bool): void {
  for (let at = detail; at < detail + (gap << 2); at += 4) {
    if (isWhole) store<i32>(at, load<i32>(at) >> 1);
    else store<f32>(at, load<f32>(at) * 0.5);
  }
}

/** Repeats the first and the last sample beyond the ends, which is equivalent to mirroring the whole line. */
function mirror(half: usize, count: i32, gap: i32): void {
  const bytes = gap << 2;
  memory.copy(half - bytes, half, bytes);
  memory.copy(half + count * bytes, half + (count - 1) * bytes, bytes);
}

function stepWhole(to: usize, from: usize, count: i32, behind: i32, add: i32, shift: i32, sign: i32): void {
  const added = i32x4.splat(add);
  for (let end = to + (count << 2); to < end; to += 16, from += 16) {
    const sum = i32x4.add(i32x4.add(v128.load(from), v128.load(from + behind)), added);
    const change = i32x4.shr_s(sum, shift);
    const old = v128.load(to);
    v128.store(to, sign > 0 ? i32x4.add(old, change) : i32x4.sub(old, change));
  }
}

function step(to: usize, from: usize, count: i32, behind: i32, factor: f32): void {
  const factors = f32x4.splat(factor);
  for (let end = to + (count << 2); to < end; to += 16, from += 16) {
    const sum = f32x4.add(v128.load(from), v128.load(from + behind));
    v128.store(to, f32x4.sub(v128.load(to), f32x4.mul(sum, factors)));
  }
}

function scale(at: usize, count: i32, factor: f32): void {
  const factors = f32x4.splat(factor);
  for (const end = at + (count << 2); at < end; at += 16) {
    v128.store(at, f32x4.mul(v128.load(at), factors));
  }
}

/** Merges the two halves into a line. */
function interleave(to: usize, count: i32, odd: i32): void {
  const first = odd ? detail : smooth;
  const second = odd ? smooth : detail;
  let i = 0;
  for (; i + 8 <= count; i += 8) {
    const a = v128.load(first + (i << 1));
    const b = v128.load(second + (i << 1));
    v128.store(to + (i << 2), v128.shuffle<i32>(a, b, 0, 4, 1, 5));
    v128.store(to + (i << 2), v128.shuffle<i32>(a, b, 2, 6, 3, 7), 16);
  }
  for (; i < count; i++) store<u32>(to + (i << 2), load<u32>((i & 1 ? second : first) + ((i >> 1) << 2)));
}
