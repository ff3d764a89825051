/**
 * Formats numbers with a fixed maximum of decimals and without trailing zeros. Numbers are first rounded to
 * integers in units of the last decimal, so that they can be compared and subtracted exactly.
 */
export class NumberFormat {
  readonly decimals: number;
  private readonly scale: number;
  private readonly zero: string;

  /** `minify` omits the zero before a decimal point. */
  constructor(precision = 3, minify = false) {
    this.decimals = Math.min(8, Math.max(0, Math.trunc(precision) || 0));
    this.scale = 10 ** this.decimals;
    this.zero = minify ? '' : '0';
  }

  /**
   * Rounds halves up. Returns 0 for a value that isn't finite, since that would make the whole file invalid.
   */
  round(value: number): number {
    const rounded = Math.round(value * this.scale);
    return Number.isFinite(rounded) ? rounded : 0;
  }

  /** Formats a result of `round`. */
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
