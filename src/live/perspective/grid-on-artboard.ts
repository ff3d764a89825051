import { clamp } from '../../base/numbers';
import type { ArtboardCompanion } from '../../core/document/artboard-companions';
import type { Document } from '../../core/document/document';
import { docPerspectiveGrid, hasStoredGrid } from './document-grid';
import { movedGrid } from './perspective-grid';
import { isPerspectiveAttachment } from './perspective-group';
import { releaseWithPerspective } from './release-perspective';
import { storeGrid } from './store-grid';

/** Moves the grid and all perspective art together with the artboard nearest to the ground point. */
export const gridOnArtboard: ArtboardCompanion = (doc, index) => {
  const grid = docPerspectiveGrid(doc);
  const distances = doc.artboards.map(({ x, y, w, h }) =>
    Math.hypot(grid.ox - clamp(grid.ox, x, x + w), grid.oy - clamp(grid.oy, y, y + h)),
  );
  const under = distances.lastIndexOf(Math.min(...distances));
  // The default grid follows the first artboard anyway.
  const moves = under === index && hasStoredGrid(doc);
  return (dx, dy) => {
    if (moves) storeGrid(doc, movedGrid(grid, dx, dy));
  };
};

/** Expands perspective art in copies for another artboard, where the grid would show it differently. */
export function releaseOnArtboard(doc: Document, ids: readonly string[]): string[] {
  return ids.flatMap(id => {
    if (isPerspectiveAttachment(doc.get(id))) return releaseWithPerspective(doc, [id]);
    const inside: string[] = [];
    doc.walk(node => {
      if (!isPerspectiveAttachment(node)) return true;
      inside.push(node.id);
      return false;
    }, id);
    releaseWithPerspective(doc, inside);
    return id;
  });
}
