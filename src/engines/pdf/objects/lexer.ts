import { EOF, type Eof, PdfCommand, PdfName } from './values';

export const SPACE = 1;
export const DELIMITER = 2;

/** The kind of each byte in PDF and PostScript files; 0 for regular ones. */
export const KINDS = new Uint8Array(256);
for (const code of [0, 9, 10, 12, 13, 32]) KINDS[code] = SPACE;
for (const character of '()<>[]{}/%') KINDS[character.charCodeAt(0)] = DELIMITER;

/** The value of each hexadecimal digit; -1 for other bytes. */
const HEX_DIGITS = new Int8Array(256).fill(-1);
for (let digit = 0; digit < 16; digit++) {
  const text = digit.toString(16);
  for (const character of [text, text.toUpperCase()]) HEX_DIGITS[character.charCodeAt(0)] = digit;
}

const ESCAPES = new Map([...'nrtbf'].map((letter, i) => [letter.charCodeAt(0), '\n\r\t\b\f'[i]]));

/**
 * Commands by their letters, up to three of which form a number. This finds them without creating a string.
 */
const shortCommands = new Map<number, PdfCommand>();

export type PdfToken = number | string | PdfName | PdfCommand | Eof;

/** Splits PDF syntax into tokens. Never throws: invalid bytes become commands. */
export class PdfLexer {
  readonly b: Uint8Array;
  pos: number;
  readonly end: number;

  constructor(bytes: Uint8Array, start = 0, end = bytes.length) {
    this.b = bytes;
    this.pos = start;
    this.end = end;
  }

  /** Skips white space and comments. */
  skipSpace(): void {
    const { b, end } = this;
    let at = this.pos;
    for (; at < end; at++) {
      if (b[at] === 0x25) while (at < end && b[at] !== 10 && b[at] !== 13) at++;
      else if (KINDS[b[at]] !== SPACE) break;
    }
    this.pos = Math.min(at, end);
  }

  next(): PdfToken {
    this.skipSpace();
    const { b, pos, end } = this;
    if (pos >= end) return EOF;
    const code = b[pos];
    // A digit, sign or decimal point.
    if ((code >= 0x30 && code <= 0x39) || code === 0x2d || code === 0x2e || code === 0x2b) {
      const value = this.number();
      if (!Number.isNaN(value)) return value;
    }
    if (KINDS[code] !== DELIMITER) return this.keyword();
    const isDouble = pos + 1 < end && b[pos + 1] === code;
    this.pos++;
    if (code === 0x2f) return this.name();
    if (code === 0x28) return this.literal();
    if (code === 0x3c && !isDouble) return this.hex();
    if (!isDouble || (code !== 0x3c && code !== 0x3e)) return PdfCommand.get(String.fromCharCode(code));
    this.pos++;
    return PdfCommand.get(code === 0x3c ? '<<' : '>>');
  }

  /** Reads a number. If the text only starts like one, returns NaN without moving. */
  number(): number {
    const { b, end, pos: start } = this;
    let at = start;
    let sign = 1;
    for (; at < end && (b[at] === 0x2d || b[at] === 0x2b); at++) if (b[at] === 0x2d) sign = -sign;
    let value = 0;
    let digits = 0;
    let code = b[at];
    for (; at < end && code >= 0x30 && code <= 0x39; code = b[++at], digits++)
      value = value * 10 + code - 0x30;
    if (at < end && code === 0x2e) {
      let scale = 1;
      code = b[++at];
      for (; at < end && code >= 0x30 && code <= 0x39; code = b[++at], digits++)
        // More digits would make the first ones less precise.
        if (scale < 1e15) {
          value = value * 10 + code - 0x30;
          scale *= 10;
        }
      value /= scale;
    }
    if (!digits && at < end && !KINDS[b[at]]) return Number.NaN;
    this.pos = at;
    if (digits && at < end && (code | 0x20) === 0x65) value *= this.exponent();
    return sign * value + 0;
  }

  /** Returns the power of ten after a number; 1 if the letter starts another token. */
  private exponent(): number {
    const { b, end } = this;
    let at = this.pos + 1;
    const isNegative = b[at] === 0x2d;
    const hasSign = isNegative || b[at] === 0x2b;
    if (at >= end || !(hasSign || (b[at] >= 0x30 && b[at] <= 0x39))) return 1;
    if (hasSign) at++;
    let power = 0;
    for (; at < end && b[at] >= 0x30 && b[at] <= 0x39; at++) power = power * 10 + b[at] - 0x30;
    this.pos = at;
    return 10 ** (isNegative ? -power : power);
  }

