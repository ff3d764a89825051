/**
 * Reads numbers from binary files. Returns 0 beyond the end, so that truncated files still show something.
 */
export class ByteReader {
  readonly bytes: Uint8Array;
  readonly littleEndian: boolean;
  private readonly view: DataView;

  constructor(bytes: Uint8Array, littleEndian: boolean) {
    this.bytes = bytes;
    this.littleEndian = littleEndian;
    // The bytes may be a part of a larger buffer. Without the offset, the view would read from the
    // start of that buffer.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  u8(at: number): number {
    return this.holds(at, 1) ? this.bytes[at] : 0;
  }

  u16(at: number): number {
    return this.holds(at, 2) ? this.view.getUint16(at, this.littleEndian) : 0;
  }

  /**
   * Moves the sign bit to the top and back, so that 0xfffe becomes -2.
   */
  i16(at: number): number {
    return (this.u16(at) << 16) >> 16;
  }

  u32(at: number): number {
    return this.holds(at, 4) ? this.view.getUint32(at, this.littleEndian) : 0;
  }

  /**
   * Reads the same 32 bits as a signed number: 0xffffffff becomes -1.
   */
  i32(at: number): number {
    return this.u32(at) | 0;
  }

  f32(at: number): number {
    return this.holds(at, 4) ? this.view.getFloat32(at, this.littleEndian) : 0;
  }

  f64(at: number): number {
    return this.holds(at, 8) ? this.view.getFloat64(at, this.littleEndian) : 0;
  }

  /**
   * Also false if `at` is NaN, so such an offset reads as 0.
   */
  private holds(at: number, count: number): boolean {
    return at >= 0 && at + count <= this.bytes.length;
  }
}
