/** Collects the bytes of a profile. All numbers are big-endian. */
export class IccWriter {
  private readonly bytes: number[] = [];

  get length(): number {
    return this.bytes.length;
  }

  u8(value: number): this {
    this.bytes.push(value & 0xff);
    return this;
  }

  /** Writes a rounded 16-bit number. Values out of range are clamped. */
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

  /** Writes a fixed-point number with 16 fractional bits. */
  s15(value: number): this {
    return this.u32(Math.round(value * 65536));
  }

  /** Writes a four-character signature, padded with spaces. */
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

  /** Appends existing bytes. */
  add(bytes: ArrayLike<number>): this {
    for (let i = 0; i < bytes.length; i++) this.bytes.push(bytes[i]);
    return this;
  }

  out(): Uint8Array<ArrayBuffer> {
    return Uint8Array.from(this.bytes);
  }
}
