import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { TextNode } from '../../core/document/node';
import { applyMatrix } from '../../core/geometry/matrix';
import type { SnapPointProvider } from '../../tools/base/snap-points';
import { isWordSpace } from '../../type/engine/characters';
import { layoutText } from '../../type/engine/layout';
import type { TextLayout, TextLine } from '../../type/engine/layout-types';
import { scaledFontMetrics } from '../../type/engine/measure-text';

/** No further text is looked at once it has given so many points. */
const ENOUGH_POINTS = 4000;
const MOST_PLACES_IN_LINE = 40;

/** The lines that letters stand between, as distances down from the baseline. */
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

/** Has what is dragged snap to the letters of horizontal text, where words begin and lines end. */
export const snapToGlyphs: SnapPointProvider = (editor, points, { exclude, visible }) => {
  const { doc, viewOptions } = editor;
  if (viewOptions.snapGlyph === false || !viewOptions.alignmentGuides) return;
  const before = points.length;
  for (const node of doc.leaves()) {
    if (points.length - before >= ENOUGH_POINTS) return;
    if (node.type !== 'text' || node.kind === 'path' || node.vertical) continue;
    if (isExcluded(node) || doc.isHidden(node.id)) continue;
    const bounds = sharedBounds(doc, node, 'geometric');
    if (!bounds || !rectsIntersect(bounds, visible)) continue;
    const layout = layoutText(node);
    for (const line of layout.lines) {
      if (line.contentEnd <= line.start) continue;
      const metrics = scaledFontMetrics(layout.chars.sty[line.start]);
      const places = wordPlaces(layout, line);
      for (const { label, below } of GLYPH_SNAP_LINES) {
        const y = line.y + below(metrics);
        for (const x of places) points.push({ ...applyMatrix(node.transform, x, y), kind: 'glyph', label });
      }
    }
  }

  function isExcluded(node: TextNode): boolean {
    for (let id: string | null | undefined = node.id; id; id = doc.get(id)?.parent)
      if (exclude.has(id)) return true;
    return false;
  }
};

/** Where a line and its words begin, and where it ends. */
function wordPlaces({ text }: TextLayout, { start, contentEnd, xs }: TextLine): number[] {
  const places = [xs[0], xs[contentEnd - start]];
  for (let i = start + 1; i < contentEnd && places.length < MOST_PLACES_IN_LINE; i++)
    if (isWordSpace(text[i - 1]) && !isWordSpace(text[i])) places.push(xs[i - start]);
  return places;
}
