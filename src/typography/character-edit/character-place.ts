import type { DocumentView } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { applyMatrix, invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { layoutText } from '../../engines/type/layout/layout';
import type { PlacedGlyph, TextLayout } from '../../engines/type/layout/layout-types';
import { scaledFontMetrics } from '../../engines/type/layout/measure-text';
import { placedCharacters } from '../../engines/type/layout/placed-glyphs';
import { storyFrames } from '../../type/stories/story-frames';

/** A character with its current frame, layout and glyph. */
export interface CharacterPlace {
  frame: TextNode;
  layout: TextLayout;
  glyph: PlacedGlyph;
}

/** The rotated rectangle of a character. Corners are clockwise from the top left, in document coordinates. */
export interface CharacterBox extends GlyphBox {
  corners: [Point, Point, Point, Point];
  /** Maps the glyph's coordinates to the document. */
  matrix: Matrix;
}

interface GlyphBox {
  width: number;
  top: number;
  bottom: number;
}

/**
 * Returns the glyph of a character, which may also represent its neighbors. Returns null for invisible
 * characters.
 */
export function placedCharacter(doc: DocumentView, storyId: string, index: number): CharacterPlace | null {
  const head = doc.get(storyId);
  if (head?.type !== 'text') return null;
  for (const frame of storyFrames(doc, head)) {
    const layout = layoutText(frame);
    const glyph = placedCharacters(layout).find(
      ({ i, ch }) => index >= i && index < i + Math.max(1, ch.length),
    );
    if (glyph) return { frame, layout, glyph };
  }
  return null;
}

/** Returns the index of the next or previous visible character of a story. */
export function neighborCharacter(
  doc: DocumentView,
  storyId: string,
  index: number,
  direction: 1 | -1,
): number | null {
  const head = doc.get(storyId);
  const places = storyFrames(doc, head?.type === 'text' ? head : null)
    .flatMap(frame => placedCharacters(layoutText(frame)))
    .map(({ i }) => i)
    .filter(i => (i - index) * direction > 0);
  return places.length ? places.reduce((a, b) => ((a - b) * direction < 0 ? a : b)) : null;
}

/** Whether a character starts a line. Kerning has no effect there. */
export function startsLine({ layout, glyph }: CharacterPlace): boolean {
  return layout.lines.some(({ start }) => start === glyph.i);
}

export function characterBox({ frame, layout, glyph }: CharacterPlace): CharacterBox {
  const { width, top, bottom } = glyphBox(layout, glyph);
  const matrix = multiplyMatrix(frame.transform, glyph.m);
  const corner = (x: number, y: number) => applyMatrix(matrix, x, y);
  const corners: CharacterBox['corners'] = [
    corner(0, top),
    corner(width, top),
    corner(width, bottom),
    corner(0, bottom),
  ];
  return { corners, matrix, width, top, bottom };
}

/** Returns the glyph closest to a point in the frame's coordinates. */
export function nearestGlyph(
  layout: TextLayout,
  x: number,
  y: number,
): { glyph: PlacedGlyph; distance: number } | null {
  let nearest: { glyph: PlacedGlyph; distance: number } | null = null;
  for (const glyph of placedCharacters(layout)) {
    const { width, top, bottom } = glyphBox(layout, glyph);
    const at = applyMatrix(invertMatrix(glyph.m), x, y);
    const distance = Math.hypot(Math.max(0, -at.x, at.x - width), Math.max(0, top - at.y, at.y - bottom));
    if (!nearest || distance < nearest.distance) nearest = { glyph, distance };
  }
  return nearest;
}

/** In glyph coordinates. The origin is the start of the baseline. */
function glyphBox({ chars }: TextLayout, { i, style, size, w }: PlacedGlyph): GlyphBox {
  const { ascent, descent } = scaledFontMetrics(style);
  const scale = size / style.fontSize;
  // In vertical text, all upright characters advance by their height.
  const width = chars.vertical ? (100 * chars.gw[i]) / (style.horizontalScale || 100) : w;
  return { width: Math.max(0.001, width), top: -ascent * scale, bottom: descent * scale };
}
