const decoder = new TextDecoder();

const [MINUS, POINT, ZERO] = [45, 46, 48];
/** Arithmetic on 32-bit integers is several times faster. */
const MOST_INTEGER = 2 ** 31 - 1;

/** Builds text from numbers as bytes, which avoids creating hundreds of thousands of strings. */
export class AsciiText {
  length = 0;
  private bytes = new Uint8Array(4096);
  private readonly scale: number;
  private readonly decimals: number;
  private readonly leadingZero: boolean;

  /** Numbers are passed as integers in units of their last decimal. */
  constructor(decimals: number, leadingZero: boolean) {
    this.decimals = decimals;
    this.scale = 10 ** decimals;
    this.leadingZero = leadingZero;
  }

  char(code: number): void {
    this.bytes[this.length++] = code;
  }

  number(count: number): void {
    // Always leaves enough space for the longest number and a few letters.
    if (this.length > this.bytes.length - 64) this.grow();
    const { bytes, scale } = this;
    const size = count < 0 ? -count : count;
    if (count < 0) bytes[this.length++] = MINUS;
    const whole = Math.floor(size / scale);
    const rest = size - whole * scale;
    if (whole || !rest || this.leadingZero) this.digits(whole);
    if (rest) this.fraction(rest);
  }

  /** Removes the text between two positions. */
  cut(from: number, to: number): void {
    this.bytes.copyWithin(from, to, this.length);
    this.length -= to - from;
  }

  /** Returns the text and clears it. */
  take(): string {
    const text = decoder.decode(this.bytes.subarray(0, this.length));
    this.length = 0;
    return text;
  }

  private digits(whole: number): void {
    if (whole > MOST_INTEGER) {
      for (const digit of String(whole)) this.char(digit.charCodeAt(0));
      return;
    }
    const { bytes } = this;
    let count = 1;
    for (let limit = 10; whole >= limit; limit *= 10) count++;
    let left = whole | 0;
    for (let i = this.length + count - 1; i >= this.length; i--) {
      const tenth = (left / 10) | 0;
      bytes[i] = ZERO + left - 10 * tenth;
      left = tenth;
    }
    this.length += count;
  }

  private fraction(rest: number): void {
    const { bytes, length } = this;
    let { decimals } = this;
    let left = rest | 0;
    for (let tenth = (left / 10) | 0; 10 * tenth === left; tenth = (left / 10) | 0) {
      left = tenth;
      decimals--;
    }
    bytes[length] = POINT;
    for (let i = length + decimals; i > length; i--) {
      const tenth = (left / 10) | 0;
      bytes[i] = ZERO + left - 10 * tenth;
      left = tenth;
    }
    this.length = length + decimals + 1;
  }

  private grow(): void {
    const { bytes } = this;
    this.bytes = new Uint8Array(2 * bytes.length);
    this.bytes.set(bytes);
  }
}
