import type { ClusterGlyph, OutlineFont } from '../../engines/type/fonts/outline-font';
import { transformAnchors } from '../geometry/curves';
import type { Matrix, Subpath } from '../geometry/types';
import { glyphCommandsToSubpaths } from './glyph-contours';

/** The glyphs that an outline shows, at their places. */
export interface GlyphSource {
  font: OutlineFont;
  glyphs: readonly ClusterGlyph[];
}

/**
 * The outline of a glyph, or of several that show characters together, at a size of 1, upright, its baseline starting at
 * 0, 0. Equal glyphs of a font share one.
 */
export interface GlyphShape {
  contours: readonly Subpath[];
  /** How far the pen goes on. */
  advance: number;
  /** Absent for what comes from no font. */
  source?: GlyphSource;
}

/** A shape at its place. */
export interface PlacedShape {
  /** Null for a character that no font has an outline for. */
  shape: GlyphShape | null;
  /** From the space of the shape to the document. */
  m: Matrix;
}

const shapes = new WeakMap<OutlineFont, Map<string, GlyphShape>>();

/** The shape of glyphs that stand together, such as a letter and its accents. */
export function glyphShape(font: OutlineFont, glyphs: readonly ClusterGlyph[]): GlyphShape {
  let known = shapes.get(font);
  if (!known) shapes.set(font, (known = new Map()));
  const key = glyphs.map(({ id, x, y }) => (x || y ? `${id} ${x} ${y}` : id)).join();
  let shape = known.get(key);
  if (!shape) known.set(key, (shape = readShape(font, glyphs)));
  return shape;
}

function readShape(font: OutlineFont, glyphs: readonly ClusterGlyph[]): GlyphShape {
  return {
    contours: glyphs.flatMap(({ id, x, y }) => glyphCommandsToSubpaths(font.outline(id), [1, 0, 0, 1, x, y])),
    advance: Math.max(0, ...glyphs.map(({ id, x }) => x + font.advance(id))),
    source: { font, glyphs },
  };
}

/** The outline at its place. */
export function placedContours({ shape, m }: PlacedShape): Subpath[] {
  const contours = shape?.contours ?? [];
  return contours.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, m), closed }));
}
