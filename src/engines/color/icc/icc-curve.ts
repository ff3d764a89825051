/*
 * Turns tone curve data into functions. `makeCurve` picks an evaluator by `kind` and keeps the
 * fields of the spec beside it, so that `invertCurve` can answer identity and positive gamma
 * curves with a formula. For the other curves it samples `eval` once, and the function it returns
 * searches those samples.
 */
import { lowerIndex } from '../../../base/numbers';
import { unit } from './color-math';

/**
 * A tone curve as stored in profiles. `params` are the parameters g, a, b, c, d, e and f of the parametric
 * types 0 to 4.
 */
export type CurveSpec =
  | { kind: 'identity' }
  | { kind: 'gamma'; gamma: number }
  | { kind: 'table'; table: ArrayLike<number> }
  | { kind: 'para'; type: number; params: readonly number[] };

/** A tone curve with a function that evaluates it from 0 to 1. */
export type IccCurve = CurveSpec & { eval(x: number): number };

export function makeCurve(spec: CurveSpec): IccCurve {
  switch (spec.kind) {
    case 'identity':
      return { ...spec, eval: x => x };
    case 'gamma':
      return { ...spec, eval: x => power(x, spec.gamma) };
    case 'table':
      return { ...spec, eval: x => lookUp(spec.table, x) };
    case 'para':
      return { ...spec, eval: parametric(spec.type, spec.params) };
  }
}

const power = (x: number, exponent: number): number => (x <= 0 ? 0 : x ** exponent);

function lookUp(table: ArrayLike<number>, x: number): number {
  const last = table.length - 1;
  // The negated test also sends NaN to the first entry, which `x <= 0` would not do.
  if (!(x > 0)) return table[0];
  if (x >= 1) return table[last];
  const at = x * last;
  const index = Math.floor(at);
  // With three entries, x = 0.75 gives at = 1.5, so the result lies halfway between entries 1 and
  // 2. The return for x >= 1 keeps `index + 1` within the table.
  return table[index] + (table[index + 1] - table[index]) * (at - index);
}

function parametric(type: number, params: readonly number[]): (x: number) => number {
  const [g, a = 1, b = 0, c = 0, d = 0, e = 0, f = 0] = params;
  switch (type) {
    case 1:
      return x => (x >= -b / a ? power(a * x + b, g) : 0);
    case 2:
      return x => (x >= -b / a ? power(a * x + b, g) + c : c);
    case 3:
      return x => (x >= d ? power(a * x + b, g) : c * x);
    case 4:
      return x => (x >= d ? power(a * x + b, g) + e : c * x + f);
    default:
      return x => power(x, g);
  }
}

const INVERSE_STEPS = 4096;

/** Returns the inverse of an ascending or descending curve. */
export function invertCurve(curve: IccCurve): (y: number) => number {
  if (curve.kind === 'identity') return y => y;
  if (curve.kind === 'gamma' && curve.gamma > 0) return y => power(unit(y), 1 / curve.gamma);
  const samples = Float64Array.from({ length: INVERSE_STEPS + 1 }, (_, i) => curve.eval(i / INVERSE_STEPS));
  const rises = samples[INVERSE_STEPS] >= samples[0];
  // The search needs ascending samples. Reversed ones count from input 1 down to 0, which `1 -
  // at(y)` undoes at the end.
  if (!rises) samples.reverse();
  const at = (y: number): number => {
    if (!(y > samples[0])) return 0;
    if (y >= samples[INVERSE_STEPS]) return 1;
    const index = lowerIndex(samples, y);
    const step = samples[index + 1] - samples[index];
    // A step of 0 adds no fraction, which avoids a division by zero.
    return (index + (step ? (y - samples[index]) / step : 0)) / INVERSE_STEPS;
  };
  return rises ? at : y => 1 - at(y);
}
