import type { PaletteColor } from '../../base/raster-image';
import type { FlatPixels } from './choose-palette';

/** Colors with the same five highest bits in each channel, and their number of pixels. */
interface Bin {
  levels: PaletteColor;
  count: number;
}

interface Box {
  bins: readonly Bin[];
  total: number;
  /** The channel with the largest difference, and the priority for splitting this box. */
  axis: number;
  score: number;
}

/** Computes a palette by median cut: repeatedly splits the box of colors with the highest score. */
export function medianCut(
  pixels: FlatPixels,
  count: number,
  weights: PaletteColor = [1, 1, 1],
): PaletteColor[] {
  const bins = histogram(pixels);
  if (!bins.length) return [];
  const boxes = [boxOf(bins, weights)];
  while (boxes.length < count) {
    let widest = -1;
    boxes.forEach(({ bins: { length }, score }, i) => {
      if (length > 1 && !(boxes[widest]?.score >= score)) widest = i;
    });
    if (widest < 0) break;
    boxes.splice(widest, 1, ...halvesOf(boxes[widest]).map(half => boxOf(half, weights)));
  }
  return boxes.map(meanColor);
}

function histogram({ rgb, clear }: FlatPixels): Bin[] {
  const counts = new Uint32Array(1 << 15);
  for (let i = 0, at = 0; i < clear.length; i++, at += 3)
    if (!clear[i]) counts[((rgb[at] >> 3) << 10) | ((rgb[at + 1] >> 3) << 5) | (rgb[at + 2] >> 3)]++;
  const bins: Bin[] = [];
  counts.forEach((count, bin) => {
    if (count) bins.push({ levels: [bin >> 10, (bin >> 5) & 31, bin & 31], count });
  });
  return bins;
}

function boxOf(bins: readonly Bin[], weights: PaletteColor): Box {
  const total = bins.reduce((sum, { count }) => sum + count, 0);
  const ranges = weights.map((weight, channel) => {
    let [low, high] = [31, 0];
    for (const { levels } of bins) {
      low = Math.min(low, levels[channel]);
      high = Math.max(high, levels[channel]);
    }
    return (high - low) * weight;
  });
  const range = Math.max(...ranges);
  return { bins, total, axis: ranges.indexOf(range), score: range * Math.sqrt(total) };
}

/** Splits a box into two with about the same number of pixels. */
function halvesOf({ bins, total, axis }: Box): [Bin[], Bin[]] {
  const sorted = bins.toSorted((a, b) => a.levels[axis] - b.levels[axis]);
  let [end, sum] = [0, 0];
  while (end < sorted.length - 1 && sum < total / 2) sum += sorted[end++].count;
  return [sorted.slice(0, end), sorted.slice(end)];
}

function meanColor({ bins, total }: Box): PaletteColor {
  const [r, g, b] = [0, 1, 2].map(channel => {
    const sum = bins.reduce((all, { levels, count }) => all + (8 * levels[channel] + 4) * count, 0);
    return Math.round(sum / total);
  });
  return [r, g, b];
}
