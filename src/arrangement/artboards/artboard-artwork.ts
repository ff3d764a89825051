import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { objectsIn } from '../../editing/operations/layer-objects';

/** A line or a point has no area, and what only touches an artboard shares none with it; both still count. */
const LEAST_SIDE = 1e-6;
const LEAST_AREA = 1e-9;

/** What artboards take along: the objects right below the layers. A lock is against the hand, not against the page. */
export function topLevelArtwork(doc: DocumentView): Node[] {
  return objectsIn(doc, doc.root);
}

/** The ids of the artwork that belongs to an artboard: each object belongs to the one that it overlaps most. */
export function artboardArtwork(
  doc: DocumentView,
  index: number,
  artboards: readonly Rect[] = doc.artboards,
): string[] {
  const board = artboards[index];
  if (!board) return [];
  return topLevelArtwork(doc)
    .filter(node => {
      const bounds = sharedBounds(doc, node, 'geometric');
      return bounds && sharedArea(bounds, board) > 0 && artboardUnder(bounds, artboards) === index;
    })
    .map(({ id }) => id);
}

/** The artwork of every artboard, in their order. What overlaps none is in no list. */
export function artworkByArtboard(doc: DocumentView, artboards: readonly Rect[] = doc.artboards): string[][] {
  const lists: string[][] = artboards.map(() => []);
  for (const node of topLevelArtwork(doc)) {
    const bounds = sharedBounds(doc, node, 'geometric');
    if (bounds) lists[artboardUnder(bounds, artboards)]?.push(node.id);
  }
  return lists;
}

/** The artboard that a box overlaps most, of equal ones the last; −1 for none. */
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
