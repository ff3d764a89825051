/** What ends the reading of a segment; the next one may be whole. */
export class Jbig2Error extends Error {}

export const damaged = (message: string): Jbig2Error => new Jbig2Error(message);

/** Reads bits, the highest of a byte first. */
export class Jbig2Reader {
  readonly bytes: Uint8Array;
  readonly end: number;
  private at: number;
  private used = 0;

  constructor(bytes: Uint8Array, start: number, end: number) {
    this.bytes = bytes;
    this.at = start;
    this.end = end;
  }

  bit(): number {
    if (this.at >= this.end) throw damaged('Unexpected end of data');
    const bit = (this.bytes[this.at] >> (7 - this.used)) & 1;
    if (++this.used === 8) {
      this.used = 0;
      this.at++;
    }
    return bit;
  }

  /** A number of up to 32 bits. */
  bits(count: number): number {
    let value = 0;
    for (let left = count; left > 0; ) {
      if (this.used || left < 8) {
        value = value * 2 + this.bit();
        left--;
      } else {
        if (this.at >= this.end) throw damaged('Unexpected end of data');
        value = value * 256 + this.bytes[this.at++];
        left -= 8;
      }
    }
    return value;
  }

  /** The byte at which the next number begins, once the rest of a begun one is left out. */
  align(): number {
    if (this.used) this.at++;
    this.used = 0;
    return this.at;
  }

  /** Leaves out so many bytes. It never goes back, where damaged data could be read forever. */
  skip(count: number): void {
    if (count < 0) throw damaged('Negative length');
    this.at = Math.min(this.align() + count, this.end);
  }

  signedByte(): number {
    return (this.bits(8) << 24) >> 24;
  }
}
