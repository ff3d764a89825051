import type { Polyline } from './polyline';

const kernels = new Map<number, Float64Array>();

/** The weights of a point's neighbours, itself in the middle; together they are 1. */
export function gaussianKernel(sigma: number): Float64Array {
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
 * The points from `start` to `end` without the steps between pixels; on a loop of `n` points they may run past its seam.
 * The ends of an open stretch stay where they are.
 */
export function smoothPolyline(
  xs: Float64Array,
  ys: Float64Array,
  start: number,
  end: number,
  n: number,
  sigma: number,
  closed = false,
): Polyline {
  const last = end - start;
  const plain = {
    xs: Float64Array.from({ length: last + 1 }, (_, i) => xs[(start + i) % n]),
    ys: Float64Array.from({ length: last + 1 }, (_, i) => ys[(start + i) % n]),
  };
  if (last < 3 || sigma <= 0) return plain;
  const weights = gaussianKernel(sigma);
  const radius = (weights.length - 1) / 2;
  const smooth = (values: Float64Array) => {
    // Beyond its ends an open line goes on as if turned about them, which doesn't pull them inwards.
    const valueAt = (i: number) => {
      if (closed) return values[((i % last) + last) % last];
      if (i < 0) return 2 * values[0] - values[Math.min(-i, last)];
      return i > last ? 2 * values[last] - values[Math.max(2 * last - i, 0)] : values[i];
    };
    const result = Float64Array.from(values, (_, i) => {
      let sum = 0;
      for (let k = -radius; k <= radius; k++) sum += weights[k + radius] * valueAt(i + k);
      return sum;
    });
    if (closed) result[last] = result[0];
    else [result[0], result[last]] = [values[0], values[last]];
    return result;
  };
  return { xs: smooth(plain.xs), ys: smooth(plain.ys) };
}
