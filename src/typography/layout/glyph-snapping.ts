/*
 * Offers snap points on the letters of visible horizontal text. The provider walks the document,
 * picks the text nodes that qualify and lays each one out. Every line with content then gives a
 * point for each combination of a horizontal place from `wordPlaces` and a height from
 * `GLYPH_SNAP_LINES`. Points are added to the array of the caller.
 */
import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { TextNode } from '../../core/document/node';
import { applyMatrix } from '../../core/geometry/matrix';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import type { SnapPoint, SnapPointProvider } from '../../editing/gestures/snap-points';
import { isWordSpace } from '../../engines/type/layout/characters';
import { layoutText } from '../../engines/type/layout/layout';
import type { TextLayout, TextLine } from '../../engines/type/layout/layout-types';
import { scaledFontMetrics } from '../../engines/type/layout/measure-text';

/** The number of snap points after which no further text is searched. */
const ENOUGH_POINTS = 4000;
/**
 * Includes the start and end of the line, which leaves room for 38 word starts.
 */
const MOST_PLACES_IN_LINE = 40;

/** The horizontal lines of type, as distances below the baseline. */
const GLYPH_SNAP_LINES = [
  { label: 'baseline', below: () => 0 },
  { label: 'x-height', below: ({ xHeight }) => -xHeight },
  { label: 'cap height', below: ({ capHeight }) => -capHeight },
  { label: 'ascender', below: ({ ascent }) => -ascent },
  { label: 'descender', below: ({ descent }) => descent },
] as const satisfies readonly {
  label: string;
  below: (metrics: ReturnType<typeof scaledFontMetrics>) => number;
}[];

/** Lets dragged objects snap to horizontal text, at the start of words and the end of lines. */
export const snapToGlyphs: SnapPointProvider = (editor, points, { exclude, visible }) => {
  const { doc, viewOptions } = editor;
  // An unset `snapGlyph` counts as on; only false turns it off.
  if (viewOptions.snapGlyph === false || !viewOptions.alignmentGuides) return;
  // Counts from the points already in the array, so those of other providers don't use up the
  // limit. It is checked between nodes, so the last text can exceed it.
  const enough = points.length + ENOUGH_POINTS;
  doc.walk(node => {
    if (node.hidden || exclude.has(node.id) || points.length >= enough) return false;
    if (node.type === 'group') return !liveGeneratorOf(node)?.ownSpace;
    if (node.type !== 'text') return node.type === 'layer';
    // Type on a path and vertical type have no straight horizontal lines to snap to.
    const bounds = node.kind === 'path' || node.vertical ? null : sharedBounds(doc, node, 'geometric');
    if (bounds && rectsIntersect(bounds, visible)) addLetterPoints(points, node);
    return false;
  });
};

function addLetterPoints(points: SnapPoint[], node: TextNode): void {
  const layout = layoutText(node);
  for (const line of layout.lines) {
    // An empty line has no character whose style could supply the metrics.
    if (line.contentEnd <= line.start) continue;
    // The first character sets the heights for the whole line, even if later ones have another
    // size.
    const metrics = scaledFontMetrics(layout.chars.sty[line.start]);
    const places = wordPlaces(layout, line);
    for (const { label, below } of GLYPH_SNAP_LINES) {
      const y = line.y + below(metrics);
      // The layout is in the text's own coordinates, so the transform of the node is applied to
      // each point.
      for (const x of places) points.push({ ...applyMatrix(node.transform, x, y), kind: 'glyph', label });
    }
  }
}

/** Returns the horizontal positions of a line's start, word starts and end. */
function wordPlaces({ text }: TextLayout, { start, contentEnd, xs }: TextLine): number[] {
  // `xs` is indexed from the start of the line, whereas `text` is indexed from the start of the
  // whole text. The end is added early so that the limit can't cut it off. For "Oat  rye" the
  // result is `xs[0]`, `xs[8]`, `xs[5]`, so the places aren't sorted.
  const places = [xs[0], xs[contentEnd - start]];
  for (let i = start + 1; i < contentEnd && places.length < MOST_PLACES_IN_LINE; i++)
    if (isWordSpace(text[i - 1]) && !isWordSpace(text[i])) places.push(xs[i - start]);
  return places;
}
