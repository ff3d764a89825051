/**
 * Growing lists of numbers. The engine keeps all its tables in them and reuses them between runs, so that
 * crossings, edges and faces need no objects.
 */
export class Floats {
  a: StaticArray<f64>;
  n: i32 = 0;

  constructor(size: i32) {
    this.a = new StaticArray<f64>(size);
  }

  push(value: f64): void {
    const n = this.n;
    if (n >= this.a.length) this.reserve(n + 1);
    unchecked((this.a[n] = value));
    this.n = n + 1;
  }

  push4(a: f64, b: f64, c: f64, d: f64): void {
    const n = this.n;
    if (n + 4 > this.a.length) this.reserve(n + 4);
    const list = this.a;
    unchecked((list[n] = a));
    unchecked((list[n + 1] = b));
    unchecked((list[n + 2] = c));
    unchecked((list[n + 3] = d));
    this.n = n + 4;
  }

  /** Adds the four points of a cubic. */
  push8(x0: f64, y0: f64, x1: f64, y1: f64, x2: f64, y2: f64, x3: f64, y3: f64): void {
    const n = this.n;
    if (n + 8 > this.a.length) this.reserve(n + 8);
    const a = this.a;
    unchecked((a[n] = x0));
    unchecked((a[n + 1] = y0));
    unchecked((a[n + 2] = x1));
    unchecked((a[n + 3] = y1));
    unchecked((a[n + 4] = x2));
    unchecked((a[n + 5] = y2));
    unchecked((a[n + 6] = x3));
    unchecked((a[n + 7] = y3));
    this.n = n + 8;
  }

  /** Appends a range of another list. */
  pushAll(list: StaticArray<f64>, from: i32, end: i32): void {
    const n = this.n;
    this.resize(n + end - from);
    const a = this.a;
    for (let i = from; i < end; i++) unchecked((a[n + i - from] = list[i]));
  }

  /** Reserves room for `size` numbers in total. This may replace `a`. */
  reserve(size: i32): void {
    if (size <= this.a.length) return;
    const old = this.a;
    const room = new StaticArray<f64>(max(size, old.length * 2));
    for (let i = 0; i < old.length; i++) unchecked((room[i] = old[i]));
    this.a = room;
  }

  /** Sets the length. Added entries have arbitrary values from earlier runs. */
  resize(size: i32): void {
    this.reserve(size);
    this.n = size;
  }
}

export class Ints {
  a: StaticArray<i32>;
  n: i32 = 0;

  constructor(size: i32) {
    this.a = new StaticArray<i32>(size);
  }

  push(value: i32): void {
    const n = this.n;
    if (n >= this.a.length) this.reserve(n + 1);
    unchecked((this.a[n] = value));
    this.n = n + 1;
  }

  reserve(size: i32): void {
    if (size <= this.a.length) return;
    const old = this.a;
    const room = new StaticArray<i32>(max(size, old.length * 2));
    for (let i = 0; i < old.length; i++) unchecked((room[i] = old[i]));
    this.a = room;
  }

  resize(size: i32): void {
    this.reserve(size);
    this.n = size;
  }

  /** Sets the length and fills the list with a value. */
  fill(size: i32, value: i32): void {
    this.resize(size);
    this.a.fill(value, 0, size);
  }
}
