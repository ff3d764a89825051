import type { ArtboardCompanion } from '../../core/document/artboard-companions';
import type { Document } from '../../core/document/document';
import { docPerspectiveGrid, hasStoredGrid } from './document-grid';
import { movedGrid } from './perspective-grid';
import { isPerspectiveAttachment } from './perspective-group';
import { releaseWithPerspective } from './release-perspective';
import { storeGrid } from './store-grid';

/** Has the grid move with the artboard that its ground point is on, and with the grid all art in perspective. */
export const gridOnArtboard: ArtboardCompanion = (doc, index) => {
  const grid = docPerspectiveGrid(doc);
  const { ox, oy } = grid;
  const under = doc.artboards.findLastIndex(
    ({ x, y, w, h }) => ox >= x && ox <= x + w && oy >= y && oy <= y + h,
  );
  // A grid that isn't stored yet stands on the first artboard by itself.
  const moves = under === index && hasStoredGrid(doc);
  return (dx, dy) => {
    if (moves) storeGrid(doc, movedGrid(grid, dx, dy));
  };
};

/** Makes plain art of copies for another artboard, where the document's grid would show something else. */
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