  private keyword(): PdfCommand {
    const { b, end, pos: start } = this;
    let at = start;
    let key = 0;
    for (; at < end && !KINDS[b[at]]; at++) key = (key << 8) | b[at];
    this.pos = at;
    if (at - start > 3) return PdfCommand.get(byteText(b, start, at));
    let command = shortCommands.get(key);
    if (!command) shortCommands.set(key, (command = PdfCommand.get(byteText(b, start, at))));
    return command;
  }

  /** Reads a string in parentheses, after the first one. */
  private literal(): string {
    const { b, end } = this;
    let text = '';
    let depth = 1;
    let plain = this.pos;
    while (this.pos < end) {
      const code = b[this.pos++];
      if (code === 0x28) depth++;
      else if (code === 0x29) {
        if (--depth === 0) return text + byteText(b, plain, this.pos - 1);
      } else if (code === 0x5c || code === 13) {
        text += byteText(b, plain, this.pos - 1) + (code === 13 ? this.lineBreak() : this.escaped());
        plain = this.pos;
      }
    }
    return text + byteText(b, plain, end);
  }

  private lineBreak(): string {
    if (this.pos < this.end && this.b[this.pos] === 10) this.pos++;
    return '\n';
  }

  private escaped(): string {
    const { b, end } = this;
    if (this.pos >= end) return '';
    const code = b[this.pos++];
    if (code === 10) return '';
    if (code === 13) {
      this.lineBreak();
      return '';
    }
    const isOctal = (digit: number) => digit >= 0x30 && digit <= 0x37;
    if (!isOctal(code)) return ESCAPES.get(code) ?? String.fromCharCode(code);
    let value = code - 0x30;
    for (let i = 0; i < 2 && this.pos < end && isOctal(b[this.pos]); i++)
      value = value * 8 + b[this.pos++] - 0x30;
    return String.fromCharCode(value & 255);
  }

  /** Reads a hexadecimal string, after its opening bracket. */
  private hex(): string {
    const { b, end } = this;
    const codes: number[] = [];
    let high = -1;
    for (; this.pos < end && b[this.pos] !== 0x3e; this.pos++) {
      const digit = HEX_DIGITS[b[this.pos]];
      if (digit < 0) continue;
      if (high < 0) high = digit;
      else {
        codes.push(high * 16 + digit);
        high = -1;
      }
    }
    if (this.pos < end) this.pos++;
    if (high >= 0) codes.push(high * 16);
    return byteText(codes);
  }

  /** Reads a name, after its slash. */
  private name(): PdfName {
    const { b, end, pos: start } = this;
    let at = start;
    let hasEscapes = false;
    for (; at < end && !KINDS[b[at]]; at++) hasEscapes ||= b[at] === 0x23;
    this.pos = at;
    if (!hasEscapes) return PdfName.get(byteText(b, start, at));
    const codes: number[] = [];
    for (let i = start; i < at; i++) {
      const [high, low] = i + 2 < at ? [HEX_DIGITS[b[i + 1]], HEX_DIGITS[b[i + 2]]] : [-1, -1];
      if (b[i] !== 0x23 || high < 0 || low < 0) codes.push(b[i]);
      else {
        codes.push(high * 16 + low);
        i += 2;
      }
    }
    return PdfName.get(byteText(codes));
  }
}

const PIECE = 8192;

/** Returns bytes as text, with one character for each. */
export function byteText(bytes: Uint8Array | number[], start = 0, end = bytes.length): string {
  if (end - start < 24) {
    let text = '';
    for (let at = start; at < end; at++) text += String.fromCharCode(bytes[at]);
    return text;
  }
  let text = '';
  for (let at = start; at < end; at += PIECE)
    text += String.fromCharCode(...bytes.slice(at, Math.min(end, at + PIECE)));
  return text;
}

/** Returns the bytes of a text that has one character for each. */
export function textBytes(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}

/** Returns the position of an ASCII text in bytes; -1 if it isn't found. */
export function findText(bytes: Uint8Array, text: string, from = 0, end = bytes.length): number {
  const first = text.charCodeAt(0);
  for (
    let at = bytes.indexOf(first, from);
    at >= 0 && at + text.length <= end;
    at = bytes.indexOf(first, at + 1)
  ) {
    let i = 1;
    while (i < text.length && bytes[at + i] === text.charCodeAt(i)) i++;
    if (i === text.length) return at;
  }
  return -1;
}
