import { clamp } from '../../../base/numbers';
import { parseCalculator, runCalculator } from './calculator';
import { dictOf, PdfDict, PdfRef, type PdfResolver, PdfStream, type PdfValue } from './values';
import './stream-filters';

/** Maps numbers to numbers, for example to compute colors of gradients and inks. */
export type PdfFunction = (inputs: readonly number[]) => number[];

/** A function that isn't described by a file but computed by its reader, such as a PostScript procedure. */
export class ComputedFunction extends PdfDict {
  readonly compute: PdfFunction;

  constructor(compute: PdfFunction) {
    super();
    this.compute = compute;
  }
}

/** The maximum nesting of functions, and the maximum number of parts in one. */
const DEEPEST = 8;
const MOST_PARTS = 4096;
/** The maximum number of inputs. Each one doubles the number of samples to interpolate. */
const MOST_SAMPLED_INPUTS = 12;

interface Build {
  doc: PdfResolver | null;
  /** How many more functions may be created. */
  left: number;
}

/**
 * Parses a function, or combines a list of functions with one output each. Returns null if it is invalid or
 * would take too much work.
 */
export function parsePdfFunction(doc: PdfResolver | null, value: PdfValue | undefined): PdfFunction | null {
  try {
    return build({ doc, left: MOST_PARTS }, value, 0);
  } catch {
    return null;
  }
}

function build(context: Build, given: PdfValue | undefined, depth: number): PdfFunction | null {
  if (depth > DEEPEST || --context.left < 0) return null;
  const value = given instanceof PdfRef ? (context.doc?.fetch(given) ?? null) : given;
  if (Array.isArray(value)) {
    const parts = buildAll(context, value, depth);
    return parts && (inputs => parts.map(part => part(inputs)[0]));
  }
  const dict = dictOf(value);
  if (!dict) return null;
  if (dict instanceof ComputedFunction) return dict.compute;
  const type = dict.num('FunctionType', -1);
  let compute: PdfFunction | null = null;
  if (type === 2) compute = exponential(dict);
  else if (type === 3) compute = stitching(context, dict, depth);
  else if (type === 0 && value instanceof PdfStream) compute = sampled(value);
  else if (type === 4 && value instanceof PdfStream) compute = calculator(value);
  if (!compute) return null;
  const run = compute;
  const domain = dict.numbers('Domain') ?? [0, 1];
  const range = dict.numbers('Range');
  return inputs => {
    const outputs = run(limited(inputs, domain));
    return range ? limited(outputs, range) : outputs;
  };
}

/** Returns null if any function can't be used. */
function buildAll(context: Build, values: readonly PdfValue[], depth: number): PdfFunction[] | null {
  const parts: PdfFunction[] = [];
  for (const value of values) {
    const part = build(context, value, depth + 1);
    if (!part) return null;
    parts.push(part);
  }
  return parts;
}

function exponential(dict: PdfDict): PdfFunction {
  const from = dict.numbers('C0') ?? [0];
  const to = dict.numbers('C1') ?? [1];
  const exponent = dict.num('N', 1);
  return ([x]) => {
    const factor = exponent === 1 ? x : Math.max(0, x) ** exponent;
    return from.map((start, i) => start + factor * ((to[i] ?? 1) - start));
  };
}

function stitching(context: Build, dict: PdfDict, depth: number): PdfFunction | null {
  const parts = buildAll(context, dict.array('Functions') ?? [], depth);
  if (!parts?.length) return null;
  const bounds = (dict.numbers('Bounds') ?? []).slice(0, parts.length - 1);
  const [start = 0, end = 1] = dict.numbers('Domain') ?? [];
  const encode = dict.numbers('Encode') ?? [];
  return ([x]) => {
    let k = 0;
    while (k < bounds.length && x >= bounds[k]) k++;
    const [low, high] = [k ? bounds[k - 1] : start, bounds[k] ?? end];
    return parts[k]([mapped(x, low, high, encode[2 * k] ?? 0, encode[2 * k + 1] ?? 1)]);
  };
}

function sampled(stream: PdfStream): PdfFunction | null {
  const { dict, decoded: data } = stream;
  const sizes = (dict.numbers('Size') ?? [2]).map(size => Math.max(1, Math.floor(size)));
  if (sizes.length > MOST_SAMPLED_INPUTS) return null;
  const bits = dict.num('BitsPerSample', 8);
  const domain = dict.numbers('Domain') ?? [0, 1];
  const encode = dict.numbers('Encode');
  const range = dict.numbers('Range');
  const decode = dict.numbers('Decode') ?? range;
  const outputs = range ? range.length >> 1 : 1;
  const full = 2 ** bits - 1;
  const sample = (index: number) => bitsAt(data, index * bits, bits) / full;

  return inputs => {
    // The grid points around the inputs, with their weights. Points with a weight of 0 are left out.
    let corners: [index: number, weight: number][] = [[0, 1]];
    let step = 1;
    for (const [i, size] of sizes.entries()) {
      const [low, high] = [encode?.[2 * i] ?? 0, encode?.[2 * i + 1] ?? size - 1];
      const at = clamp(
        mapped(inputs[i] ?? 0, domain[2 * i] ?? 0, domain[2 * i + 1] ?? 1, low, high),
        0,
        size - 1,
      );
      const floor = Math.floor(at) || 0;
      const share = at - floor || 0;
      const [below, above] = [floor * step, (floor + 1) * step];
      corners = share
        ? corners.flatMap(([index, weight]): [number, number][] => [
            [index + below, weight * (1 - share)],
            [index + above, weight * share],
          ])
        : corners.map(([index, weight]) => [index + below, weight]);
      step *= size;
    }
    return Array.from({ length: outputs }, (_, j) => {
      let sum = 0;
      for (const [index, weight] of corners) sum += weight * sample(index * outputs + j);
      return decode?.length ? mapped(sum, 0, 1, decode[2 * j] ?? 0, decode[2 * j + 1] ?? 1) : sum;
    });
  };
}

function calculator(stream: PdfStream): PdfFunction {
  const program = parseCalculator(stream.decoded);
  const outputs = (stream.dict.numbers('Range')?.length ?? 0) >> 1;
  return inputs => {
    const stack: (number | boolean)[] = [...inputs];
    try {
      runCalculator(program, stack);
    } catch {
      // Use the values that are on the stack so far.
    }
    return (outputs ? stack.slice(-outputs) : stack).map(Number);
  };
}

/** Limits values to pairs of minimum and maximum, which may be missing. */
function limited(values: readonly number[], pairs: readonly number[]): number[] {
  return values.map((value, i) => {
    const [low = Number.NEGATIVE_INFINITY, high = Number.POSITIVE_INFINITY] = [
      pairs[2 * i],
      pairs[2 * i + 1],
    ];
    return value < low ? low : value > high ? high : value;
  });
}

function mapped(x: number, low: number, high: number, from: number, to: number): number {
  return high === low ? from : from + ((x - low) / (high - low)) * (to - from);
}

/** Reads an unsigned number of up to 32 bits, most significant bit first. Bits beyond the data are 0. */
export function bitsAt(data: Uint8Array, bit: number, count: number): number {
  let value = 0;
  let at = Math.floor(bit / 8);
  let skip = bit % 8;
  for (let left = count; left > 0; at++) {
    const taken = Math.min(8 - skip, left);
    const byte = ((data[at] ?? 0) >> (8 - skip - taken)) & ((1 << taken) - 1);
    value = value * 2 ** taken + byte;
    left -= taken;
    skip = 0;
  }
  return value;
}
