/*
 * Lists and changes the paints inside the brushes stored on the root node. Both operations walk
 * the artwork through repainted() and withPaints(), which hand each fill and stroke to a callback.
 * Unchanged objects keep their identity at every level, and change() relies on this to tell
 * whether anything needs storing.
 */
import type { Paint } from '../core/document/paint-types';
import type { Brush, BrushArt, PatternTiles, StyledItem } from '../engines/brushes/brush';
import type { KeptPaints, PaintChange } from '../engines/paint/node-paints';
import { linkedSwatchIds } from '../engines/paint/swatch-uses';

/** Updates global swatches in the artwork of brushes. */
export const BRUSH_PAINTS: KeptPaints = {
  paints(node) {
    const linked: Paint[] = [];
    // Colors of brush artwork only count as used where a stroke has painted them.
    const collect: PaintChange = paint => {
      if (linkedSwatchIds(paint).length) linked.push(paint);
      return paint;
    };
    // The collector returns every paint as it is, so no brush is copied and the result can be
    // dropped.
    if (node.type === 'root') for (const brush of node.brushes ?? []) repainted(brush, collect);
    return linked;
  },
  change(node, change) {
    if (node.type !== 'root' || !node.brushes) return null;
    const brushes = node.brushes.map(brush => repainted(brush, change));
    // Null reports no change. If one of three brushes changes, the new list still shares the other
    // two.
    return brushes.some((brush, i) => brush !== node.brushes![i]) ? { brushes } : null;
  },
};

function repainted(brush: Brush, change: PaintChange): Brush {
  if (brush.type === 'pattern') {
    const tiles = Object.entries(brush.tiles).map(([place, tile]) => [
      place,
      tile === 'auto' ? tile : withPaints(tile, change),
    ]);
    const isSame = tiles.every(([place, tile]) => tile === brush.tiles[place as keyof PatternTiles]);
    return isSame ? brush : { ...brush, tiles: Object.fromEntries(tiles) };
  }
  if (brush.type !== 'art' && brush.type !== 'scatter') return brush;
  const art = withPaints(brush.art, change);
  return art === brush.art ? brush : { ...brush, art };
}

function withPaints(art: BrushArt | null, change: PaintChange): BrushArt | null {
  if (!art) return art;
  const items = art.items.map((item): StyledItem => {
    // A missing fill or stroke stays as it is without a call to the callback.
    const fill = item.fill && change(item.fill, 'fill');
    const stroke = item.stroke && change(item.stroke, 'stroke');
    return fill === item.fill && stroke === item.stroke ? item : { ...item, fill, stroke };
  });
  return items.some((item, i) => item !== art.items[i]) ? { ...art, items } : art;
}
