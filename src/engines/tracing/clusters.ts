/** Clusters of colors, with three numbers per color. */
export interface Clusters {
  centers: Float64Array;
  counts: Int32Array;
  k: number;
}

export interface ClusterOptions {
  iterations?: number;
  random: () => number;
}

/**
 * Groups colors into at most `wanted` clusters (k-means++). The result only depends on the colors and the
 * random numbers.
 */
export function kMeansPlusPlus(
  colors: Float64Array,
  wanted: number,
  { iterations = 12, random }: ClusterOptions,
): Clusters {
  const n = colors.length / 3;
  if (!n) return { centers: new Float64Array(), counts: new Int32Array(), k: 0 };
  const centers = firstCenters(colors, Math.max(1, Math.min(n, wanted)), random);
  const k = centers.length / 3;
  const owner = new Int32Array(n);
  const counts = new Int32Array(k);
  const sums = new Float64Array(k * 3);
  for (let pass = 0; pass < iterations; pass++) {
    let hasChanged = false;
    counts.fill(0);
    sums.fill(0);
    for (let i = 0; i < n; i++) {
      const nearest = nearestCenter(centers, colors, 3 * i);
      if (nearest !== owner[i]) hasChanged = true;
      owner[i] = nearest;
      counts[nearest]++;
      for (let c = 0; c < 3; c++) sums[nearest * 3 + c] += colors[i * 3 + c];
    }
    for (let i = 0; i < sums.length; i++) {
      const count = counts[Math.floor(i / 3)];
      if (count) centers[i] = sums[i] / count;
    }
    if (pass && !hasChanged) break;
  }
  return { centers, counts, k };
}

/** Merges clusters until at most `wanted` are left. Always merges the pair that changes the image least. */
export function joinClusters({ centers, counts, k }: Clusters, wanted: number): Clusters {
  const all = Array.from({ length: k }, (_, i) => ({
    color: [...centers.subarray(3 * i, 3 * i + 3)],
    count: counts[i],
  })).filter(({ count }) => count);
  while (all.length > wanted) {
    let [least, first, second] = [Number.POSITIVE_INFINITY, 0, 1];
    for (const [i, a] of all.entries())
      for (let j = i + 1; j < all.length; j++) {
        const b = all[j];
        const apart = a.color.reduce((sum, value, c) => sum + (value - b.color[c]) ** 2, 0);
        const change = (apart * a.count * b.count) / (a.count + b.count);
        if (change < least) [least, first, second] = [change, i, j];
      }
    const [a, b] = [all[first], all[second]];
    const count = a.count + b.count;
    const color = a.color.map((value, c) => (value * a.count + b.color[c] * b.count) / count);
    all[first] = { color, count };
    all.splice(second, 1);
  }
  return {
    centers: Float64Array.from(all.flatMap(({ color }) => color)),
    counts: Int32Array.from(all, ({ count }) => count),
    k: all.length,
  };
}

/** Returns the index of the center nearest to the color at index `at`, or the first of several. */
export function nearestCenter(centers: Float64Array, colors: Float64Array, at = 0): number {
  const x = colors[at];
  const y = colors[at + 1];
  const z = colors[at + 2];
  let nearest = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let i = 0; i < centers.length; i += 3) {
    const dx = x - centers[i];
    const dy = y - centers[i + 1];
    const dz = z - centers[i + 2];
    const distance = dx * dx + dy * dy + dz * dz;
    if (distance < least) {
      least = distance;
      nearest = i;
    }
  }
  return nearest / 3;
}

/**
 * Returns the initial centers, which are far from each other. Returns fewer than `k` if there aren't enough
 * different colors.
 */
function firstCenters(colors: Float64Array, k: number, random: () => number): Float64Array {
  const n = colors.length / 3;
  const chosen = [Math.floor(random() * n)];
  const distances = new Float64Array(n).fill(Number.POSITIVE_INFINITY);
  while (chosen.length < k) {
    const last = chosen.at(-1)! * 3;
    let sum = 0;
    for (let i = 0; i < n; i++) {
      const dx = colors[i * 3] - colors[last];
      const dy = colors[i * 3 + 1] - colors[last + 1];
      const dz = colors[i * 3 + 2] - colors[last + 2];
      const distance = dx * dx + dy * dy + dz * dz;
      if (distance < distances[i]) distances[i] = distance;
      sum += distances[i];
    }
    if (sum <= 1e-12) break;
    let rest = random() * sum;
    let i = 0;
    for (; i < n - 1; i++) {
      rest -= distances[i];
      if (rest <= 0) break;
    }
    chosen.push(i);
  }
  return Float64Array.from(chosen.flatMap(i => [...colors.subarray(3 * i, 3 * i + 3)]));
}
