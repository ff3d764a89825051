import { joinBytes } from '../../../base/bytes';
import { cubicControl } from '../../../core/geometry/cubic';
import type { ComposedGlyph, OutlineFont } from './outline-font';

/** Units per em in the created fonts. */
const EM = 1000;
/** Precision of outlines in units. Whole numbers, which most fonts have, stay exact. */
const FINEST = 1 / 8;

/** Dictionary operators. Those that start with 12 have two bytes. */
const TOP = {
  charset: [15],
  charStrings: [17],
  ros: [12, 30],
  count: [12, 34],
  fonts: [12, 36],
  choice: [12, 37],
};
const [PRIVATE, DEFAULT_WIDTH] = [18, 20];
/** Ids of the first two non-standard strings. */
const [REGISTRY, ORDERING] = [391, 392];

/** Operators in outlines. */
const PEN = { line: 5, curve: 8, end: 14, move: 21 };

/** Creates a CFF font, the compact PostScript format, from glyphs of another font. Numbers start at 1. */
export function writeCff(font: OutlineFont, name: string, wanted: readonly ComposedGlyph[]): Uint8Array {
  const glyphs = [{ parts: [{ id: 0, x: 0, y: 0 }], advance: font.advance(0) }, ...wanted];
  const [header, names] = [Uint8Array.of(1, 0, 4, 4), index([latin(name)])];
  const strings = index([latin('Adobe'), latin('Identity')]);
  const noRoutines = index([]);
  // Glyph 1 has the code 1, and so on. All belong to the only font in the file.
  const charset = Uint8Array.of(2, 0, 1, (wanted.length - 1) >> 8, (wanted.length - 1) & 255);
  const choice = Uint8Array.of(3, 0, 1, 0, 0, 0, glyphs.length >> 8, glyphs.length & 255);
  const charStrings = index(glyphs.map(glyph => charString(font, glyph)));
  const widths = Uint8Array.of(139, DEFAULT_WIDTH);

  const top = (charsetAt: number, choiceAt: number, charStringsAt: number, fontsAt: number) =>
    index([
      Uint8Array.from([
        ...whole(REGISTRY),
        ...whole(ORDERING),
        ...whole(0),
        ...TOP.ros,
        ...whole(glyphs.length),
        ...TOP.count,
        ...whole(charsetAt),
        ...TOP.charset,
        ...whole(choiceAt),
        ...TOP.choice,
        ...whole(charStringsAt),
        ...TOP.charStrings,
        ...whole(fontsAt),
        ...TOP.fonts,
      ]),
    ]);
  const fonts = (widthsAt: number) =>
    index([Uint8Array.from([...whole(widths.length), ...whole(widthsAt), PRIVATE])]);

  // Offsets always have the same length, so that sizes can be computed before the offsets are known.
  const start = joinBytes([header, names, top(0, 0, 0, 0), strings, noRoutines]).length;
  const choiceAt = start + charset.length;
  const charStringsAt = choiceAt + choice.length;
  const fontsAt = charStringsAt + charStrings.length;
  const widthsAt = fontsAt + fonts(0).length;
  return joinBytes([
    header,
    names,
    top(start, choiceAt, charStringsAt, fontsAt),
    strings,
    noRoutines,
    charset,
    choice,
    charStrings,
    fonts(widthsAt),
    widths,
  ]);
}

const latin = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0));

/** Encodes an integer in a dictionary. Always takes five bytes. */
const whole = (value: number) => [29, value >>> 24, (value >> 16) & 255, (value >> 8) & 255, value & 255];

/** Encodes a list of byte strings. */
function index(items: readonly Uint8Array[]): Uint8Array {
  if (!items.length) return new Uint8Array(2);
  const head = new DataView(new ArrayBuffer(3 + 4 * (items.length + 1)));
  head.setUint16(0, items.length);
  head.setUint8(2, 4);
  let at = 1;
  head.setUint32(3, at);
  items.forEach(({ length }, i) => {
    at += length;
    head.setUint32(7 + 4 * i, at);
  });
  return joinBytes([new Uint8Array(head.buffer), ...items]);
}

/** Encodes the outline of a glyph. Omits hints, since those of the font only apply to its original glyphs. */
function charString(font: OutlineFont, { parts, advance }: ComposedGlyph): Uint8Array {
  const code: number[] = [];
  let [penX, penY] = [0, 0];
  const to = (x: number, y: number) => {
    const [nextX, nextY] = [x, y].map(value => Math.round(value / FINEST) * FINEST);
    code.push(...operand(nextX - penX), ...operand(nextY - penY));
    [penX, penY] = [nextX, nextY];
  };
  code.push(...operand(Math.round(advance * EM)));
  for (const { id, x: dx, y: dy } of parts) {
    const at = (x: number, y: number) => to((x + dx) * EM, -(y + dy) * EM);
    let last = { x: 0, y: 0 };
    for (const command of font.outline(id)) {
      if (command.type === 'Z') continue;
      const { x, y } = command;
      if (command.type === 'C') {
        at(command.x1, command.y1);
        at(command.x2, command.y2);
      } else if (command.type === 'Q') {
        const { x1, y1 } = command;
        at(cubicControl(last.x, x1), cubicControl(last.y, y1));
        at(cubicControl(x, x1), cubicControl(y, y1));
      }
      at(x, y);
      code.push(command.type === 'M' ? PEN.move : command.type === 'L' ? PEN.line : PEN.curve);
      last = command;
    }
  }
  code.push(PEN.end);
  return Uint8Array.from(code);
}

/** Encodes a number in an outline. Smaller numbers take fewer bytes. */
function operand(value: number): number[] {
  if (!Number.isInteger(value)) {
    const fixed = Math.round(value * 65_536);
    return [255, (fixed >> 24) & 255, (fixed >> 16) & 255, (fixed >> 8) & 255, fixed & 255];
  }
  const size = Math.abs(value);
  if (size <= 107) return [value + 139];
  if (size > 1131) return [28, (value >> 8) & 255, value & 255];
  return [(value > 0 ? 247 : 251) + ((size - 108) >> 8), (size - 108) & 255];
}
