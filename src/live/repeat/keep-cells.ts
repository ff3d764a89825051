import type { Document } from '../../core/document/document';
import type { Rect } from '../../core/geometry/types';
import { gridLayout } from './repeat-geometry';
import { isRepeat } from './repeat-options';

/**
 * Changes nodes that look the same afterwards but measure otherwise, as texts do that become outlines. Cells of grid
 * repeats are as large as what they hold: they keep their box, so that the copies stay in place.
 */
export function keepCells(doc: Document, ids: readonly string[], change: () => void): void {
  const cells = new Map<string, Rect>();
  for (const id of ids)
    for (let node = doc.parentOf(id); node; node = doc.parentOf(node.id)) {
      const layout = isRepeat(node) && node.live.mode === 'grid' && gridLayout(doc, node);
      if (layout) cells.set(node.id, layout.tile);
    }
  change();
  for (const [id, { x, y, w, h }] of cells) {
    const node = doc.get(id);
    if (!isRepeat(node)) continue;
    const held = gridLayout(doc, { ...node, live: { ...node.live, cellMargins: undefined } })?.tile;
    if (!held) continue;
    const cellMargins = [held.x - x, held.y - y, x + w - held.x - held.w, y + h - held.y - held.h];
    if (cellMargins.some(margin => Math.abs(margin) > UNSEEN))
      doc.update(id, { live: { ...node.live, cellMargins } });
  }
}

/** In points. */
const UNSEEN = 1e-6;
