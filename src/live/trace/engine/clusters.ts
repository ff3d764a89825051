/**
 * Groups points by k-means: `seeds` picks starting centres among the points, then `kMeansPlusPlus`
 * alternates between giving each point to its nearest centre and moving the centres to the means.
 * Points and centres are flat arrays with `dimension` numbers per entry, so entry i starts at i *
 * dimension. All randomness comes from the `random` passed in.
 */
export interface Clusters {
  centers: Float64Array;
  counts: Int32Array;
  /**
   * May be smaller than the number asked for, and is 0 without points.
   */
  k: number;
}

/** Sorts points into at most `k` clusters; the same points and random numbers always give the same ones. */
export function kMeansPlusPlus(
  points: Float64Array,
  dimension: number,
  wanted: number,
  { iterations = 12, random }: { iterations?: number; random: () => number },
): Clusters {
  const n = points.length / dimension;
  if (!n) return { centers: new Float64Array(), counts: new Int32Array(), k: 0 };
  // Asking for 8 clusters of 3 points gives at most 3, asking for 0 gives 1.
  const centers = seeds(points, dimension, Math.max(1, Math.min(n, wanted)), random);
  const k = centers.length / dimension;
  const owner = new Int32Array(n);
  const counts = new Int32Array(k);
  const sums = new Float64Array(k * dimension);
  for (let pass = 0; pass < iterations; pass++) {
    let hasChanged = false;
    counts.fill(0);
    sums.fill(0);
    for (let i = 0; i < n; i++) {
      const nearest = nearestCenter(centers, dimension, points, i * dimension);
      if (nearest !== owner[i]) hasChanged = true;
      owner[i] = nearest;
      counts[nearest]++;
      for (let d = 0; d < dimension; d++) sums[nearest * dimension + d] += points[i * dimension + d];
    }
    // A centre that got no points stays where it is, which also avoids dividing by zero.
    for (let c = 0; c < k; c++)
      if (counts[c])
        for (let d = 0; d < dimension; d++) centers[c * dimension + d] = sums[c * dimension + d] / counts[c];
    // The first pass cannot end the loop, because `owner` starts filled with 0 and not with a real
    // assignment.
    if (pass && !hasChanged) break;
  }
  return { centers, counts, k };
}

/** The centre nearest to the point that stands at `at`; of equally near ones the first. */
export function nearestCenter(
  centers: Float64Array,
  dimension: number,
  points: ArrayLike<number>,
  at = 0,
): number {
  let nearest = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let c = 0, start = 0; start < centers.length; c++, start += dimension) {
    let distance = 0;
    for (let d = 0; d < dimension; d++) distance += (points[at + d] - centers[start + d]) ** 2;
    if (distance < least) {
      least = distance;
      nearest = c;
    }
  }
  return nearest;
}

/** First centres far from each other; fewer where all points coincide with one. */
function seeds(points: Float64Array, dimension: number, k: number, random: () => number): Float64Array {
  const n = points.length / dimension;
  const chosen = [Math.floor(random() * n)];
  const distances = new Float64Array(n).fill(Number.POSITIVE_INFINITY);
  while (chosen.length < k) {
    // Only the newest centre is compared; `distances` already holds the least squared distance to
    // the earlier ones.
    const last = chosen.at(-1)! * dimension;
    let sum = 0;
    for (let i = 0; i < n; i++) {
      let distance = 0;
      for (let d = 0; d < dimension; d++) distance += (points[i * dimension + d] - points[last + d]) ** 2;
      if (distance < distances[i]) distances[i] = distance;
      sum += distances[i];
    }
    if (sum <= 1e-12) break;
    // Draws a point with a chance proportional to its squared distance. With distances 0, 1, 9 and
    // a random 0.5, `rest` goes 5, 5, 4 and the third point is taken. Stopping at n - 1 keeps
    // rounding from running past the end.
    let rest = random() * sum;
    let i = 0;
    for (; i < n - 1; i++) {
      rest -= distances[i];
      if (rest <= 0) break;
    }
    chosen.push(i);
  }
  const centers = new Float64Array(chosen.length * dimension);
  for (const [c, i] of chosen.entries())
    centers.set(points.subarray(i * dimension, (i + 1) * dimension), c * dimension);
  return centers;
}
