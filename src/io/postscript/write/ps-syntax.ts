import { runAtOnce } from '../../../base/time-slices';
import type { Matrix } from '../../../core/geometry/types';
import { textBytes } from '../../../engines/pdf/objects/lexer';

/** Formats a number without unnecessary digits. Infinity and NaN become 0. */
export function psNumber(value: number, decimals = 4): string {
  if (!Number.isFinite(value)) return '0';
  const text = value.toFixed(decimals);
  const short = text.includes('.') ? text.replace(/\.?0+$/, '') : text;
  return short === '-0' ? '0' : short;
}

/**
 * Formats a matrix. Scale and rotation need more decimals than the position, since they affect a whole
 * object.
 */
export const psMatrix = (matrix: readonly number[]): string =>
  matrix.map((value, i) => psNumber(value, i < 4 ? 7 : 4)).join(' ');

export const matrixLine = (matrix: Readonly<Matrix> | readonly number[]): string => `${psMatrix(matrix)} cm`;

/** Returns a string literal. Each character of the text is one byte. */
export function psStringLiteral(text: string): string {
  const escaped = Array.from(text, character => {
    const code = character.charCodeAt(0) & 255;
    if ('()\\'.includes(character)) return `\\${character}`;
    return code < 32 || code > 126 ? `\\${code.toString(8).padStart(3, '0')}` : character;
  });
  return `(${escaped.join('')})`;
}

/** Returns a name literal. The name may contain spaces and brackets. */
export function psNameLiteral(name: string): string {
  return /^[^\s()<>[\]{}/%\x7f-\uffff]+$/.test(name) ? `/${name}` : `${psStringLiteral(name)} cvn`;
}

/** The maximum length of a string in a program. */
const LONGEST_STRING = 60_000;

/** Returns bytes as an array of strings, each up to the maximum length. */
export function psStrings(bytes: Uint8Array): string {
  const parts: string[] = [];
  for (let at = 0; at < bytes.length; at += LONGEST_STRING)
    parts.push(`<~${ascii85Encode(bytes.subarray(at, at + LONGEST_STRING))}`);
  return `[${parts.join('\n')}]`;
}

/**
 * Returns bytes that an operator can read repeatedly: as a string, or as a file if they are too long for one.
 */
export function psBytes(bytes: Uint8Array): string {
  return bytes.length > LONGEST_STRING ? `${psStrings(bytes)} TQfile` : `<~${ascii85Encode(bytes)}`;
}

const BYTES_OF_STEP = 1 << 17;
/** The number of characters per line. */
const LINE = 76;
const [FIRST, ZEROS, BREAK] = [0x21, 0x7a, 10];

/** Encodes bytes as ASCII text, including its end marker. */
export const ascii85Encode = (bytes: Uint8Array): string => runAtOnce(ascii85Steps(bytes));

/** Encodes bytes in steps, for large pictures. */
export function* ascii85Steps(bytes: Uint8Array): Generator<void, string> {
  const most = Math.ceil((bytes.length * 5) / 4) + 5;
  const text = new Uint8Array(most + Math.ceil(most / LINE) + 2);
  let length = 0;
  let column = 0;
  const put = (code: number) => {
    text[length++] = code;
    if (++column < LINE) return;
    text[length++] = BREAK;
    column = 0;
  };
  const group = new Array<number>(5);
  for (let at = 0; at < bytes.length; at += 4) {
    if (at % BYTES_OF_STEP === 0) yield;
    const count = Math.min(4, bytes.length - at);
    let value = 0;
    for (let i = 0; i < 4; i++) value = value * 256 + (i < count ? bytes[at + i] : 0);
    if (!value && count === 4) {
      put(ZEROS);
      continue;
    }
    for (let i = 4; i >= 0; i--) {
      group[i] = value % 85;
      value = Math.floor(value / 85);
    }
    for (let i = 0; i <= count; i++) put(FIRST + group[i]);
  }
  text.set(textBytes('~>'), length);
  return new TextDecoder('latin1').decode(text.subarray(0, length + 2));
}
