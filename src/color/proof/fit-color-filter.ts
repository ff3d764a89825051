import { unit } from '../../engines/color/icc/color-math';
import type { Matrix3 } from '../../engines/color/icc/matrix3';

/** Colours through a matrix and an offset, and then each channel through its own table. */
export interface ColorFilter {
  matrix: Matrix3;
  offset: readonly number[];
  tables: readonly (readonly number[])[];
}

/** Points of each channel that a conversion is asked at. */
const POINTS = 7;
const KNOTS = 33;
/** Colours that a conversion moves further than this count less and less: most artwork keeps to those it can give. */
const NEAR = 0.1;

/**
 * Finds a filter that comes close to a conversion: grays exactly, since the eye sees a cast in them sooner than any
 * other difference. Browsers can show such a filter on a whole canvas by themselves, where there is no graphics card to
 * look each pixel up.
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

/** The row of the matrix that comes closest to a channel in front of its table. Its sum is 1, so that grays stay. */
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

/** Where a rising table reaches a value, 0 to 1. */
function positionIn(table: readonly number[], value: number): number {
  const last = table.length - 1;
  const above = table.findIndex(entry => entry >= value);
  if (above < 0) return 1;
  if (above === 0) return 0;
  const step = table[above] - table[above - 1];
  return (above - 1 + (step > 0 ? (value - table[above - 1]) / step : 1)) / last;
}

/** Solves as many equations as there are unknowns. One that says nothing doesn't stop the others. */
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

/** A function at evenly spaced places from 0 to 1. */
export function sampleCurve(curve: (value: number) => number, n = 33): number[] {
  return Array.from({ length: n }, (_, i) => curve(i / (n - 1)));
}
