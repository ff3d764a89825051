import { partsFromRight } from '../../engines/type/layout/bidi-levels';
import { meterOf } from '../../engines/type/layout/font-meter';
import type { PlacedGlyph, TextLayout, TextLine } from '../../engines/type/layout/layout-types';
import { baselineShiftOf, heightScale, widthScale } from '../../engines/type/layout/measure-text';
import { pieceGlyphs } from '../../engines/type/layout/placed-glyphs';
import { leftEdge, pieceString, type TextPiece } from '../../engines/type/layout/text-strings';
import type { ResolvedStyle } from '../document/text-types';
import { multiplyMatrix } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import { type FontsOfText, fontsOfStyle } from './fonts-of-text';
import { type GlyphShape, glyphShape } from './glyph-shapes';
import { type DrawnString, shapeString } from './shape-string';

/** Characters that share an outline, with their position in the text's own space. */
export interface OutlinedGlyph {
  /** Offset of the first character. */
  i: number;
  ch: string;
  /** The characters are written from right to left. */
  rtl: boolean;
  style: ResolvedStyle;
  /** Null for characters that no font contains. */
  shape: GlyphShape | null;
  /** In em. */
  advance: number;
  /** Maps a space with font size 1 to that of the text. */
  m: Matrix;
  size: number;
}

/** Returns the glyphs of a piece of a line from left to right, as the canvas draws them. */
export function outlinedGlyphs(
  layout: TextLayout,
  line: TextLine,
  piece: TextPiece,
  fonts: FontsOfText,
): OutlinedGlyph[] {
  if (piece.string) return glyphsOfString(layout, line, piece, fonts);
  const glyphs = pieceGlyphs(layout, line, piece);
  return (piece.rtl ? glyphs.toReversed() : glyphs).flatMap(glyph =>
    glyphsOfCharacter(glyph, fonts, piece.rtl),
  );
}

/** Shapes the whole piece at once, since the canvas also passes it to the browser as one string. */
function glyphsOfString(
  layout: TextLayout,
  line: TextLine,
  piece: TextPiece,
  fonts: FontsOfText,
): OutlinedGlyph[] {
  const { text, chars } = layout;
  let { start, end } = piece;
  while (start < end - 1 && text[start] === ' ') start++;
  if (piece.rtl) while (end > start + 1 && text[end - 1] === ' ') end--;
  if (text[start] === '\t') return [];
  const { disp, sty, size: sizes, kern, adv, tm } = chars;
  const style = sty[start];
  const size = sizes[start];
  const h = widthScale(style);
  const v = heightScale(style);
  /** For each UTF-16 unit of the string, the index of the unit in the text that it comes from. */
  const units = disp.slice(start, end).flatMap((shown, k) => new Array<number>(shown.length).fill(start + k));
  if (piece.joinsBefore) units.unshift(start);
  const widthOf = (a: number, b: number) => {
    let width = 0;
    for (let i = units[a]; i < (units[b] ?? end); i++) width += adv[i] + (i > units[a] ? kern[i] : 0);
    return width / (size * h);
  };
  const string: DrawnString = {
    text: pieceString(layout, { ...piece, start, end }),
    rtl: piece.rtl,
    letterSpacing: ((style.tracking || 0) / 1000) * (style.fontSize / h / size),
    wordSpacing: start < line.stretched ? 0 : line.widening / h / size,
  };
  const m: Matrix = [
    h * size,
    0,
    0,
    v * size,
    leftEdge(line, start, end),
    line.y - baselineShiftOf(style, tm),
  ];
  return outlineString(string, fonts, { style, size, m, widthOf, unitAt: at => units[at] ?? end - 1 });
}

/** Returns the glyphs of a single character, or of its replacement in the font. */
export function glyphsOfCharacter(
  { i, ch, style, size, w, m, glyph, extra, rtl: startsRight }: PlacedGlyph,
  fonts: FontsOfText,
  rtl = false,
): OutlinedGlyph[] {
  const place = multiplyMatrix(m, [size, 0, 0, size, 0, 0]);
  const [main] = fontsOfStyle(fonts, style);
  if (glyph !== null && main) {
    const shape = glyphShape(main.font, [{ id: glyph, x: 0, y: 0 }]);
    return [{ i, ch, rtl, style, shape, advance: shape.advance, m: place, size }];
  }
  const parts = extra && startsRight ? partsFromRight(ch) : [{ text: ch, rtl }];
  let x = 0;
  return parts.flatMap(part => {
    const string = { ...part, letterSpacing: 0, wordSpacing: 0 };
    const at = multiplyMatrix(place, [1, 0, 0, 1, x, 0]);
    const glyphs = outlineString(string, fonts, {
      style,
      size,
      m: at,
      widthOf: () => w / size,
      unitAt: () => i,
    });
    x += glyphs.reduce((sum, { advance }) => sum + advance, 0);
    return glyphs;
  });
}

interface StringPlace {
  style: ResolvedStyle;
  size: number;
  /** Maps a space with font size 1, in which the string starts at 0, 0, to that of the text. */
  m: Matrix;
  widthOf(start: number, end: number): number;
  /** Returns the index in the text for a unit of the string. */
  unitAt(at: number): number;
}

function outlineString(
  string: DrawnString,
  fonts: FontsOfText,
  { style, size, m, widthOf, unitAt }: StringPlace,
): OutlinedGlyph[] {
  const { text, rtl } = string;
  const kern = (before: string, after: string) => meterOf(style).pairKerning(before, after);
  return shapeString({ ...string, kern }, fontsOfStyle(fonts, style), widthOf).map(cluster => {
    const { start, end, font, glyphs, advance, x } = cluster;
    return {
      i: unitAt(start),
      ch: text.slice(start, end),
      rtl,
      style,
      size,
      advance,
      shape: font && glyphShape(font, glyphs),
      m: multiplyMatrix(m, [1, 0, 0, 1, x, 0]),
    };
  });
}
