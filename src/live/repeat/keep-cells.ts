import type { Document } from '../../core/document/document';
import { type GridLayout, gridLayout } from './repeat-geometry';
import { isRepeat } from './repeat-options';

/**
 * Changes nodes that look the same afterwards but measure otherwise, as texts do that become outlines. Cells of grid
 * repeats are as large as what they hold: their copies stay in place by other gaps.
 */
export function keepCells(doc: Document, ids: readonly string[], change: () => void): void {
  const grids = new Map<string, GridLayout>();
  for (const id of ids)
    for (let node = doc.parentOf(id); node; node = doc.parentOf(node.id)) {
      const layout = isRepeat(node) && node.live.mode === 'grid' && gridLayout(doc, node);
      if (layout) grids.set(node.id, layout);
    }
  change();
  for (const [id, { cellW, cellH }] of grids) {
    const node = doc.get(id);
    const layout = isRepeat(node) && gridLayout(doc, node);
    if (!layout) continue;
    const hSpacing = layout.options.hSpacing + cellW - layout.cellW;
    const vSpacing = layout.options.vSpacing + cellH - layout.cellH;
    doc.update(id, { live: { ...node.live, hSpacing, vSpacing } });
  }
}
