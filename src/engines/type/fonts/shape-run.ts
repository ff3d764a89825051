import { wrap } from '../../../base/plug';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { TextEngineHooks } from '../layout/hooks';
import { type CharMetrics, COVERED, UNSHAPED } from '../layout/layout-types';
import { widthScale } from '../layout/measure-text';
import { hasOpenTypeFeatures } from './features';
import { fontFaceKey } from './load-fonts';
import { opticalKernPair } from './optical-kern';
import type { ParsedFont, ParsedGlyph } from './parsed-font';
import { parsedFontFor } from './read-fonts';
import { substituteByFeature, substituteGlyphs } from './substitute-glyphs';
import { isSyntheticItalic, SYNTHETIC_SLANT } from './synthetic-italic';

/**
 * Connects the text engine to glyph substitution, glyph outlines, and optical kerning. Returns functions that
 * undo this.
 */
export function installShapingHooks(): (() => void)[] {
  return [
    wrap(TextEngineHooks, 'shape', () => shapeRun),
    wrap(TextEngineHooks, 'glyphPath', () => glyphDrawPath),
    wrap(TextEngineHooks, 'opticalKern', () => opticalKernPair),
    wrap(TextEngineHooks, 'verticalGlyph', () => verticalGlyph),
    wrap(TextEngineHooks, 'letterHeights', () => letterHeights),
  ];
}

/**
 * Replaces measured characters in [start, end) with the glyphs for a style's OpenType features. Returns false
 * if the style has none or its font isn't parsed yet.
 */
export function shapeRun(
  style: ResolvedStyle,
  _text: string,
  start: number,
  end: number,
  chars: CharMetrics,
): boolean {
  const font = hasOpenTypeFeatures(style) ? parsedFontFor(style) : null;
  if (!font) return false;
  chars.glyph ??= new Int32Array(chars.text.length).fill(UNSHAPED);
  const em = font.unitsPerEm || 1000;
  const h = widthScale(style);
  const tracking = (style.tracking / 1000) * style.fontSize;
  let previous = glyphBefore(chars, start, style, font);
  for (const { g, ci, n } of substituteGlyphs(font, chars.disp.slice(start, end), style)) {
    const i = start + ci;
    // In right-to-left text, brackets are mirrored, which the browser does.
    const isTurned = (chars.levels?.[i] ?? 0) % 2 === 1 && /\p{Bidi_Mirrored}/u.test(chars.disp[i]);
    const glyph = g && !isTurned ? font.glyphs.get(g) : undefined;
    if (!glyph) {
      previous = null;
      continue;
    }
    const scale = (chars.size[i] / em) * h;
    chars.glyph[i] = g;
    chars.gw[i] = (glyph.advanceWidth ?? 0) * scale;
    if (!chars.vertical) {
      chars.adv[i] = chars.gw[i] + tracking;
      if (previous) chars.kern[i] = font.getKerningValue(previous, glyph) * scale;
    }
    for (let k = i + 1; k < i + n; k++) {
      chars.glyph[k] = COVERED;
      chars.adv[k] = 0;
      chars.gw[k] = 0;
      chars.kern[k] = 0;
    }
    previous = glyph;
  }
  return true;
}

/**
 * Returns the previous glyph for kerning, if it has the same font and size. Its color and kerning settings
 * may differ.
 */
function glyphBefore(
  { sty, size, glyph, disp }: CharMetrics,
  start: number,
  style: ResolvedStyle,
  font: ParsedFont,
): ParsedGlyph | null {
  const i = start - 1;
  const isAlike = i >= 0 && size[i] === size[start] && fontFaceKey(sty[i]) === fontFaceKey(style);
  if (!isAlike || !disp[i] || disp[i] === '\n') return null;
  return glyph && glyph[i] >= 0 ? (font.glyphs.get(glyph[i]) ?? null) : font.charToGlyph(disp[i]);
}

function verticalGlyph(style: ResolvedStyle, character: string, glyph: number): number | null {
  const font = parsedFontFor(style);
  const g = glyph >= 0 ? glyph : font?.charToGlyphIndex(character);
  return font && g ? substituteByFeature(font, g, 'vert') : null;
}

function letterHeights(style: ResolvedStyle): { capHeight: number; xHeight: number } {
  const font = parsedFontFor(style);
  const { sCapHeight = 0, sxHeight = 0 } = font?.tables.os2 ?? {};
  const scale = 100 / (font?.unitsPerEm || 1000);
  return { capHeight: sCapHeight * scale, xHeight: sxHeight * scale };
}

const paths = new Map<string, Path2D>();

/** Returns a glyph's outline for the canvas. Slanted if the family has no italic. */
function glyphDrawPath(style: ResolvedStyle, glyph: number, size: number): Path2D | null {
  const outline = parsedFontFor(style)?.glyphs.get(glyph);
  if (!outline) return null;
  const slant = isSyntheticItalic(style) ? SYNTHETIC_SLANT : 0;
  const key = `${fontFaceKey(style)} ${glyph} ${size} ${slant}`;
  const known = paths.get(key);
  if (known) return known;
  const path = new Path2D();
  const x = (px: number, py: number) => px - slant * py;
  for (const c of outline.getPath(0, 0, size).commands) {
    if (c.type === 'Z') continue;
    if (c.type === 'M') {
      // All contours are closed, but the parser omits most closing commands.
      path.closePath();
      path.moveTo(x(c.x, c.y), c.y);
    } else if (c.type === 'L') path.lineTo(x(c.x, c.y), c.y);
    else if (c.type === 'Q') path.quadraticCurveTo(x(c.x1, c.y1), c.y1, x(c.x, c.y), c.y);
    else path.bezierCurveTo(x(c.x1, c.y1), c.y1, x(c.x2, c.y2), c.y2, x(c.x, c.y), c.y);
  }
  path.closePath();
  if (paths.size > 4000) paths.clear();
  paths.set(key, path);
  return path;
}
