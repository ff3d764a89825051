import type { ValueAxisOptions } from './graph-record';
import type { DecimalSign } from './read-numbers';

/** The scale of an axis; `max` is always greater than `min`. */
export interface GraphScale {
  min: number;
  max: number;
  step: number;
  divisions: number;
}

/** Returns the smallest and largest value, or null. Works for lists too long for `Math.min(...)`. */
export function extentOf(values: readonly number[]): [number, number] | null {
  if (!values.length) return null;
  let [lo, hi] = [values[0], values[0]];
  for (const value of values) {
    if (value < lo) lo = value;
    if (value > hi) hi = value;
  }
  return [lo, hi];
}

/** Returns a scale with round steps that includes both values. */
export function niceScale(a: number, b: number, divisions = 5, includeZero = true): GraphScale {
  let [lo, hi] = Number.isFinite(a) && Number.isFinite(b) ? [Math.min(a, b), Math.max(a, b)] : [0, 1];
  if (includeZero) [lo, hi] = [Math.min(lo, 0), Math.max(hi, 0)];
  if (hi - lo <= 1e-12 * Math.max(Math.abs(lo), Math.abs(hi))) {
    if (!hi) hi = 1;
    else if (hi > 0) lo = includeZero ? 0 : hi / 2;
    else hi = includeZero ? 0 : lo / 2;
  }
  const raw = (hi - lo) / Math.max(1, divisions);
  const magnitude = 10 ** Math.floor(Math.log10(raw));
  const factor = [1, 2, 2.5, 5].find(each => raw / magnitude <= each * (1 + 1e-9)) ?? 10;
  const step = roundGraphValue(factor * magnitude);
  const first = Math.floor(lo / step + 1e-9);
  const last = Math.ceil(hi / step - 1e-9);
  return {
    min: roundGraphValue(first * step),
    max: roundGraphValue(last * step),
    step,
    divisions: Math.max(1, last - first),
  };
}

/** Returns the manual scale of a value axis, or one that fits the values. */
export function valueAxisScale(
  values: readonly number[],
  options: ValueAxisOptions,
  includeZero = true,
): GraphScale {
  if (options.manual) {
    const { min } = options;
    const max = options.max > min ? options.max : min + Math.max(1, Math.abs(min) * 1e-9);
    const divisions = Math.max(1, Math.round(options.divisions));
    return { min, max, step: (max - min) / divisions, divisions };
  }
  const extent = extentOf(values);
  return extent ? niceScale(...extent, 5, includeZero) : { min: 0, max: 1, step: 1, divisions: 1 };
}

/** Formats a number on an axis with as many decimals as the steps need. */
export function formatAxisValue(value: number, step = 1, decimal: DecimalSign = '.'): string {
  const digits = Math.min(100, Math.max(2, decimalsOf(step)));
  const factor = 10 ** digits;
  const rounded = Math.round(value * factor) / factor;
  const text = (Number.isFinite(rounded) ? rounded : value).toFixed(digits);
  const short = text.includes('.') && !text.includes('e') ? text.replace(/\.?0+$/, '') : text;
  return short === '-0' ? '0' : short.replace('.', decimal);
}

/** Returns the number of decimals of a step, counting at most three significant digits. */
function decimalsOf(step: number): number {
  const [digits, exponent] = Math.abs(step).toExponential().split('e');
  return Math.min(Math.max(0, digits.length - 2), 2) - Number(exponent);
}

/** Removes floating-point errors from products of round numbers. */
const roundGraphValue = (value: number): number => Number(value.toPrecision(14)) + 0;
