/** Stops the reading of a segment. The next one may be undamaged. */
export class Jbig2Error extends Error {}

export const damaged = (message: string): Jbig2Error => new Jbig2Error(message);

/** A part of a file, with its address in the engine's memory. */
export interface Stream {
  readonly bytes: Uint8Array;
  readonly at: number;
}

/** Reads bits, most significant bit first. */
export class Jbig2BitReader {
  readonly stream: Stream;
  readonly end: number;
  private at: number;
  private used = 0;

  constructor(stream: Stream, start: number, end: number) {
    this.stream = stream;
    this.at = start;
    this.end = end;
  }

  bit(): number {
    if (this.at >= this.end) throw damaged('Unexpected end of data');
    const bit = (this.stream.bytes[this.at] >> (7 - this.used)) & 1;
    if (++this.used === 8) {
      this.used = 0;
      this.at++;
    }
    return bit;
  }

  /** Reads a number of up to 32 bits. */
  bits(count: number): number {
    let value = 0;
    for (let left = count; left > 0; ) {
      if (this.used || left < 8) {
        value = value * 2 + this.bit();
        left--;
      } else {
        if (this.at >= this.end) throw damaged('Unexpected end of data');
        value = value * 256 + this.stream.bytes[this.at++];
        left -= 8;
      }
    }
    return value;
  }

  /** Skips the rest of a partly read byte, and returns the position of the next one. */
  align(): number {
    if (this.used) this.at++;
    this.used = 0;
    return this.at;
  }

  /** Skips bytes. Never goes back, since damaged data could then be read forever. */
  skip(count: number): void {
    if (count < 0) throw damaged('Negative length');
    this.at = Math.min(this.align() + count, this.end);
  }

  signedByte(): number {
    return (this.bits(8) << 24) >> 24;
  }
}
