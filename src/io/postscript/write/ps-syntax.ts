import { runAtOnce } from '../../../base/time-slices';
import type { Matrix } from '../../../core/geometry/types';
import { textBytes } from '../../../engines/pdf/objects/lexer';

/** A number without needless digits. What is no number is 0. */
export function psNumber(value: number, decimals = 4): string {
  if (!Number.isFinite(value)) return '0';
  const text = value.toFixed(decimals);
  const short = text.includes('.') ? text.replace(/\.?0+$/, '') : text;
  return short === '-0' ? '0' : short;
}

/** Scales and turns need more decimals than places, since they reach across a whole object. */
export const psMatrix = (matrix: readonly number[]): string =>
  matrix.map((value, i) => psNumber(value, i < 4 ? 7 : 4)).join(' ');

export const matrixLine = (matrix: Readonly<Matrix> | readonly number[]): string => `${psMatrix(matrix)} cm`;

/** A string of bytes, of which each is a character of the text. */
export function psStringLiteral(text: string): string {
  const escaped = Array.from(text, character => {
    const code = character.charCodeAt(0) & 255;
    if ('()\\'.includes(character)) return `\\${character}`;
    return code < 32 || code > 126 ? `\\${code.toString(8).padStart(3, '0')}` : character;
  });
  return `(${escaped.join('')})`;
}

/** A name, also one that has blanks or brackets in it. */
export function psNameLiteral(name: string): string {
  return /^[^\s()<>[\]{}/%\x7f-\uffff]+$/.test(name) ? `/${name}` : `${psStringLiteral(name)} cvn`;
}

/** Strings of programs aren't longer. */
const LONGEST_STRING = 60_000;

/** Bytes as an array of strings, each as long as one may be. */
export function psStrings(bytes: Uint8Array): string {
  const parts: string[] = [];
  for (let at = 0; at < bytes.length; at += LONGEST_STRING)
    parts.push(`<~${ascii85Encode(bytes.subarray(at, at + LONGEST_STRING))}`);
  return `[${parts.join('\n')}]`;
}

/** What an operator reads bytes from as often as it likes: a string, or a file where they are too many for one. */
export function psBytes(bytes: Uint8Array): string {
  return bytes.length > LONGEST_STRING ? `${psStrings(bytes)} TQfile` : `<~${ascii85Encode(bytes)}`;
}

const BYTES_OF_STEP = 1 << 17;
/** Characters of a line. */
const LINE = 76;
const [FIRST, ZEROS, BREAK] = [0x21, 0x7a, 10];

/** Bytes as text that any channel lets through, with its end mark. */
export const ascii85Encode = (bytes: Uint8Array): string => runAtOnce(ascii85Steps(bytes));

/** The same in steps, for the many bytes of a picture. */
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
