import { joinBytes } from '../../../base/bytes';
import { byteText } from '../objects/lexer';
import { asciiHexDecode } from '../objects/stream-filters';
import { type Encoding, standardEncoding } from './encodings';
import { type GlyphCommand, GlyphPen, GlyphWork, MOST_ACCENTS } from './glyph-pen';
import { drawType1 } from './type1-charstring';

/** A Type 1 font program. Its glyphs are identified by their names. */
export interface Type1Font {
  /** Maps glyph coordinates to a font of size 1. */
  matrix: readonly number[];
  encoding: Encoding;
  charStrings: ReadonlyMap<string, Uint8Array>;
  has(name: string): boolean;
  /** Returns the outline of a glyph; empty if it is damaged or missing. */
  glyphPath(name: string): GlyphCommand[];
  /** Returns the distance to the next glyph, in glyph coordinates. */
  advance(name: string): number;
}

type Place = readonly [x: number, y: number];

const FONT_KEY = 55_665;
const CHARSTRING_KEY = 4330;

/** Reads as much of a font as possible. Never throws. `length1` is the length of its unencrypted part. */
export function readType1(data: Uint8Array, { length1 = 0 } = {}): Type1Font {
  const { bytes, firstLength } = joinSegments(data);
  const parted = (clearLength: number) => {
    const secret = decryptFont(bytes.subarray(clearLength));
    return { clear: byteText(bytes, 0, clearLength), secret, text: byteText(secret) };
  };
  let parts = parted(lengthOfClearText(bytes, firstLength || length1));
  // Some files state a wrong length, from which nothing can be decrypted.
  if (!parts.text.includes('/CharStrings')) parts = parted(lengthOfClearText(bytes, 0));
  const { clear, secret, text } = parts;
  const lenIV = Number(/\/lenIV\s+(-?\d+)/.exec(text)?.[1] ?? 4);
  const reveal = (from: number, to: number) => revealCharString(secret.subarray(from, to), lenIV);

  const charStringsAt = text.indexOf('/CharStrings');
  const subrsAt = text.search(/\/Subrs\s+\d+\s+array/);
  const subrs: Uint8Array[] = [];
  if (subrsAt >= 0) {
    const end = charStringsAt > subrsAt ? charStringsAt : text.length;
    for (const { name, from, to } of binaryEntries(text, /dup\s+(\d+)\s+(\d+)\s+[^\s\d]\S* /g, subrsAt, end))
      if (Number(name) < MOST_SUBRS) subrs[Number(name)] = reveal(from, to);
  }
  const charStrings = new Map<string, Uint8Array>();
  if (charStringsAt >= 0)
    for (const { name, from, to } of binaryEntries(
      text,
      /\/([^\s/{}[\]()<>%]+)\s+(\d+)\s+[^\s\d]\S* /g,
      charStringsAt + 12,
      text.length,
    ))
      charStrings.set(name, reveal(from, to));

  return type1Font({ matrix: readMatrix(clear), encoding: readEncoding(clear), charStrings }, subrs);
}

/** Decrypts the charstring of a glyph, and removes the meaningless bytes before it. */
export function revealCharString(bytes: Uint8Array, lenIV = 4): Uint8Array {
  return lenIV < 0 ? bytes : decrypt(bytes, CHARSTRING_KEY).subarray(lenIV);
}

/** Creates a font from its parts. */
export function type1Font(
  parts: Pick<Type1Font, 'matrix' | 'encoding' | 'charStrings'>,
  subrs: readonly Uint8Array[],
): Type1Font {
  const { charStrings } = parts;
  const draw = (name: string, pen: GlyphPen, work: GlyphWork, origin: Place, depth: number) => {
    const code = charStrings.get(name);
    const drawCode = (part: number, to: Place) =>
      draw(standardEncoding().get(part) ?? '', pen, work, to, depth + 1);
    if (code && depth <= MOST_ACCENTS) drawType1(code, { pen, work, subrs, origin, drawCode });
  };
  const drawn = (name: string): GlyphPen => {
    const pen = new GlyphPen();
    try {
      draw(name, pen, new GlyphWork(), [0, 0], 0);
    } catch {
      pen.commands.length = 0;
    }
    return pen;
  };
  return {
    ...parts,
    has: name => charStrings.has(name),
    glyphPath: name => drawn(name).commands,
    advance: name => drawn(name).advance ?? 0,
  };
}

/** Higher numbers only occur in damaged fonts. */
const MOST_SUBRS = 65_536;

/** Joins the segments of a file for printer drivers, each of which states its length. */
function joinSegments(data: Uint8Array): { bytes: Uint8Array; firstLength: number } {
  if (data[0] !== 0x80 || data[1] !== 1) return { bytes: data, firstLength: 0 };
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
  const bodies: Uint8Array[] = [];
  for (let at = 0; at + 6 <= data.length && data[at] === 0x80 && data[at + 1] !== 3; ) {
    const length = view.getUint32(at + 2, true);
    bodies.push(data.subarray(at + 6, at + 6 + length));
    at += 6 + length;
  }
  return { bytes: joinBytes(bodies), firstLength: bodies[0]?.length ?? 0 };
}

function lengthOfClearText(bytes: Uint8Array, stated: number): number {
  if (stated > 0 && stated < bytes.length) return stated;
  const found = byteText(bytes, 0, Math.min(bytes.length, 2 ** 20)).indexOf('eexec');
  return found < 0 ? bytes.length : found + 5;
}

function readMatrix(clear: string): readonly number[] {
  const numbers = /\/FontMatrix\s*\[([^\]]{0,200})\]/.exec(clear)?.[1].trim().split(/\s+/).map(Number) ?? [];
  const isWhole = numbers.length === 6 && numbers.every(Number.isFinite);
  return isWhole ? numbers : [0.001, 0, 0, 0.001, 0, 0];
}

function readEncoding(clear: string): Encoding {
  if (/\/Encoding\s+StandardEncoding/.test(clear)) return standardEncoding();
  const entries = clear.matchAll(/dup\s+(\d+)\s*\/(\S+)\s+put/g);
  return new Map(Array.from(entries, ([, code, name]) => [Number(code), name]));
}

/** Decrypts the private part of a font, which may be binary or hexadecimal. */
export function decryptFont(bytes: Uint8Array): Uint8Array {
  let start = 0;
  while ([9, 10, 13, 32].includes(bytes[start])) start++;
  const secret = bytes.subarray(start);
  const isHex = secret.length > 0 && /^[\dA-Fa-f]+$/.test(byteText(secret, 0, Math.min(4, secret.length)));
  return decrypt(isHex ? asciiHexDecode(secret) : secret, FONT_KEY).subarray(4);
}

function decrypt(bytes: Uint8Array, key: number): Uint8Array {
  const clear = new Uint8Array(bytes.length);
  let r = key;
  for (let i = 0; i < bytes.length; i++) {
    clear[i] = bytes[i] ^ (r >> 8);
    r = ((bytes[i] + r) * 52_845 + 22_719) & 0xffff;
  }
  return clear;
}

/**
 * Yields entries that end with a length, a word, a space and that many bytes. Skips these bytes, so that they
 * aren't parsed.
 */
function* binaryEntries(text: string, head: RegExp, start: number, end: number) {
  head.lastIndex = start;
  for (let found = head.exec(text); found && found.index < end; found = head.exec(text)) {
    const from = head.lastIndex;
    const to = from + Number(found[2]);
    yield { name: found[1], from, to };
    head.lastIndex = to;
  }
}
