/**
 * Writes numbers with a fixed number of decimals and nothing needless. A number first becomes a whole count of its
 * last decimal, so that what prints alike can be compared, and its differences are exact.
 */
export class NumberFormat {
  readonly decimals: number;
  private readonly scale: number;
  private readonly zero: string;

  /** `minify` leaves out the zero before a decimal point. */
  constructor(precision = 3, minify = false) {
    this.decimals = Math.min(8, Math.max(0, Math.trunc(precision) || 0));
    this.scale = 10 ** this.decimals;
    this.zero = minify ? '' : '0';
  }

  /** Halves go up. What is no number counts as 0, since a single one would break the whole file. */
  round(value: number): number {
    const rounded = Math.round(value * this.scale);
    return Number.isFinite(rounded) ? rounded : 0;
  }

  /** The text of what `round` answered. */
  text(rounded: number): string {
    const { scale } = this;
    const whole = Math.trunc(rounded / scale);
    let rest = rounded - whole * scale;
    if (rest === 0) return String(whole + 0);
    const sign = rounded < 0 ? '-' : '';
    if (rest < 0) rest = -rest;
    let digits = this.decimals;
    for (; rest % 10 === 0; digits--) rest /= 10;
    const fraction = String(rest);
    const padding = fraction.length < digits ? '00000000'.slice(0, digits - fraction.length) : '';
    return `${sign}${whole === 0 ? this.zero : Math.abs(whole)}.${padding}${fraction}`;
  }

  format(value: number): string {
    return this.text(this.round(value));
  }
}

/** A function that writes numbers with at most `precision` decimals. */
export function numberFormatter(precision = 3, minify = false): (value: number) => string {
  const format = new NumberFormat(precision, minify);
  return value => format.format(value);
}
