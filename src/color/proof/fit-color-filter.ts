import { unit } from '../../engines/color/icc/color-math';
import type { Matrix3 } from '../../engines/color/icc/matrix3';

/** A color filter that applies a matrix and an offset, followed by a lookup table for each channel. */
export interface ColorFilter {
  matrix: Matrix3;
  offset: readonly number[];
  tables: readonly (readonly number[])[];
}

/** The number of levels of each channel at which colors are sampled. */
const POINTS = 7;
/** The number of entries in each table. */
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
  return {
    matrix: tables.flatMap((table, channel) => fitRow(samples, channel, table)),
    offset: [0, 0, 0],
    tables,
  };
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

/** Fits a row of the matrix to the input of a channel's table. Its sum is 1, so that grays are unchanged. */
function fitRow(samples: readonly Sample[], channel: number, table: readonly number[]): number[] {
  const sums = [
    [0, 0],
    [0, 0],
  ];
  const values = [0, 0];
  for (const { rgb, wanted } of samples) {
    const [r, g, b] = rgb;
    const distance = Math.hypot(wanted[0] - r, wanted[1] - g, wanted[2] - b);
    const weight = 1 / (1 + (distance / NEAR) ** 2);
    const terms = [r - b, g - b];
    const value = positionIn(table, wanted[channel]) - b;
    for (let i = 0; i < 2; i++) {
      values[i] += weight * terms[i] * value;
      for (let k = 0; k < 2; k++) sums[i][k] += weight * terms[i] * terms[k];
    }
  }
  const [red, green] = solveLinearSystem(sums, values);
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

/** Solves a system of linear equations. Skips equations without information. */
function solveLinearSystem(matrix: readonly (readonly number[])[], values: readonly number[]): number[] {
  const rows = matrix.map((row, i) => [...row, values[i]]);
  const size = rows.length;
  for (let column = 0; column < size; column++) {
    let pivot = column;
    for (let i = column + 1; i < size; i++)
      if (Math.abs(rows[i][column]) > Math.abs(rows[pivot][column])) pivot = i;
    [rows[column], rows[pivot]] = [rows[pivot], rows[column]];
    const top = rows[column];
    for (const row of rows) {
      if (row === top) continue;
      const factor = row[column] / (top[column] || 1e-12);
      if (factor) for (let k = column; k <= size; k++) row[k] -= factor * top[k];
    }
  }
  return rows.map((row, i) => row[size] / (row[i] || 1e-12));
}

/** Samples a function at evenly spaced positions from 0 to 1. */
export function sampleCurve(curve: (value: number) => number, n = 33): number[] {
  return Array.from({ length: n }, (_, i) => curve(i / (n - 1)));
}
