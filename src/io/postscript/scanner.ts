import { byteText, DELIMITER, findText, KINDS, SPACE } from '../../engines/pdf/objects/lexer';
import { ascii85Decode, asciiHexDecode } from '../../engines/pdf/objects/stream-filters';
import { PsArray, type PsName, PsNames, type PsObject, PsString, PsToken } from './objects';

const [LF, CR, OPEN, CLOSE, SLASH, PERCENT, TILDE, BACKSLASH] = [10, 13, 0x28, 0x29, 0x2f, 0x25, 0x7e, 0x5c];
const [LESS, GREATER, LEFT_BRACE, RIGHT_BRACE] = [0x3c, 0x3e, 0x7b, 0x7d];

const ESCAPES: Readonly<Record<string, number>> = { n: 10, r: 13, t: 9, b: 8, f: 12 };

/** The tokens that start and end a procedure. */
const BEGIN = Symbol('{');
const END = Symbol('}');

/** Gives a scanner access to the names of its program, and to their values. */
export interface ScannerContext {
  names: PsNames;
  /** Returns the value of a name that is replaced immediately. */
  lookup?(name: string): PsObject | undefined;
}

/**
 * Converts the text of a program to objects. Never throws. Operators that read data from the text have to
 * move `pos`.
 */
export class PsScanner {
  readonly bytes: Uint8Array;
  pos: number;
  end: number;
  private readonly context: ScannerContext;

  constructor(
    bytes: Uint8Array,
    start = 0,
    end = bytes.length,
    context: ScannerContext = { names: new PsNames() },
  ) {
    this.bytes = bytes;
    this.pos = start;
    this.end = end;
    this.context = context;
  }

  /** Returns the next object; undefined at the end. */
  next(): PsObject | undefined {
    const open: PsObject[][] = [];
    for (;;) {
      const token = this.token();
      if (token === BEGIN) {
        open.push([]);
        continue;
      }
      let object: PsObject | undefined;
      if (token === END || token === undefined) {
        const items = open.pop();
        if (!items) return token && this.name('}', true);
        object = new PsArray(items, true);
      } else object = token;
      if (!open.length) return object;
      open[open.length - 1].push(object);
    }
  }

  private token(): PsObject | typeof BEGIN | typeof END | undefined {
    this.skip();
    const { bytes, end } = this;
    if (this.pos >= end) return undefined;
    const byte = bytes[this.pos];
    if (KINDS[byte] !== DELIMITER) return this.word();
    const next = this.pos + 1 < end ? bytes[this.pos + 1] : -1;
    this.pos++;
    switch (byte) {
      case LEFT_BRACE:
        return BEGIN;
      case RIGHT_BRACE:
        return END;
      case OPEN:
        return this.string();
      case SLASH:
        return next === SLASH ? this.immediate() : this.name(this.text(), false);
      case LESS:
        if (next === LESS) return this.double('<<');
        return next === TILDE ? this.ascii85() : this.hexString();
      case GREATER:
        if (next === GREATER) return this.double('>>');
    }
    return this.name(String.fromCharCode(byte), true);
  }

  /** Skips white space and comments. */
  private skip(): void {
    const { bytes, end } = this;
    let at = this.pos;
    for (; at < end; at++) {
      const byte = bytes[at];
      if (byte === PERCENT) while (at + 1 < end && bytes[at + 1] !== LF && bytes[at + 1] !== CR) at++;
      else if (KINDS[byte] !== SPACE) break;
    }
    this.pos = at;
  }

  private name(text: string, exec: boolean): PsName {
    return this.context.names.intern(text, exec);
  }

  private double(text: string): PsName {
    this.pos++;
    return this.name(text, true);
  }

  /** Reads up to the next white space or delimiter. The result may be empty. */
  private text(): string {
    const start = this.pos;
    while (this.pos < this.end && !KINDS[this.bytes[this.pos]]) this.pos++;
    return byteText(this.bytes, start, this.pos);
  }

  private immediate(): PsObject {
    this.pos++;
    const text = this.text();
    const value = this.context.lookup?.(text);
    return value === undefined ? new PsToken(text) : value;
  }

  private word(): PsObject {
    const start = this.pos;
    const number = this.plainNumber();
    if (number !== null) return number;
    this.pos = start;
    const text = this.text();
    const other = parsePsNumber(text);
    if (other !== null) return other;
    // Skip only one white space after the name of an operator, since its data may follow.
    const { bytes, pos, end } = this;
    if (pos < end && KINDS[bytes[pos]] === SPACE)
      this.pos += bytes[pos] === CR && pos + 1 < end && bytes[pos + 1] === LF ? 2 : 1;
    return this.name(text, true);
  }

  /** Parses a number without creating a string. Most numbers have no exponent and few digits. */
  private plainNumber(): number | null {
    const { bytes, end } = this;
    let at = this.pos;
    const isNegative = bytes[at] === 0x2d;
    if (isNegative || bytes[at] === 0x2b) at++;
    let value = 0;
    let digits = 0;
    let decimals = -1;
    for (; at < end; at++) {
      const byte = bytes[at];
      if (byte >= 0x30 && byte <= 0x39) {
        value = value * 10 + byte - 0x30;
        digits++;
        if (decimals >= 0) decimals++;
      } else if (byte === 0x2e && decimals < 0) decimals = 0;
      else if (KINDS[byte]) break;
      else return null;
    }
    if (!digits || digits > 15) return null;
    this.pos = at;
    if (decimals > 0) value /= 10 ** decimals;
    return isNegative ? 0 - value : value;
  }

  private string(): PsString {
    const { bytes, end } = this;
    const found: number[] = [];
    let level = 1;
    let at = this.pos;
    while (at < end) {
      const byte = bytes[at++];
      if (byte === OPEN) level++;
      else if (byte === CLOSE && --level === 0) break;
      if (byte !== BACKSLASH) {
        found.push(byte);
        continue;
      }
      if (at >= end) break;
      const escaped = bytes[at++];
      if (escaped >= 0x30 && escaped <= 0x37) {
        let code = escaped - 0x30;
        for (let i = 0; i < 2 && at < end && bytes[at] >= 0x30 && bytes[at] <= 0x37; i++)
          code = code * 8 + bytes[at++] - 0x30;
        found.push(code & 255);
      } else if (escaped === CR) {
        if (at < end && bytes[at] === LF) at++;
      } else if (escaped !== LF) found.push(ESCAPES[String.fromCharCode(escaped)] ?? escaped);
    }
    this.pos = at;
    return new PsString(Uint8Array.from(found));
  }

  private hexString(): PsString {
    return new PsString(asciiHexDecode(this.upTo('>')));
  }

  private ascii85(): PsString {
    this.pos++;
    return new PsString(ascii85Decode(this.upTo('~>')));
  }

  /**
   * Returns the bytes before a text and moves behind it. Returns all remaining bytes if the text is missing.
   */
  upTo(text: string): Uint8Array {
    const { bytes, pos, end } = this;
    const found = findText(bytes, text, pos, end);
    this.pos = found < 0 ? end : found + text.length;
    return bytes.subarray(pos, found < 0 ? end : found);
  }
}

const DECIMAL = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?$/;
const RADIX = /^(\d+)#([\da-z]+)$/i;

/** Parses a word as a number; null if it is a name. */
export function parsePsNumber(text: string): number | null {
  if (DECIMAL.test(text)) return Number(text);
  const [, radix, digits] = RADIX.exec(text) ?? [];
  const base = Number(radix) || 10;
  if (!digits || base < 2 || base > 36) return null;
  const value = Number.parseInt(digits, base);
  return Number.isNaN(value) ? null : value;
}
