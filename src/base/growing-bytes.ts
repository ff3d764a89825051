/** A byte array that grows up to a limit. To write many bytes, call `reserve` once and write to `data`. */
export class GrowingBytes {
  data: Uint8Array<ArrayBuffer>;
  length = 0;
  private readonly limit: number;

  constructor(expected: number, limit = Number.POSITIVE_INFINITY) {
    this.limit = limit;
    this.data = new Uint8Array(Math.min(Math.max(1024, expected), limit));
  }

  /** Makes room for more bytes. Returns how many of them fit. */
  reserve(count: number): number {
    const needed = Math.min(this.length + count, this.limit);
    if (needed > this.data.length) {
      const larger = new Uint8Array(Math.min(this.limit, Math.max(needed, 2 * this.data.length)));
      larger.set(this.data);
      this.data = larger;
    }
    return needed - this.length;
  }

  /** Appends `count` bytes copied from `from`. The source may overlap the bytes being written. */
  repeat(from: number, count: number): void {
    const end = this.length + this.reserve(count);
    const { data } = this;
    for (let at = this.length; at < end; at++) data[at] = data[from++];
    this.length = end;
  }

  get isFull(): boolean {
    return this.length >= this.limit;
  }

  written(): Uint8Array<ArrayBuffer> {
    return this.data.subarray(0, this.length);
  }
}
