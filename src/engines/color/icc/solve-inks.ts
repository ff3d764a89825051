import { unit } from './color-math';
import type { Overprints } from './overprints';
import { dotArea, dotCoverage } from './press-models';

/** Three channels or inks, from 0 to 1. */
export type Three = [number, number, number];

const STEPS = 12;
const DAMPING = 0.0001;

// Buffers are reused, since thousands of colors are solved for a table, each in up to 84 steps.
/** The color of each combination of cyan, magenta and yellow on top of the given black. */
const corners = new Float64Array(24);
const printed = new Float64Array(3);
/** The derivatives of the visible color by the area of each ink. */
const slopes = new Float64Array(9);
const off = new Float64Array(3);
const change = new Float64Array(3);

/**
 * Finds the amounts of cyan, magenta and yellow that print a color together with a given amount of black, and
 * the resulting color. Returns undefined if the black lets no light through. Uses damped Gauss-Newton steps,
 * since each ink affects all channels.
 */
export function solveInks(
  { overprints, model: { gain } }: { overprints: Overprints; model: { gain: number } },
  target: ArrayLike<number>,
  black: number,
): { inks: Three; rgb: Three } | undefined {
  const blackArea = dotArea(black, gain);
  for (let i = 0; i < 24; i++) corners[i] = overprints[i] + blackArea * (overprints[i + 24] - overprints[i]);
  if (Math.max(corners[0], corners[1], corners[2]) < 0.001) return undefined;
  const areas = [0, 1, 2].map(t => unit(1 - target[t] / Math.max(1e-6, corners[t]))) as Three;
  print(areas);
  for (let step = 0; step < STEPS; step++) {
    for (let t = 0; t < 3; t++) off[t] = printed[t] - target[t];
    if (Math.abs(off[0]) + Math.abs(off[1]) + Math.abs(off[2]) < 2e-5) break;
    asSeen(off, 0, 1);
    leastSquares();
    // Solves again without inks that have reached their limits.
    while (holdsBack(areas)) leastSquares();
    let moves = false;
    for (let i = 0; i < 3; i++) {
      const area = unit(areas[i] - change[i]);
      moves ||= area !== areas[i];
      areas[i] = area;
    }
    // All inks are at their limits, so the color is outside the gamut.
    if (!moves) break;
    print(areas);
  }
  const inks = areas.map(area => dotCoverage(area, gain)) as Three;
  return { inks, rgb: [printed[0], printed[1], printed[2]] };
}

/** Excludes an ink from the step if it would exceed its limits. Returns false if there is none. */
function holdsBack(areas: Three): boolean {
  for (let i = 0; i < 3; i++) {
    if (!(areas[i] >= 1 && change[i] < 0) && !(areas[i] <= 0 && change[i] > 0)) continue;
    slopes[i] = slopes[i + 3] = slopes[i + 6] = 0;
    return true;
  }
  return false;
}

/** Computes the color of the printed areas and its derivatives. */
function print([c, m, y]: Three): void {
  for (let t = 0; t < 3; t++) {
    const none = mix(corners[t], corners[t + 12], y);
    const cyan = mix(corners[t + 3], corners[t + 15], y);
    const magenta = mix(corners[t + 6], corners[t + 18], y);
    const blue = mix(corners[t + 9], corners[t + 21], y);
    printed[t] = mix(mix(none, cyan, c), mix(magenta, blue, c), m);
    slopes[3 * t] = mix(cyan - none, blue - magenta, m);
    slopes[3 * t + 1] = mix(magenta - none, blue - cyan, c);
    const yellow = mix(corners[t + 12] - corners[t], corners[t + 15] - corners[t + 3], c);
    const withMagenta = mix(corners[t + 18] - corners[t + 6], corners[t + 21] - corners[t + 9], c);
    slopes[3 * t + 2] = mix(yellow, withMagenta, m);
  }
  for (let i = 0; i < 3; i++) asSeen(slopes, i, 3);
}

const mix = (a: number, b: number, share: number): number => a + share * (b - a);

/**
 * Converts an RGB difference to lightness and two hue components. Colors outside the gamut are then matched
 * by hue first.
 */
function asSeen(difference: Float64Array, at: number, step: number): void {
  const [r, g, b] = [difference[at], difference[at + step], difference[at + 2 * step]];
  difference[at] = 1.5 * (0.3 * r + 0.59 * g + 0.11 * b);
  difference[at + step] = r - g;
  difference[at + 2 * step] = 0.8 * ((r + g) / 2 - b);
}

/** Solves JᵀJ d = Jᵀr with damping, for the derivatives J and the difference r in `off`. */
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
