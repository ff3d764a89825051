/** Collects the lines of a file: codes and values in turn. */
export class DxfLineWriter {
  readonly r12: boolean;
  private lines: string[] = [];
  /** The next number by which objects name each other. */
  handle = 0x20;

  constructor(r12: boolean) {
    this.r12 = r12;
  }

  pair(code: number, value: number | string): void {
    this.lines.push(String(code), typeof value === 'number' ? formatDxfNumber(value) : value);
  }

  /** Several pairs, as codes and values in turn. */
  pairs(...pairs: (number | string)[]): void {
    for (let i = 0; i < pairs.length; i += 2) this.pair(pairs[i] as number, pairs[i + 1]);
  }

  /** A place: the codes of y and z are 10 and 20 above that of x. */
  point(code: number, [x, y]: readonly [number, number]): void {
    this.pairs(code, x, code + 10, y, code + 20, 0);
  }

  /** A new handle. */
  h(): string {
    return (this.handle++).toString(16).toUpperCase();
  }

  /** The lines of a section, taken out of the writer: the order of a file isn't that in which it is known. */
  section(name: string, write: () => void): string[] {
    this.pairs(0, 'SECTION', 2, name);
    write();
    this.pair(0, 'ENDSEC');
    return this.text();
  }

  /** What was written so far; the writer begins anew. */
  text(): string[] {
    const { lines } = this;
    this.lines = [];
    return lines;
  }
}

/** At most six decimals, and no sign on nothing. */
export function formatDxfNumber(value: number, decimals = 6): string {
  if (Number.isInteger(value)) return String(value);
  const text = value.toFixed(decimals).replace(/\.?0+$/, '');
  return text === '-0' ? '0' : text;
}

/** What Windows-1252 has between 128 and 159, which elsewhere are other letters. */
let special: Map<string, number> | undefined;

/** The bytes of a file in the alphabet that its header names; other letters are written as their numbers. */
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
  return Uint8Array.from(escaped, letter => special!.get(letter) ?? letter.charCodeAt(0));
}
