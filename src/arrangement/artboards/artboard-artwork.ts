import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { objectsIn } from '../../editing/operations/layer-objects';

/**
 * The minimum size and shared area, so that lines, points and objects that only touch an artboard count too.
 */
const LEAST_SIDE = 1e-6;
const LEAST_AREA = 1e-9;

/** Returns the objects directly on the layers, which move with artboards. Locked ones are included. */
export function topLevelArtwork(doc: DocumentView): Node[] {
  return objectsIn(doc, doc.root);
}

/** Returns the ids of an artboard's artwork. Each object belongs to the artboard that it overlaps most. */
export function artboardArtwork(doc: DocumentView, index: number): string[] {
  const { artboards } = doc;
  const board = artboards[index];
  if (!board) return [];
  return topLevelArtwork(doc)
    .filter(node => {
      const bounds = sharedBounds(doc, node, 'geometric');
      return bounds && sharedArea(bounds, board) > 0 && artboardUnder(bounds, artboards) === index;
    })
    .map(({ id }) => id);
}

/** Returns the artwork of each artboard. Objects outside all artboards are left out. */
export function artworkByArtboard(doc: DocumentView): string[][] {
  const { artboards } = doc;
  const lists: string[][] = artboards.map(() => []);
  for (const node of topLevelArtwork(doc)) {
    const bounds = sharedBounds(doc, node, 'geometric');
    if (bounds) lists[artboardUnder(bounds, artboards)]?.push(node.id);
  }
  return lists;
}

/**
 * Returns the index of the artboard that a rectangle overlaps most, the last one if several are equal, or −1
 * for none.
 */
export function artboardUnder(bounds: Rect, artboards: readonly Rect[]): number {
  let found = -1;
  let most = 0;
  for (const [i, board] of artboards.entries()) {
    const area = sharedArea(bounds, board);
    if (!area || area < most) continue;
    most = area;
    found = i;
  }
  return found;
}

function sharedArea(bounds: Rect, board: Rect): number {
  const right = bounds.x + Math.max(bounds.w, LEAST_SIDE);
  const w = Math.min(right, board.x + board.w) - Math.max(bounds.x, board.x);
  if (w < 0) return 0;
  const bottom = bounds.y + Math.max(bounds.h, LEAST_SIDE);
  const h = Math.min(bottom, board.y + board.h) - Math.max(bounds.y, board.y);
  return h < 0 ? 0 : Math.max(w * h, LEAST_AREA);
}
