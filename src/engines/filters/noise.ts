/*
 * Noise functions that don't need tables. The same position always has the same value, from 0 to 1
 * (exclusive). Documents only store seeds, so these functions must never change.
 */

/** Returns a random number for a grid cell. Ignores fractions of the coordinates. */
export function cellHash(x: number, y: number, seed: number): number {
  let h = (Math.imul(x, 374761393) + Math.imul(y, 668265263) + Math.imul(seed, 1442695041)) | 0;
  h = Math.imul(h ^ (h >>> 13), 1274126177);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

/** Returns smooth noise with a distance of about one unit between peaks. */
export function valueNoise(x: number, y: number, seed: number): number {
  const i = Math.floor(x);
  const j = Math.floor(y);
  const c00 = cellHash(i, j, seed);
  const c10 = cellHash(i + 1, j, seed);
  const c01 = cellHash(i, j + 1, seed);
  const c11 = cellHash(i + 1, j + 1, seed);
  return withinCell(x - i, y - j, c00, c10, c01, c11);
}

/**
 * Like `valueNoise`, but faster for adjacent positions, as it caches the values at the corners of the current
 * cell.
 */
export function noiseAlong(seed: number): (x: number, y: number) => number {
  // Column, row and corners. As variables, each new value would allocate memory.
  const cell = Float64Array.of(Number.NaN, 0, 0, 0, 0, 0);
  return (x, y) => {
    const i = Math.floor(x);
    const j = Math.floor(y);
    if (i !== cell[0] || j !== cell[1]) {
      cell[0] = i;
      cell[1] = j;
      cell[2] = cellHash(i, j, seed);
      cell[3] = cellHash(i + 1, j, seed);
      cell[4] = cellHash(i, j + 1, seed);
      cell[5] = cellHash(i + 1, j + 1, seed);
    }
    return withinCell(x - i, y - j, cell[2], cell[3], cell[4], cell[5]);
  };
}

/** Returns the sum of several layers of noise, each finer than the one before. */
export function fractalNoise(x: number, y: number, seed: number, octaves: number): number {
  return sumOfLayers(octaves, (o, fineness) => valueNoise(x * fineness, y * fineness, seed + 101 * o));
}

/** Like `fractalNoise`, but faster for adjacent positions. */
export function fractalAlong(seed: number, octaves: number): (x: number, y: number) => number {
  const layers = Array.from({ length: octaves }, (_, o) => noiseAlong(seed + 101 * o));
  return (x, y) => sumOfLayers(octaves, (o, fineness) => layers[o](x * fineness, y * fineness));
}

function sumOfLayers(octaves: number, layer: (octave: number, fineness: number) => number): number {
  let sum = 0;
  let total = 0;
  for (let o = 0, height = 0.5, fineness = 1; o < octaves; o++, height /= 2, fineness *= 2.03) {
    sum += layer(o, fineness) * height;
    total += height;
  }
  return sum / total;
}

/** Interpolates between the values at the corners of a cell. */
function withinCell(x: number, y: number, c00: number, c10: number, c01: number, c11: number): number {
  const fx = ease(x);
  const fy = ease(y);
  return c00 + (c10 - c00) * fx + (c01 - c00) * fy + (c00 - c10 - c01 + c11) * fx * fy;
}

const ease = (t: number): number => t * t * (3 - 2 * t);
