import type { PaletteColor } from '../../base/raster-image';
import type { FlatPixels } from './choose-palette';

/** Beyond so many different colours, those that hardly differ count as one. */
const MOST_COLORS = 1 << 15;
/** How many bits of red, green and blue are told apart then, the finest first; the last can't be too many. */
const COARSER: readonly PaletteColor[] = [
  [7, 7, 6],
  [6, 7, 6],
  [6, 6, 6],
  [6, 6, 5],
  [5, 6, 5],
  [5, 5, 5],
];
const ROUNDS = 8;
/** The last rounds only settle what is there. */
const SETTLING = 2;

/** The colours of a picture as columns: how many pixels have each. */
interface ColorTable {
  channels: readonly [r: Float32Array, g: Float32Array, b: Float32Array];
  count: Float32Array;
}

/** The colours that one entry of a palette stands for. */
interface Cluster {
  mean: PaletteColor;
  /** The channel in which they differ most, and by how much on average. */
  axis: number;
  spread: number;
  /** How badly the entry shows them, in all pixels together. */
  error: number;
}

/**
 * Moves the colours of a palette to where the pixels next to them are on average, and parts those that stand for the most
 * different pixels until there are as many as wanted: soft gradients would be banded without them.
 */
export function refinePalette(
  pixels: FlatPixels,
  palette: readonly PaletteColor[],
  count: number,
  weights: PaletteColor,
): PaletteColor[] {
  const colors = colorTable(pixels);
  let refined = [...palette];
  for (let round = 0; round < ROUNDS; round++) {
    const clusters = clustersOf(colors, refined, weights);
    const roundsToGrow = Math.max(1, ROUNDS - SETTLING - round);
    const free = round < ROUNDS - 1 ? Math.ceil((count - clusters.length) / roundsToGrow) : 0;
    const worst = clusters.filter(({ error }) => error > 0).sort((a, b) => b.error - a.error);
    const parted = new Set(worst.slice(0, free));
    refined = clusters.flatMap(cluster => (parted.has(cluster) ? halvesOf(cluster) : [cluster.mean]));
  }
  const rounded = refined.map((color): PaletteColor => {
    const [r, g, b] = color.map(Math.round);
    return [r, g, b];
  });
  return [...new Map(rounded.map(color => [color.join(), color])).values()];
}

function halvesOf({ mean, axis, spread }: Cluster): PaletteColor[] {
  return [-spread, spread].map(by => {
    const half: [number, number, number] = [...mean];
    half[axis] += by;
    return half;
  });
}

function colorTable(pixels: FlatPixels): ColorTable {
  let table = exactColors(pixels);
  for (let i = 0; !table; i++) table = coarseColors(pixels, COARSER[i]);
  return table;
}

/** Null when there are too many colours. */
function exactColors({ rgb, clear }: FlatPixels): ColorTable | null {
  const counts = new Map<number, number>();
  for (let i = 0, at = 0; i < clear.length; i++, at += 3) {
    if (clear[i]) continue;
    const color = (rgb[at] << 16) | (rgb[at + 1] << 8) | rgb[at + 2];
    counts.set(color, (counts.get(color) ?? 0) + 1);
    if (counts.size > MOST_COLORS) return null;
  }
  const channel = (shift: number) => Float32Array.from(counts.keys(), color => (color >> shift) & 255);
  return { channels: [channel(16), channel(8), channel(0)], count: Float32Array.from(counts.values()) };
}

/** The same with one colour, the mean, for all that agree in their highest bits. */
function coarseColors({ rgb, clear }: FlatPixels, [r, g, b]: PaletteColor): ColorTable | null {
  /** The place of each cell in the table, counted from 1. */
  const places = new Uint16Array(1 << (r + g + b));
  const [red, green, blue, count] = [0, 1, 2, 3].map(() => new Float32Array(MOST_COLORS));
  let size = 0;
  for (let i = 0, at = 0; i < clear.length; i++, at += 3) {
    if (clear[i]) continue;
    const cell =
      ((rgb[at] >> (8 - r)) << (g + b)) | ((rgb[at + 1] >> (8 - g)) << b) | (rgb[at + 2] >> (8 - b));
    if (!places[cell]) {
      if (size === MOST_COLORS) return null;
      places[cell] = ++size;
    }
    const place = places[cell] - 1;
    red[place] += rgb[at];
    green[place] += rgb[at + 1];
    blue[place] += rgb[at + 2];
    count[place]++;
  }
  const mean = (sums: Float32Array) => sums.subarray(0, size).map((sum, place) => sum / count[place]);
  return { channels: [mean(red), mean(green), mean(blue)], count: count.subarray(0, size) };
}

/** Gives each colour to the palette entry next to it. An entry that gets none is dropped. */
function clustersOf(
  { channels, count }: ColorTable,
  palette: readonly PaletteColor[],
  weights: PaletteColor,
): Cluster[] {
  const [r, g, b] = channels;
  const [wr, wg, wb] = weights.map(weight => weight * weight);
  const [pr, pg, pb] = [0, 1, 2].map(channel => Float32Array.from(palette, color => color[channel]));
  const totals = new Float64Array(palette.length);
  // Of each channel, the sum of its values and of their squares.
  const sums = channels.map(() => new Float64Array(palette.length));
  const squares = channels.map(() => new Float64Array(palette.length));
  for (let i = 0; i < count.length; i++) {
    let nearest = 0;
    let least = Number.POSITIVE_INFINITY;
    const [red, green, blue] = [r[i], g[i], b[i]];
    for (let k = 0; k < pr.length; k++) {
      const dg = green - pg[k];
      let distance = wg * dg * dg;
      if (distance >= least) continue;
      const dr = red - pr[k];
      const db = blue - pb[k];
      distance += wr * dr * dr + wb * db * db;
      if (distance >= least) continue;
      least = distance;
      nearest = k;
    }
    totals[nearest] += count[i];
    for (let channel = 0; channel < 3; channel++) {
      const value = channels[channel][i];
      sums[channel][nearest] += value * count[i];
      squares[channel][nearest] += value * value * count[i];
    }
  }
  return palette.flatMap((_, k) => {
    const total = totals[k];
    if (!total) return [];
    const [red, green, blue] = sums.map(sum => sum[k] / total);
    const mean: PaletteColor = [red, green, blue];
    const variances = mean.map((value, channel) =>
      Math.max(0, weights[channel] ** 2 * (squares[channel][k] / total - value * value)),
    );
    const most = Math.max(...variances);
    const axis = variances.indexOf(most);
    const error = total * variances.reduce((sum, variance) => sum + variance, 0);
    return { mean, axis, spread: Math.sqrt(most) / weights[axis], error };
  });
}
