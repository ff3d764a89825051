const [ZERO, NINE, POINT, PLUS, MINUS] = [48, 57, 46, 43, 45];
/** Integers with up to this many digits, and their division by a power of ten, are exact. */
const MOST_DIGITS = 15;
const POWERS = Array.from({ length: MOST_DIGITS + 1 }, (_, i) => 10 ** i);
const NUMBER = /[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y;

/** Reads the letters and numbers of path data one by one. */
export class NumberScanner {
  /** The last value read by `number` or `flag`. */
  value = 0;
  private readonly text: string;
  private at = 0;

  constructor(text: string) {
    this.text = text;
  }

  /** Reads the next letter; null if there is none. */
  letter(): string | null {
    this.skipSeparators();
    const code = this.text.charCodeAt(this.at) | 32;
    return code >= 97 && code <= 122 ? this.text[this.at++] : null;
  }

  /** Reads a 0 or 1, which needs no separator after it. */
  flag(): boolean {
    this.skipSeparators();
    this.value = this.text.charCodeAt(this.at) - ZERO;
    if (this.value !== 0 && this.value !== 1) return false;
    this.at++;
    return true;
  }

  /** Reads a number; returns false if there is none. */
  number(): boolean {
    this.skipSeparators();
    const { text } = this;
    let { at } = this;
    let code = text.charCodeAt(at);
    const isNegative = code === MINUS;
    if (isNegative || code === PLUS) code = text.charCodeAt(++at);
    let value = 0;
    let digits = 0;
    let decimals = 0;
    for (; code >= ZERO && code <= NINE; code = text.charCodeAt(++at)) {
      value = value * 10 + (code - ZERO);
      digits++;
    }
    if (code === POINT) {
      code = text.charCodeAt(++at);
      for (; code >= ZERO && code <= NINE; code = text.charCodeAt(++at)) {
        value = value * 10 + (code - ZERO);
        decimals++;
      }
    }
    digits += decimals;
    if (!digits) return false;
    if (digits > MOST_DIGITS || (code | 32) === 101) return this.longNumber();
    if (decimals) value /= POWERS[decimals];
    this.value = isNegative ? 0 - value : value;
    this.at = at;
    return true;
  }

  /** Reads a number with an exponent, or with too many digits for exact integer arithmetic. */
  private longNumber(): boolean {
    NUMBER.lastIndex = this.at;
    const [found] = NUMBER.exec(this.text)!;
    this.value = Number(found);
    this.at += found.length;
    return Number.isFinite(this.value);
  }

  private skipSeparators(): void {
    const { text } = this;
    let code = text.charCodeAt(this.at);
    while (code === 32 || code === 44 || (code >= 9 && code <= 13 && code !== 11))
      code = text.charCodeAt(++this.at);
  }
}
