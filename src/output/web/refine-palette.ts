import type { PaletteColor } from '../../base/raster-image';
import type { FlatPixels } from './choose-palette';

/** Beyond so many different colours, those that hardly differ count as one. */
const MOST_COLORS = 12_000;
const ROUNDS = 8;

/** The colours of a picture as columns: how many pixels have each. */
interface ColorTable {
  r: Float32Array;
  g: Float32Array;
  b: Float32Array;
  count: Float32Array;
}

/**
 * Moves the colours of a palette to where the pixels next to them are on average, and adds as many as are still free for
 * those that it shows worst: soft gradients would be banded without them.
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
    const { nearest, errors } = assign(colors, refined, weights);
    const free = Math.ceil((count - refined.length) / Math.max(1, ROUNDS - 2 - round));
    const added = free > 0 ? worstShown(colors, errors, free) : [];
    refined = [...means(colors, nearest, refined), ...added];
  }
  const rounded = refined.map((color): PaletteColor => {
    const [r, g, b] = color.map(Math.round);
    return [r, g, b];
  });
  return [...new Map(rounded.map(color => [color.join(), color])).values()];
}

function colorTable(pixels: FlatPixels): ColorTable {
  let drop = 0;
  let entries = countColors(pixels);
  while (!entries) entries = countCoarseColors(pixels, ++drop);
  const middle = drop && (1 << drop) / 2 - 0.5;
  const column = (numberOf: (color: number, n: number) => number) =>
    Float32Array.from(entries, ([color, n]) => numberOf(color, n));
  return {
    r: column(color => (color >> 16) + middle),
    g: column(color => ((color >> 8) & 255) + middle),
    b: column(color => (color & 255) + middle),
    count: column((_, n) => n),
  };
}

/** How many pixels have each colour; null when there are too many colours. */
function countColors({ rgb, clear }: FlatPixels): Map<number, number> | null {
  const counts = new Map<number, number>();
  for (let i = 0, at = 0; i < clear.length; i++, at += 3) {
    if (clear[i]) continue;
    const color = (rgb[at] << 16) | (rgb[at + 1] << 8) | rgb[at + 2];
    counts.set(color, (counts.get(color) ?? 0) + 1);
    if (counts.size > MOST_COLORS) return null;
  }
  return counts;
}

/** The same for colours without their `drop` lowest bits. */
function countCoarseColors({ rgb, clear }: FlatPixels, drop: number): Map<number, number> | null {
  const bits = 8 - drop;
  const mask = (1 << bits) - 1;
  const counts = new Uint32Array(1 << (3 * bits));
  let size = 0;
  for (let i = 0, at = 0; i < clear.length; i++, at += 3) {
    if (clear[i]) continue;
    const [r, g, b] = [rgb[at] >> drop, rgb[at + 1] >> drop, rgb[at + 2] >> drop];
    if (!counts[(r << (2 * bits)) | (g << bits) | b]++ && ++size > MOST_COLORS) return null;
  }
  const entries = new Map<number, number>();
  for (let cell = 0; cell < counts.length; cell++) {
    if (!counts[cell]) continue;
    const [r, g, b] = [cell >> (2 * bits), (cell >> bits) & mask, cell & mask];
    entries.set(((r << 16) | (g << 8) | b) << drop, counts[cell]);
  }
  return entries;
}

/** The palette entry next to each colour, and how far away it is in all pixels together. */
function assign({ r, g, b, count }: ColorTable, palette: readonly PaletteColor[], weights: PaletteColor) {
  const [wr, wg, wb] = weights.map(weight => weight * weight);
  const [pr, pg, pb] = [0, 1, 2].map(channel => Float32Array.from(palette, color => color[channel]));
  const nearest = new Uint8Array(r.length);
  const errors = new Float32Array(r.length);
  for (let i = 0; i < r.length; i++) {
    let least = Number.POSITIVE_INFINITY;
    for (let k = 0; k < pr.length; k++) {
      const [dr, dg, db] = [r[i] - pr[k], g[i] - pg[k], b[i] - pb[k]];
      const distance = wr * dr * dr + wg * dg * dg + wb * db * db;
      if (distance < least) {
        least = distance;
        nearest[i] = k;
      }
    }
    errors[i] = least * count[i];
  }
  return { nearest, errors };
}

/** Where the colours next to each entry are on average; an entry without any is dropped. */
function means(
  { r, g, b, count }: ColorTable,
  nearest: Uint8Array,
  palette: readonly PaletteColor[],
): PaletteColor[] {
  const sums = palette.map(() => [0, 0, 0, 0]);
  nearest.forEach((entry, i) => {
    const sum = sums[entry];
    sum[0] += r[i] * count[i];
    sum[1] += g[i] * count[i];
    sum[2] += b[i] * count[i];
    sum[3] += count[i];
  });
  return sums.flatMap(([red, green, blue, n]) => (n ? [[red / n, green / n, blue / n] as const] : []));
}

function worstShown({ r, g, b }: ColorTable, errors: Float32Array, most: number): PaletteColor[] {
  return [...errors.keys()]
    .filter(i => errors[i] > 0)
    .sort((i, k) => errors[k] - errors[i])
    .slice(0, most)
    .map(i => [r[i], g[i], b[i]]);
}
