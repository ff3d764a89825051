import { transformAnchors } from '../../core/geometry/curves';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import type { ParsedFont, ParsedGlyph } from '../fonts/parsed-font';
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
  let known = shapes.get(font);
  if (!known) shapes.set(font, (known = new Map()));
  const key = typeof glyph === 'string' ? glyph : glyph.index;
  let shape = known.get(key);
  if (!shape) known.set(key, (shape = readShape(font, glyph)));
  return shape;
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

/** The outline at its place. */
export function placedContours({ shape, m }: PlacedShape): Subpath[] {
  const contours = shape?.contours ?? [];
  return contours.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, m), closed }));
}
