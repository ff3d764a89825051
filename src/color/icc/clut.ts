import { unit } from './color-math';
import type { Clut } from './icc-profile';

/** What colours are written into: a plain list or a typed array. */
export type NumberArray = number[] | Float32Array | Float64Array;

/** Answers the values for some channels, in `out` when it is given. */
export type ColorFunction = (values: ArrayLike<number>) => number[];

/**
 * Makes the function that reads a colour table between its points. The last three inputs are interpolated within
 * tetrahedra, which keeps grays gray and costs four points instead of eight; `corners` takes all corners of a cell.
 */
export function clutEvaluator(
  { grid, inputs, outputs, data }: Clut,
  { corners = false } = {},
): (values: ArrayLike<number>, out?: NumberArray) => NumberArray {
  const strides = new Int32Array(inputs);
  for (let i = inputs - 1, stride = outputs; i >= 0; stride *= grid[i--]) strides[i] = stride;
  const fractions = new Float64Array(inputs);
  const leading = inputs - (inputs < 3 || corners ? 1 : 3);

  return (values, out = new Array<number>(outputs)) => {
    let cell = 0;
    for (let i = 0; i < inputs; i++) {
      const at = unit(values[i]) * (grid[i] - 1);
      const index = Math.min(Math.floor(at), grid[i] - 2);
      fractions[i] = at - index;
      cell += index * strides[i];
    }
    for (let o = 0; o < outputs; o++) out[o] = 0;
    for (let corner = 0; corner < 1 << leading; corner++) {
      let weight = 1;
      let point = cell;
      for (let i = 0; i < leading; i++) {
        const isUpper = (corner >> i) & 1;
        weight *= isUpper ? fractions[i] : 1 - fractions[i];
        if (isUpper) point += strides[i];
      }
      if (!weight) continue;
      if (inputs - leading === 1) addEdge(out, weight, point, leading);
      else addTetrahedron(out, weight, point, leading);
    }
    return out;
  };

  function addEdge(out: NumberArray, weight: number, point: number, input: number): void {
    const upper = weight * fractions[input];
    const next = upper ? point + strides[input] : point;
    for (let o = 0; o < outputs; o++) out[o] += (weight - upper) * data[point + o] + upper * data[next + o];
  }

  /** Walks from the cell's lowest corner to its highest, along the inputs in the order of their fractions. */
  function addTetrahedron(out: NumberArray, weight: number, point: number, input: number): void {
    let f1 = fractions[input];
    let f2 = fractions[input + 1];
    let f3 = fractions[input + 2];
    let s1 = strides[input];
    let s2 = strides[input + 1];
    let s3 = strides[input + 2];
    if (f1 < f2) [f1, f2, s1, s2] = [f2, f1, s2, s1];
    if (f2 < f3) [f2, f3, s2, s3] = [f3, f2, s3, s2];
    if (f1 < f2) [f1, f2, s1, s2] = [f2, f1, s2, s1];
    const b = point + s1;
    const c = b + s2;
    const d = c + s3;
    for (let o = 0; o < outputs; o++)
      out[o] +=
        weight *
        ((1 - f1) * data[point + o] + (f1 - f2) * data[b + o] + (f2 - f3) * data[c + o] + f3 * data[d + o]);
  }
}

/** A colour table that is being computed; it can be filled piece by piece. */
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

  /** Computes up to so many more points. */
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
