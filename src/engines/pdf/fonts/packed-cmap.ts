import { CMap } from './cmap';

/**
 * Reads a predefined CMap in the compact format of `pdfjs-dist`. Each record has several mappings. Most
 * numbers are stored as the difference from the expected value, with seven bits per byte and the highest bits
 * first. Signed numbers have their sign in the lowest bit.
 */
export function readPackedCMap(data: Uint8Array, resolveUse: (name: string) => CMap | null): CMap {
  const cmap = new CMap();
  const reader = new PackedReader(data);
  cmap.vertical = (reader.byte() & 1) > 0;
  let used: CMap | null = null;
  while (!reader.isAtEnd) {
    const head = reader.byte();
    const kind = head >> 5;
    if (kind === 7) {
      const text = reader.text();
      if ((head & 31) === 1) used = resolveUse(text);
    } else readRecord(cmap, reader, kind, (head & 16) > 0, (head & 15) + 1);
  }
  // The CMap's own mappings take precedence.
  if (used) cmap.add(used);
  return cmap;
}

/** The types of records. Type 3 has ranges of glyph numbers. */
const [CODESPACE, NOT_DEFINED, SINGLE, TEXT, TEXT_RANGE] = [0, 1, 2, 4, 5];

/** Reads a record. With `isSequence`, each code follows the last one. `bytes` is the length of the codes. */
function readRecord(
  cmap: CMap,
  reader: PackedReader,
  kind: number,
  isSequence: boolean,
  bytes: number,
): void {
  const count = reader.number();
  const isText = kind === TEXT || kind === TEXT_RANGE;
  const isRange = kind !== SINGLE && kind !== TEXT;
  /** Text is mapped from glyph numbers, which have two bytes. */
  const codeBytes = isText ? 2 : bytes;
  const within = (code: number, size: number) => {
    const all = 256 ** size;
    return ((code % all) + all) % all;
  };
  let next = 0;
  let value = 0;
  for (let i = 0; i < count; i++) {
    const isFirst = i === 0;
    const follows = isSequence && kind > NOT_DEFINED;
    const lo = isFirst ? reader.fixed(codeBytes) : within(next + (follows ? 0 : reader.number()), codeBytes);
    const hi = isRange ? within(lo + reader.number(), codeBytes) : lo;
    next = hi + 1;
    if (kind === CODESPACE) cmap.codespace.push({ bytes, lo, hi });
    else if (kind === NOT_DEFINED) reader.number();
    else {
      if (!isFirst && !isRange) value = value + 1 + reader.signed();
      else value = isText ? reader.fixed(bytes) : reader.number();
      const start = isText ? textOf(within(value, bytes), bytes) : value;
      if (isRange) cmap.ranges.push({ lo, hi, start });
      else cmap.map.set(lo, start);
    }
  }
}

/** Returns one or two UTF-16 units as text. */
const textOf = (value: number, bytes: number): string =>
  bytes > 2 ? String.fromCharCode(value >>> 16, value & 0xffff) : String.fromCharCode(value);

class PackedReader {
  private readonly data: Uint8Array;
  private at = 0;

  constructor(data: Uint8Array) {
    this.data = data;
  }

  get isAtEnd(): boolean {
    return this.at >= this.data.length;
  }

  byte(): number {
    if (this.isAtEnd) throw new RangeError('The CMap ends too early.');
    return this.data[this.at++];
  }

  fixed(bytes: number): number {
    let value = 0;
    for (let i = 0; i < bytes; i++) value = value * 256 + this.byte();
    return value;
  }

  number(): number {
    let value = 0;
    for (;;) {
      const byte = this.byte();
      value = value * 128 + (byte & 127);
      if (byte < 128) return value;
    }
  }

  signed(): number {
    const value = this.number();
    return value & 1 ? -(value + 1) / 2 : value / 2;
  }

  text(): string {
    return String.fromCharCode(...Array.from({ length: this.number() }, () => this.number()));
  }
}
