import { unit } from './color-math';
import { dotArea } from './press-models';

/** Three channels or three inks from 0 to 1. */
export type Three = [number, number, number];

const STEPS = 12;
const DAMPING = 0.0001;
const LEAST_GROWTH = 0.1;

// Thousands of colours are solved for one table, each in up to 84 steps: nothing is made anew in them.
const passed = new Float64Array(9);
const slopes = new Float64Array(9);
const off = new Float64Array(3);
const change = new Float64Array(3);

/**
 * The cyan, magenta and yellow that print a colour over some black, with what they really give; undefined where the
 * black lets nothing through. Found by damped Gauss-Newton steps, since dots grow and inks aren't pure. `absorb` says
 * how much of each channel a solid ink takes away.
 */
export function solveInks(
  { absorb, model: { gain } }: { absorb: readonly Three[]; model: { gain: number } },
  target: ArrayLike<number>,
  black: number,
): { inks: Three; rgb: Three } | undefined {
  const blackArea = dotArea(black, gain);
  const base: Three = [0, 0, 0];
  const inks: Three = [0, 0, 0];
  for (let t = 0; t < 3; t++) {
    base[t] = 1 - blackArea * absorb[3][t];
    inks[t] = unit(1 - target[t] / Math.max(1e-6, base[t]));
  }
  if (base[0] < 0.001 && base[1] < 0.001 && base[2] < 0.001) return undefined;
  const rgb: Three = [0, 0, 0];
  print(absorb, gain, base, inks, rgb);
  for (let step = 0; step < STEPS; step++) {
    for (let t = 0; t < 3; t++) off[t] = rgb[t] - target[t];
    if (Math.abs(off[0]) + Math.abs(off[1]) + Math.abs(off[2]) < 1e-5) break;
    for (let i = 0; i < 3; i++) {
      // Dots that have grown together seem to shrink with more ink, by which strong colours would lose theirs.
      const growth = Math.max(LEAST_GROWTH, 1 + gain * 4 * (1 - 2 * inks[i]));
      for (let t = 0; t < 3; t++) {
        const part = passed[3 * t + i];
        slopes[3 * t + i] = Math.abs(part) < 1e-9 ? 0 : (-rgb[t] / part) * absorb[i][t] * growth;
      }
    }
    leastSquares();
    let moves = false;
    for (let i = 0; i < 3; i++) {
      const ink = unit(inks[i] - change[i]);
      moves ||= ink !== inks[i];
      inks[i] = ink;
    }
    // All inks stand at their limits: the colour lies beyond the press.
    if (!moves) break;
    print(absorb, gain, base, inks, rgb);
  }
  return { inks, rgb };
}

/** What the inks let through over the black, and each ink's own part in it. */
function print(absorb: readonly Three[], gain: number, base: Three, inks: Three, rgb: Three): void {
  for (let t = 0; t < 3; t++) rgb[t] = base[t];
  for (let i = 0; i < 3; i++) {
    const area = dotArea(inks[i], gain);
    for (let t = 0; t < 3; t++) rgb[t] *= passed[3 * t + i] = 1 - area * absorb[i][t];
  }
}

/** Solves JᵀJ d = Jᵀr for the slopes J and what is `off`, a little damped. */
function leastSquares(): void {
  const [a, b, c, d, e, f, g, h, i] = slopes;
  const [r0, r1, r2] = off;
  const xx = a * a + d * d + g * g + DAMPING;
  const yy = b * b + e * e + h * h + DAMPING;
  const zz = c * c + f * f + i * i + DAMPING;
  const xy = a * b + d * e + g * h;
  const xz = a * c + d * f + g * i;
  const yz = b * c + e * f + h * i;
  const x = a * r0 + d * r1 + g * r2;
  const y = b * r0 + e * r1 + h * r2;
  const z = c * r0 + f * r1 + i * r2;
  const determinant = xx * (yy * zz - yz * yz) - xy * (xy * zz - yz * xz) + xz * (xy * yz - yy * xz);
  const scale = Math.abs(determinant) < 1e-12 ? 0 : 1 / determinant;
  change[0] = scale * (x * (yy * zz - yz * yz) - xy * (y * zz - yz * z) + xz * (y * yz - yy * z));
  change[1] = scale * (xx * (y * zz - yz * z) - x * (xy * zz - yz * xz) + xz * (xy * z - y * xz));
  change[2] = scale * (xx * (yy * z - y * yz) - xy * (xy * z - y * xz) + x * (xy * yz - yy * xz));
}
