import { unit } from '../../engines/color/icc/color-math';
import type { Matrix3 } from '../../engines/color/icc/matrix3';

/** A color filter that applies a matrix, followed by a lookup table for each channel. */
export interface ColorFilter {
  matrix: Matrix3;
  tables: readonly (readonly number[])[];
}

/** Sample points per channel. */
const POINTS = 7;
const KNOTS = 33;
/** Colors that are changed by more than this have less weight, since most artwork stays within the gamut. */
const NEAR = 0.1;

/**
 * Finds a filter that approximates a color conversion. Grays are exact, since color casts are most visible
 * there. Without a GPU, browsers can apply such a filter to a whole canvas.
 */
export function fitColorFilter(convert: (rgb: number[]) => ArrayLike<number>): ColorFilter {
  const grays = sampleCurve(value => value, KNOTS).map(gray => convert([gray, gray, gray]));
  const samples = sampleColors(convert);
  const tables = [0, 1, 2].map(channel => Array.from(grays, color => unit(color[channel])));
  return { matrix: tables.flatMap((table, channel) => fitRow(samples, channel, table)), tables };
}

interface Sample {
  rgb: readonly number[];
  wanted: ArrayLike<number>;
}

function sampleColors(convert: (rgb: number[]) => ArrayLike<number>): Sample[] {
  const steps = sampleCurve(value => value, POINTS);
  return steps.flatMap(r =>
    steps.flatMap(g => steps.map(b => ({ rgb: [r, g, b], wanted: Array.from(convert([r, g, b])) }))),
  );
}

/**
 * Fits a row of the matrix to the input of a channel's table by least squares. Its sum is 1, so that grays are
 * unchanged.
 */
function fitRow(samples: readonly Sample[], channel: number, table: readonly number[]): number[] {
  // The row is [red, green, 1 - red - green], so red * x + green * y should equal z for each sample.
  let [xx, xy, yy, xz, yz] = [0, 0, 0, 0, 0];
  for (const { rgb, wanted } of samples) {
    const [r, g, b] = rgb;
    const distance = Math.hypot(wanted[0] - r, wanted[1] - g, wanted[2] - b);
    const weight = 1 / (1 + (distance / NEAR) ** 2);
    const [x, y, z] = [r - b, g - b, positionIn(table, wanted[channel]) - b];
    xx += weight * x * x;
    xy += weight * x * y;
    yy += weight * y * y;
    xz += weight * x * z;
    yz += weight * y * z;
  }
  const determinant = xx * yy - xy * xy;
  const red = (xz * yy - yz * xy) / determinant;
  const green = (yz * xx - xz * xy) / determinant;
  return [red, green, 1 - red - green];
}

/** Returns the position from 0 to 1 at which an ascending table reaches a value. */
function positionIn(table: readonly number[], value: number): number {
  const last = table.length - 1;
  const above = table.findIndex(entry => entry >= value);
  if (above < 0) return 1;
  if (above === 0) return 0;
  const step = table[above] - table[above - 1];
  return (above - 1 + (step > 0 ? (value - table[above - 1]) / step : 1)) / last;
}

/** Samples a function at evenly spaced positions from 0 to 1. */
export function sampleCurve(curve: (value: number) => number, n = 33): number[] {
  return Array.from({ length: n }, (_, i) => curve(i / (n - 1)));
}
