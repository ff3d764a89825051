import type { Clusters } from './clusters';
import { colorDistance } from './oklab';

/** Colors closer than this in OKLab look the same. */
const LEAST_DISTANCE = 0.07;
const RARE = 0.004;
const MOST_OF_BLEND = 0.12;
/** Minimum share of pixels that are surrounded by the same color. Flat areas, however small, have more. */
const INNER_SHARE = 0.1;

/**
 * Returns the main colors of an image, most common first. Removes colors that only occur on soft edges. Keeps
 * colors with areas of their own, even rare ones and those between two others.
 */
export function reducePalette(
  { centers, counts, k }: Clusters,
  labels: Int32Array,
  width: number,
): Float64Array {
  const total = counts.reduce((sum, count) => sum + count, 0) || 1;
  const isFringe = fringes(labels, width, k);
  const all = Array.from({ length: k }, (_, cluster) => [...centers.subarray(cluster * 3, cluster * 3 + 3)]);
  const kept: number[][] = [];
  const order = [...counts.keys()].sort((a, b) => counts[b] - counts[a]);
  for (const cluster of order) {
    if (!counts[cluster]) continue;
    const color = all[cluster];
    const share = counts[cluster] / total;
    if (kept.some(other => colorDistance(other, color) < LEAST_DISTANCE)) continue;
    if (isFringe[cluster] && kept.length) {
      // A rare color that isn't a mixture of two others was drawn, such as a thin line, whose pixels are
      // spread over many colors when the image is enlarged.
      if (share < RARE && isBlendOfPair(color, all)) continue;
      if (share < MOST_OF_BLEND && isBlendOfPair(color, kept)) continue;
    }
    kept.push(color);
  }
  return Float64Array.from(kept.flat());
}

/** Returns which clusters only occur on edges. */
export function fringes(labels: Int32Array, width: number, k: number): boolean[] {
  const all = new Int32Array(k);
  const inner = new Int32Array(k);
  for (let i = 0, x = 0; i < labels.length; i++, x = x + 1 === width ? 0 : x + 1) {
    const label = labels[i];
    if (label < 0) continue;
    all[label]++;
    const isInner =
      (x === 0 || labels[i - 1] === label) &&
      (x === width - 1 || labels[i + 1] === label) &&
      (i < width || labels[i - width] === label) &&
      (i + width >= labels.length || labels[i + width] === label);
    if (isInner) inner[label]++;
  }
  return Array.from(all, (count, label) => inner[label] < count * INNER_SHARE);
}

/** Returns whether a color is a mixture of two others that look different from it. */
function isBlendOfPair(color: readonly number[], others: readonly (readonly number[])[]): boolean {
  const apart = others.filter(other => colorDistance(other, color) >= LEAST_DISTANCE);
  return apart.some((a, i) =>
    apart.slice(i + 1).some(b => {
      const along = b.map((value, c) => value - a[c]);
      const length = along.reduce((sum, value) => sum + value * value, 0);
      const t = along.reduce((sum, value, c) => sum + value * (color[c] - a[c]), 0) / length;
      const mixture = a.map((value, c) => value + t * along[c]);
      return t > 0 && t < 1 && colorDistance(color, mixture) < 0.03;
    }),
  );
}
