import { companionsOf } from '../../core/document/artboard-companions';
import { artboardGap, LEAST_ARTBOARD_GAP } from '../../core/document/artboard-gap';
import type { Document } from '../../core/document/document';
import type { Rect } from '../../core/geometry/types';
import { artworkByArtboard } from './artboard-artwork';
import { moveArtwork } from './artboard-list';

/** A grid with rows or columns of a given length, or a single row or column. */
export type Arrangement = 'gridRow' | 'gridColumn' | 'row' | 'column';

export interface RearrangeOptions {
  layout?: Arrangement;
  /** The number of artboards per row, or per column for `gridColumn`. */
  columns?: number;
  spacing?: number;
  /** Whether the layout goes from right to left. */
  rtl?: boolean;
  moveArtwork?: boolean;
}

/** Rearranges all artboards, starting at their top left corner. Must run inside a transaction. */
export function rearrangeArtboards(doc: Document, options: RearrangeOptions): Rect[] {
  const { artboards } = doc;
  const artwork = (options.moveArtwork ?? true) ? artworkByArtboard(doc) : [];
  const companions = artwork.map((_, i) => companionsOf(doc, i));
  const places = arrangedPlaces(artboards, { spacing: artboardGap(doc.root), ...options });
  doc.updateRoot({ artboards: artboards.map((board, i) => ({ ...board, x: places[i].x, y: places[i].y })) });
  for (const [i, ids] of artwork.entries()) {
    const [dx, dy] = [places[i].x - artboards[i].x, places[i].y - artboards[i].y];
    moveArtwork(doc, ids, dx, dy);
    companions[i](dx, dy);
  }
  return places;
}

/** Returns the new positions of artboards. */
export function arrangedPlaces(artboards: readonly Rect[], options: RearrangeOptions): Rect[] {
  const { layout = 'gridRow', columns = 2, spacing = LEAST_ARTBOARD_GAP, rtl = false } = options;
  const isSingle = layout === 'row' || layout === 'column';
  const length = isSingle ? artboards.length : Math.max(1, Math.round(columns));
  const lines: Rect[][] = [];
  for (let i = 0; i < artboards.length; i += length) lines.push(artboards.slice(i, i + length));
  const origin = {
    x: Math.min(...artboards.map(({ x }) => x)),
    y: Math.min(...artboards.map(({ y }) => y)),
  };

  if (layout === 'row' || layout === 'gridRow') {
    const tops = inTurn(
      lines.map(row => Math.max(...row.map(({ h }) => h))),
      origin.y,
      spacing,
    );
    return lines.flatMap((row, i) => {
      const lefts = inTurn(
        row.map(({ w }) => w),
        origin.x,
        spacing,
        rtl,
      );
      return row.map(({ w, h }, k) => ({ x: lefts[k], y: tops[i], w, h }));
    });
  }
  const lefts = inTurn(
    lines.map(column => Math.max(...column.map(({ w }) => w))),
    origin.x,
    spacing,
    rtl,
  );
  return lines.flatMap((column, i) => {
    const tops = inTurn(
      column.map(({ h }) => h),
      origin.y,
      spacing,
    );
    return column.map(({ w, h }, k) => ({ x: lefts[i], y: tops[k], w, h }));
  });
}

/**
 * Returns the start positions of consecutive items with the given sizes. With `backwards`, the order is
 * reversed.
 */
function inTurn(sizes: readonly number[], start: number, spacing: number, backwards = false): number[] {
  if (backwards) return inTurn(sizes.toReversed(), start, spacing).reverse();
  let next = start;
  return sizes.map(size => {
    const place = next;
    next += size + spacing;
    return place;
  });
}
