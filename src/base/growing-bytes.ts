/** Bytes that come one after the other, up to a limit. Whoever writes many reserves room once and fills `data`. */
export class GrowingBytes {
  data: Uint8Array<ArrayBuffer>;
  length = 0;
  private readonly limit: number;

  constructor(expected: number, limit = Number.POSITIVE_INFINITY) {
    this.limit = limit;
    this.data = new Uint8Array(Math.min(Math.max(1024, expected), limit));
  }

  /** Makes room for more bytes and answers how many of them fit. */
  reserve(count: number): number {
    const needed = Math.min(this.length + count, this.limit);
    if (needed > this.data.length) {
      const larger = new Uint8Array(Math.min(this.limit, Math.max(needed, 2 * this.data.length)));
      larger.set(this.data);
      this.data = larger;
    }
    return needed - this.length;
  }

  /** Appends `count` bytes that begin at `from`, which may be those that this call writes. */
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
