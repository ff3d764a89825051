import { clamp01 } from '../mix-colors';
import { emptyImage, type FilterPlanes } from './filter-planes';
import type { FilterSpace } from './filter-space';
import { type FilterPrimitive, filterNumber, pairIn } from './svg-filter';

/*
 * Noise as defined in the SVG standard, with exactly the same values, so that drawings look the same as in
 * other programs.
 */

const SIZE = 256;
const MASK = 255;
const OFFSET = 4096;

interface TurbulenceTables {
  lattice: Int32Array;
  /** The gradient vectors of each channel, as alternating x and y. */
  gradients: readonly Float64Array[];
}

/** The period of tileable noise, in lattice cells. */
interface Stitch {
  width: number;
  height: number;
  wrapX: number;
  wrapY: number;
}

/** Fills an image with noise. */
export function turbulence(
  { attrs }: FilterPrimitive,
  { w, h }: FilterPlanes,
  space: FilterSpace,
  isLinear: boolean,
): FilterPlanes {
  const result = emptyImage(w, h, isLinear);
  const tables = initTurbulence(filterNumber(attrs.seed));
  const octaves = Math.min(10, Math.max(0, Math.round(filterNumber(attrs.numOctaves, 1))));
  const isFractal = attrs.type === 'fractalNoise';
  let [fx, fy] = pairIn(attrs.baseFrequency);
  if (fx < 0 || fy < 0) return result;
  let stitch: Stitch | null = null;
  if (attrs.stitchTiles === 'stitch') {
    const { region, k } = space;
    const [width, height] = [region.w / k, region.h / k];
    [fx, fy] = [fitting(fx, width), fitting(fy, height)];
    const tile = { x: space.unitAt(region.x - 0.5, 'x'), y: space.unitAt(region.y - 0.5, 'y') };
    const [hillsX, hillsY] = [Math.trunc(width * fx + 0.5), Math.trunc(height * fy + 0.5)];
    stitch = {
      width: hillsX,
      height: hillsY,
      wrapX: Math.trunc(tile.x * fx + OFFSET + hillsX),
      wrapY: Math.trunc(tile.y * fy + OFFSET + hillsY),
    };
  }
  const alpha = result.planes[3];
  for (const channel of [3, 0, 1, 2]) {
    const plane = result.planes[channel];
    for (let y = 0, i = 0; y < h; y++) {
      const v = space.unitAt(y, 'y') * fy;
      for (let x = 0; x < w; x++, i++) {
        const sum = turbulenceSum(tables, channel, space.unitAt(x, 'x') * fx, v, octaves, isFractal, stitch);
        const value = clamp01(isFractal ? (sum + 1) / 2 : sum);
        plane[i] = channel === 3 ? value : value * alpha[i];
      }
    }
  }
  return result;
}

/** Returns the nearest frequency with a whole number of periods in a length. */
function fitting(frequency: number, length: number): number {
  if (!frequency || !length) return frequency;
  const low = Math.floor(length * frequency) / length;
  const high = Math.ceil(length * frequency) / length;
  return low && frequency / low < high / frequency ? low : high;
}

function turbulenceSum(
  tables: TurbulenceTables,
  channel: number,
  x: number,
  y: number,
  octaves: number,
  isFractal: boolean,
  stitch: Stitch | null,
): number {
  let sum = 0;
  let tile = stitch;
  for (let octave = 0, ratio = 1; octave < octaves; octave++, ratio *= 2) {
    const noise = turbulenceNoise(tables, channel, x * ratio, y * ratio, tile);
    sum += (isFractal ? noise : Math.abs(noise)) / ratio;
    tile &&= {
      width: tile.width * 2,
      height: tile.height * 2,
      wrapX: 2 * tile.wrapX - OFFSET,
      wrapY: 2 * tile.wrapY - OFFSET,
    };
  }
  return sum;
}

function turbulenceNoise(
  { lattice, gradients }: TurbulenceTables,
  channel: number,
  x: number,
  y: number,
  stitch: Stitch | null,
): number {
  const [tx, ty] = [x + OFFSET, y + OFFSET];
  let bx0 = Math.trunc(tx);
  let by0 = Math.trunc(ty);
  const rx0 = tx - bx0;
  const ry0 = ty - by0;
  let bx1 = bx0 + 1;
  let by1 = by0 + 1;
  if (stitch) {
    if (bx0 >= stitch.wrapX) bx0 -= stitch.width;
    if (bx1 >= stitch.wrapX) bx1 -= stitch.width;
    if (by0 >= stitch.wrapY) by0 -= stitch.height;
    if (by1 >= stitch.wrapY) by1 -= stitch.height;
  }
  by0 &= MASK;
  by1 &= MASK;
  const i = lattice[bx0 & MASK];
  const j = lattice[bx1 & MASK];
  const vectors = gradients[channel];
  const at = (corner: number, dx: number, dy: number) =>
    dx * vectors[2 * corner] + dy * vectors[2 * corner + 1];
  const sx = rx0 * rx0 * (3 - 2 * rx0);
  const sy = ry0 * ry0 * (3 - 2 * ry0);
  const u0 = at(lattice[i + by0], rx0, ry0);
  const upper = u0 + sx * (at(lattice[j + by0], rx0 - 1, ry0) - u0);
  const u1 = at(lattice[i + by1], rx0, ry0 - 1);
  const lower = u1 + sx * (at(lattice[j + by1], rx0 - 1, ry0 - 1) - u1);
  return upper + sy * (lower - upper);
}

function initTurbulence(given: number): TurbulenceTables {
  let seed = Math.trunc(given);
  if (seed <= 0) seed = -(seed % 2147483646) + 1;
  if (seed > 2147483646) seed = 2147483646;
  const next = () => {
    seed = 16807 * (seed % 127773) - 2836 * Math.floor(seed / 127773);
    if (seed <= 0) seed += 2147483647;
    return seed;
  };
  const lattice = new Int32Array(2 * SIZE + 2);
  const gradients = [0, 1, 2, 3].map(() => {
    const vectors = new Float64Array(2 * (2 * SIZE + 2));
    for (let i = 0; i < SIZE; i++) {
      lattice[i] = i;
      const gx = ((next() % (2 * SIZE)) - SIZE) / SIZE;
      const gy = ((next() % (2 * SIZE)) - SIZE) / SIZE;
      const length = Math.hypot(gx, gy) || 1;
      vectors.set([gx / length, gy / length], 2 * i);
    }
    return vectors;
  });
  for (let i = SIZE - 1; i > 0; i--) {
    const other = next() % SIZE;
    [lattice[i], lattice[other]] = [lattice[other], lattice[i]];
  }
  lattice.copyWithin(SIZE, 0, SIZE + 2);
  for (const vectors of gradients) vectors.copyWithin(2 * SIZE, 0, 2 * (SIZE + 2));
  return { lattice, gradients };
}
