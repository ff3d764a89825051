/** Collects the bytes of a profile; all numbers are big-endian. */
export class IccWriter {
  private readonly bytes: number[] = [];

  get length(): number {
    return this.bytes.length;
  }

  u8(value: number): this {
    this.bytes.push(value & 0xff);
    return this;
  }

  /** Rounded and limited to what two bytes hold. */
  u16(value: number): this {
    const whole = Math.min(Math.max(Math.round(value), 0), 0xffff);
    return this.u8(whole >> 8).u8(whole);
  }

  u32(value: number): this {
    return this.u8(value >>> 24)
      .u8(value >>> 16)
      .u8(value >>> 8)
      .u8(value);
  }

  /** With 16 bits before and 16 behind the point. */
  s15(value: number): this {
    return this.u32(Math.round(value * 65536));
  }

  /** Four characters; missing ones are spaces. */
  sig(text: string): this {
    for (const character of text.padEnd(4).slice(0, 4)) this.u8(character.charCodeAt(0));
    return this;
  }

  zeros(count: number): this {
    for (let i = 0; i < count; i++) this.bytes.push(0);
    return this;
  }

  pad4(): this {
    return this.zeros(-this.length & 3);
  }

  /** Adds what was written elsewhere. */
  add(bytes: ArrayLike<number>): this {
    for (let i = 0; i < bytes.length; i++) this.bytes.push(bytes[i]);
    return this;
  }

  out(): Uint8Array<ArrayBuffer> {
    return Uint8Array.from(this.bytes);
  }
}
