import type { ResolvedStyle } from '../../core/document/text-types';
import { transformAnchors } from '../../core/geometry/curves';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import { horizontalScale } from '../engine/measure-text';
import type { ParsedFont, ParsedGlyph, PathCommand } from '../fonts/parsed-font';
import { substituteGlyphs } from '../fonts/substitute-glyphs';
import { glyphCommandsToSubpaths } from './glyph-contours';

/** The outline of a glyph at a size of 1, upright, its baseline starting at 0, 0. Equal glyphs of a font share one. */
export interface GlyphShape {
  contours: readonly Subpath[];
  /** How far the pen goes on. */
  advance: number;
}

/** A shape at its place. */
export interface PlacedShape {
  /** Null for a character that no font has an outline for. */
  shape: GlyphShape | null;
  /** From the space of the shape to the document. */
  m: Matrix;
}

const shapes = new WeakMap<ParsedFont, Map<number | string, GlyphShape>>();

/** The shape of one glyph of a font, or of characters that it has to draw one after the other. */
export function glyphShape(font: ParsedFont, glyph: ParsedGlyph | string): GlyphShape {
  const key = typeof glyph === 'string' ? glyph : glyph.index;
  return rememberedShape(font, key, () => readShape(font, glyph));
}

const PLAIN = { kerning: false, features: [], hinting: false };

function readShape(font: ParsedFont, glyph: ParsedGlyph | string): GlyphShape {
  const isText = typeof glyph === 'string';
  const glyphs = isText ? Array.from(glyph, character => font.charToGlyph(character)) : [glyph];
  const { commands } = isText ? font.getPath(glyph, 0, 0, 1, PLAIN) : glyph.getPath(0, 0, 1);
  const units = glyphs.reduce((sum, { advanceWidth = 0 }) => sum + advanceWidth, 0);
  return {
    contours: glyphCommandsToSubpaths(commands, IDENTITY_MATRIX),
    advance: units / (font.unitsPerEm || 1000),
  };
}

/** The shape of characters that are drawn as one, joined as browsers do it. */
export function joinedShape(font: ParsedFont, text: string, style: ResolvedStyle): GlyphShape {
  const spacing = style.tracking / 10 / horizontalScale(style);
  return rememberedShape(font, `${text} ${spacing}`, () => {
    const commands: PathCommand[] = [];
    let advance = 0;
    const attributes = { ...style, fractions: true, ligatures: !spacing, altGlyph: null };
    for (const { g } of substituteGlyphs(font, Array.from(text), attributes)) {
      const glyph = g ? font.glyphs.get(g) : undefined;
      if (!glyph) continue;
      commands.push(...glyph.getPath(advance, 0, 1).commands);
      advance += (glyph.advanceWidth ?? 0) / (font.unitsPerEm || 1000) + spacing;
    }
    return { contours: glyphCommandsToSubpaths(commands, IDENTITY_MATRIX), advance };
  });
}

function rememberedShape(font: ParsedFont, key: number | string, read: () => GlyphShape): GlyphShape {
  let known = shapes.get(font);
  if (!known) shapes.set(font, (known = new Map()));
  let shape = known.get(key);
  if (!shape) known.set(key, (shape = read()));
  return shape;
}

/** The outline at its place. */
export function placedContours({ shape, m }: PlacedShape): Subpath[] {
  const contours = shape?.contours ?? [];
  return contours.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, m), closed }));
}
