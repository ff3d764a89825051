import type { Polyline } from './polyline';

const kernels = new Map<number, Float64Array>();

/** Returns the normalized weights for a point and its neighbors, with the point in the middle. */
function gaussianKernel(sigma: number): Float64Array {
  let weights = kernels.get(sigma);
  if (!weights) {
    const radius = Math.max(1, Math.ceil(2.5 * sigma));
    weights = Float64Array.from({ length: 2 * radius + 1 }, (_, i) =>
      Math.exp(-((i - radius) ** 2) / (2 * sigma * sigma)),
    );
    const sum = weights.reduce((total, weight) => total + weight, 0);
    weights = weights.map(weight => weight / sum);
    kernels.set(sigma, weights);
  }
  return weights;
}

/**
 * Smooths the pixel steps of a line from `start` to `end`. On closed lines, the range may cross the seam. The
 * ends of an open line don't move.
 */
export function smoothPolyline(
  { xs, ys }: Polyline,
  start: number,
  end: number,
  sigma: number,
  closed = false,
): Polyline {
  const smooth = (values: readonly number[]): number[] => {
    const stretch = values.slice(start, end + 1);
    for (let i = values.length; i <= end; i++) stretch.push(values[i - values.length]);
    return end - start < 3 || sigma <= 0 ? stretch : smoothed(stretch, gaussianKernel(sigma), closed);
  };
  return { xs: smooth(xs), ys: smooth(ys) };
}

function smoothed(values: readonly number[], weights: Float64Array, closed: boolean): number[] {
  const last = values.length - 1;
  const radius = (weights.length - 1) / 2;
  const around: number[] = [];
  for (let i = -radius; i <= last + radius; i++) {
    // Open lines are extended by point reflection, so that smoothing doesn't pull their ends inwards.
    if (closed) around.push(values[((i % last) + last) % last]);
    else if (i < 0) around.push(2 * values[0] - values[Math.min(-i, last)]);
    else around.push(i > last ? 2 * values[last] - values[Math.max(2 * last - i, 0)] : values[i]);
  }
  const result: number[] = [];
  for (let i = 0; i <= last; i++) {
    let sum = 0;
    for (let k = 0; k < weights.length; k++) sum += weights[k] * around[i + k];
    result.push(sum);
  }
  if (closed) result[last] = result[0];
  else {
    result[0] = values[0];
    result[last] = values[last];
  }
  return result;
}
