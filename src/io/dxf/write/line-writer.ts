/** Collects the lines of a file, which are alternating codes and values. */
export class DxfLineWriter {
  readonly r12: boolean;
  private lines: string[] = [];
  /** The next handle, by which objects refer to each other. */
  handle = 0x20;

  constructor(r12: boolean) {
    this.r12 = r12;
  }

  pair(code: number, value: number | string): void {
    this.lines.push(String(code), typeof value === 'number' ? formatDxfNumber(value) : value);
  }

  /** Writes several pairs, given as alternating codes and values. */
  pairs(...pairs: (number | string)[]): void {
    for (let i = 0; i < pairs.length; i += 2) this.pair(pairs[i] as number, pairs[i + 1]);
  }

  /** Writes a point. The codes of y and z are those of x plus 10 and 20. */
  point(code: number, [x, y]: readonly [number, number]): void {
    this.pairs(code, x, code + 10, y, code + 20, 0);
  }

  /** Returns a new handle. */
  h(): string {
    return (this.handle++).toString(16).toUpperCase();
  }

  /**
   * Returns the lines of a section, which aren't kept in the writer. Sections are created in another order
   * than they have in the file.
   */
  async section(name: string, write: () => void | Promise<void>): Promise<string[]> {
    this.pairs(0, 'SECTION', 2, name);
    await write();
    this.pair(0, 'ENDSEC');
    return this.text();
  }

  /** Returns the lines written so far and clears them. */
  text(): string[] {
    const { lines } = this;
    this.lines = [];
    return lines;
  }
}

/** Formats a number without trailing zeros, and 0 without a sign. */
export function formatDxfNumber(value: number, decimals = 6): string {
  if (Number.isInteger(value)) return String(value);
  const text = value.toFixed(decimals).replace(/\.?0+$/, '');
  return text === '-0' ? '0' : text;
}

/** The characters 128 to 159 of Windows-1252, whose Unicode values differ. */
let special: Map<string, number> | undefined;

/** Encodes a file as Windows-1252, as stated in its header. Other characters are escaped. */
export function encodeDxf(text: string): Uint8Array<ArrayBuffer> {
  special ??= new Map(
    Array.from({ length: 32 }, (_, i) => [
      new TextDecoder('windows-1252').decode(Uint8Array.of(128 + i)),
      128 + i,
    ]),
  );
  const escaped = text.replace(/[^\0-\x7f\xa0-\xff]/g, letter =>
    special!.has(letter) ? letter : `\\U+${letter.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`,
  );
  const bytes = new Uint8Array(escaped.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = special.get(escaped[i]) ?? escaped.charCodeAt(i);
  return bytes;
}
