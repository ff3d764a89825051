import { getOrMake } from '../../base/get-or-make';
import type { ClusterGlyph, OutlineFont } from '../../engines/type/fonts/outline-font';
import { transformAnchors } from '../geometry/curves';
import type { Matrix, Subpath } from '../geometry/types';
import { glyphCommandsToSubpaths } from './glyph-contours';

/** The glyphs of an outline, with their positions. */
export interface GlyphSource {
  font: OutlineFont;
  glyphs: readonly ClusterGlyph[];
}

/**
 * The outline of one or more glyphs that are shown together, at font size 1, unrotated and with the baseline
 * starting at 0, 0. Equal glyphs of a font share one shape.
 */
export interface GlyphShape {
  contours: readonly Subpath[];
  advance: number;
  /** Absent for shapes that don't come from a font. */
  source?: GlyphSource;
}

export interface PlacedShape {
  /** Null for a character without an outline in any font. */
  shape: GlyphShape | null;
  /** Maps the space of the shape to the document. */
  m: Matrix;
}

const shapes = new WeakMap<OutlineFont, Map<string, GlyphShape>>();

/** Returns the shape of glyphs that belong together, such as a letter and its accents. */
export function glyphShape(font: OutlineFont, glyphs: readonly ClusterGlyph[]): GlyphShape {
  const known = getOrMake(shapes, font, () => new Map());
  const key = glyphs.map(({ id, x, y }) => (x || y ? `${id} ${x} ${y}` : id)).join();
  return getOrMake(known, key, () => readShape(font, glyphs));
}

function readShape(font: OutlineFont, glyphs: readonly ClusterGlyph[]): GlyphShape {
  return {
    contours: glyphs.flatMap(({ id, x, y }) => glyphCommandsToSubpaths(font.outline(id), [1, 0, 0, 1, x, y])),
    advance: Math.max(0, ...glyphs.map(({ id, x }) => x + font.advance(id))),
    source: { font, glyphs },
  };
}

/** Returns the outline at its position. */
export function placedContours({ shape, m }: PlacedShape): Subpath[] {
  const contours = shape?.contours ?? [];
  return contours.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, m), closed }));
}
