import { unit } from './color-math';
import type { Clut } from './icc-profile';

/** An output buffer for colors. */
export type NumberArray = number[] | Float32Array | Float64Array;

/** Converts the values of some channels. Writes to `out` if it is given. */
export type ColorFunction = (values: ArrayLike<number>) => number[];

/**
 * Adds the weighted table values for all inputs from a certain one on to `out`. `point` is the offset in the
 * table data.
 */
type Adder = (out: NumberArray, weight: number, point: number, values: ArrayLike<number>) => void;

/**
 * Returns a function that interpolates a color table. The last three inputs use tetrahedral interpolation,
 * which keeps grays neutral and needs four points instead of eight. `corners` uses all corners of a cell
 * instead.
 */
export function clutEvaluator(
  clut: Clut,
  { corners = false } = {},
): (values: ArrayLike<number>, out?: NumberArray) => NumberArray {
  const { grid, inputs, outputs } = clut;
  const strides = grid.map((_, i) => grid.slice(i + 1).reduce((product, n) => product * n, outputs));
  let add: Adder;
  let first: number;
  if (inputs < 3 || corners) add = alongEdge(clut, (first = inputs - 1));
  else add = throughTetrahedra(clut, strides, (first = inputs - 3));
  // The remaining inputs are interpolated linearly, from last to first.
  while (first--) add = betweenPoints(add, grid[first], strides[first], first);
  return (values, out = new Array<number>(outputs)) => {
    // The input and output can be the same array.
    const sums = out === values ? new Float64Array(outputs) : out;
    for (let o = 0; o < outputs; o++) sums[o] = 0;
    add(sums, 1, 0, values);
    if (sums !== out) for (let o = 0; o < outputs; o++) out[o] = sums[o];
    return out;
  };
}

function betweenPoints(next: Adder, points: number, stride: number, input: number): Adder {
  return (out, weight, point, values) => {
    const at = unit(values[input]) * (points - 1);
    const index = at | 0;
    const upper = at - index;
    next(out, weight * (1 - upper), point + index * stride, values);
    if (upper) next(out, weight * upper, point + (index + 1) * stride, values);
  };
}

function alongEdge({ grid, outputs, data }: Clut, input: number): Adder {
  const steps = grid[input] - 1;
  return (out, weight, point, values) => {
    const at = unit(values[input]) * steps;
    const index = Math.min(at | 0, steps - 1);
    const upper = weight * (at - index);
    const lower = weight - upper;
    const a = point + index * outputs;
    const b = a + outputs;
    for (let o = 0; o < outputs; o++) out[o] += lower * data[a + o] + upper * data[b + o];
  };
}

/**
 * Interpolates within a tetrahedron: from a cell's lowest to its highest corner, in descending order of the
 * fractions.
 */
function throughTetrahedra({ grid, outputs, data }: Clut, strides: readonly number[], input: number): Adder {
  const [stepsX, stepsY, stepsZ] = grid.slice(input).map(points => points - 1);
  const [strideX, strideY, strideZ] = strides.slice(input);
  return (out, weight, point, values) => {
    const atX = unit(values[input]) * stepsX;
    const atY = unit(values[input + 1]) * stepsY;
    const atZ = unit(values[input + 2]) * stepsZ;
    // The last point belongs to the previous cell.
    const indexX = Math.min(atX | 0, stepsX - 1);
    const indexY = Math.min(atY | 0, stepsY - 1);
    const indexZ = Math.min(atZ | 0, stepsZ - 1);
    const x = atX - indexX;
    const y = atY - indexY;
    const z = atZ - indexZ;
    const most = Math.max(x, y, z);
    const least = Math.min(x, y, z);
    const middle = x + y + z - most - least;
    const a = point + indexX * strideX + indexY * strideY + indexZ * strideZ;
    const b = a + (x === most ? strideX : y === most ? strideY : strideZ);
    const d = a + strideX + strideY + strideZ;
    const c = d - (z === least ? strideZ : y === least ? strideY : strideX);
    const ofA = weight * (1 - most);
    const ofB = weight * (most - middle);
    const ofC = weight * (middle - least);
    const ofD = weight * least;
    for (let o = 0; o < outputs; o++)
      out[o] += ofA * data[a + o] + ofB * data[b + o] + ofC * data[c + o] + ofD * data[d + o];
  };
}

/** A color table that can be computed in several steps. */
export class ClutSampling {
  readonly clut: Clut;
  private readonly points: number;
  private readonly convert: ColorFunction;
  private next = 0;

  constructor(points: number, inputs: number, outputs: number, convert: ColorFunction) {
    const grid: number[] = Array(inputs).fill(points);
    this.clut = { grid, inputs, outputs, data: new Float32Array(points ** inputs * outputs) };
    this.points = points;
    this.convert = convert;
  }

  get isDone(): boolean {
    return this.next * this.clut.outputs >= this.clut.data.length;
  }

  /** Computes up to `count` further points. */
  fill(count = Number.POSITIVE_INFINITY): void {
    const { inputs, outputs, data } = this.clut;
    const values = new Array<number>(inputs);
    for (; count > 0 && !this.isDone; count--, this.next++) {
      for (let i = inputs - 1, rest = this.next; i >= 0; i--, rest = Math.floor(rest / this.points))
        values[i] = (rest % this.points) / (this.points - 1);
      const color = this.convert(values);
      for (let o = 0; o < outputs; o++) data[this.next * outputs + o] = unit(color[o]);
    }
  }
}

export function sampleClut(points: number, inputs: number, outputs: number, convert: ColorFunction): Clut {
  const sampling = new ClutSampling(points, inputs, outputs, convert);
  sampling.fill();
  return sampling.clut;
}
