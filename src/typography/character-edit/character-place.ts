import type { DocumentView } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { applyMatrix, invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { layoutText } from '../../engines/type/layout/layout';
import type { PlacedGlyph, TextLayout } from '../../engines/type/layout/layout-types';
import { scaledFontMetrics } from '../../engines/type/layout/measure-text';
import { placedCharacters } from '../../engines/type/layout/placed-glyphs';
import { storyFrames } from '../../type/stories/story-frames';

/** One character of a story where it stands now. */
export interface CharacterPlace {
  frame: TextNode;
  layout: TextLayout;
  glyph: PlacedGlyph;
}

/** The rectangle of a character: its corners from the upper left one clockwise, in document points. */
export interface CharacterBox extends GlyphBox {
  corners: [Point, Point, Point, Point];
  /** From the glyph's own space to the document. */
  matrix: Matrix;
}

interface GlyphBox {
  width: number;
  top: number;
  bottom: number;
}

/** The glyph that shows a character, which may stand for its neighbours too; null for what shows none. */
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

/** The next character of a story that shows something, or the one before. */
export function neighbourCharacter(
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

/** Whether a line begins with the character: kerning doesn't move it there. */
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

/** The glyph of a frame that is nearest to a point in the frame's own space. */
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

/** In the glyph's own space, whose origin is the start of its baseline. */
function glyphBox({ chars }: TextLayout, { i, style, size, w }: PlacedGlyph): GlyphBox {
  const { ascent, descent } = scaledFontMetrics(style);
  const scale = size / style.fontSize;
  // Down a column every upright letter takes its height, however narrow it is.
  const width = chars.vertical ? (100 * chars.gw[i]) / (style.horizontalScale || 100) : w;
  return { width: Math.max(0.001, width), top: -ascent * scale, bottom: descent * scale };
}
