/** A range of codes that are mapped together. */
export interface CMapRange {
  lo: number;
  hi: number;
  /**
   * The target of the first code. In a text, the last character counts up. A list has a text for each code.
   */
  start: number | string | readonly string[];
}

/** A range of codes, and their length in bytes. */
export interface CodeSpace {
  bytes: number;
  lo: number;
  hi: number;
}

/** Splits a string into character codes, and maps these to glyph numbers or text. */
export class CMap {
  readonly codespace: CodeSpace[] = [];
  readonly map = new Map<number, number | string>();
  readonly ranges: CMapRange[] = [];
  vertical = false;
  /** Whether codes without a mapping map to themselves. */
  identity = false;
  /** Caches results, since there may be thousands of ranges. */
  private readonly found = new Map<number, number | string | undefined>();

  /** Returns a map in which each two-byte code maps to itself. */
  static identity(vertical = false): CMap {
    const cmap = new CMap();
    cmap.codespace.push(TWO_BYTES);
    cmap.identity = true;
    cmap.vertical = vertical;
    return cmap;
  }

  /** Returns the codes of a string. Each character of the string is a byte. */
  codes(text: string): { code: number; bytes: number }[] {
    const codes: { code: number; bytes: number }[] = [];
    const shortest = Math.min(...this.codespace.map(space => space.bytes), 4) || 1;
    const usual = this.codespace.length ? shortest : 1;
    for (let at = 0; at < text.length; ) {
      const next = this.codeAt(text, at) ?? readCode(text, at, Math.min(usual, text.length - at));
      codes.push(next);
      at += next.bytes;
    }
    return codes;
  }

  private codeAt(text: string, at: number): { code: number; bytes: number } | null {
    let code = 0;
    for (let bytes = 1; bytes <= Math.min(4, text.length - at); bytes++) {
      code = code * 256 + text.charCodeAt(at + bytes - 1);
      if (this.codespace.some(space => space.bytes === bytes && isWithin(code, space)))
        return { code, bytes };
    }
    return null;
  }

  /** Returns what a code maps to. */
  lookup(code: number): number | string | undefined {
    const single = this.map.get(code);
    if (single !== undefined) return single;
    let found = this.found.get(code);
    if (found === undefined && !this.found.has(code)) {
      found = this.inRanges(code);
      this.found.set(code, found);
    }
    return found ?? (this.identity ? code : undefined);
  }

  private inRanges(code: number): number | string | undefined {
    const range = this.ranges.find(({ lo, hi }) => code >= lo && code <= hi);
    if (!range) return undefined;
    const { lo, start } = range;
    if (typeof start === 'number') return start + code - lo;
    if (typeof start !== 'string') return start[code - lo] ?? '';
    if (!start) return '';
    return start.slice(0, -1) + String.fromCharCode(start.charCodeAt(start.length - 1) + code - lo);
  }

  /** Adds the mappings of another map. Existing mappings take precedence. */
  add(other: CMap): void {
    for (const space of other.codespace) this.codespace.push(space);
    for (const range of other.ranges) this.ranges.push(range);
    for (const [code, value] of other.map) if (!this.map.has(code)) this.map.set(code, value);
    this.identity ||= other.identity;
  }
}

const TWO_BYTES: CodeSpace = { bytes: 2, lo: 0, hi: 0xffff };

/** Whether a code is in a range. Each of its bytes has to be between those of the limits. */
function isWithin(code: number, { bytes, lo, hi }: CodeSpace): boolean {
  if (code < lo || code > hi) return false;
  for (let shift = 0; shift < 8 * bytes; shift += 8) {
    const byte = (code >>> shift) & 255;
    if (byte < ((lo >>> shift) & 255) || byte > ((hi >>> shift) & 255)) return false;
  }
  return true;
}

function readCode(text: string, at: number, bytes: number): { code: number; bytes: number } {
  let code = 0;
  for (let i = 0; i < bytes; i++) code = code * 256 + text.charCodeAt(at + i);
  return { code, bytes };
}
