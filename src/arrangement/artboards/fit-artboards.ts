import { geometricBounds, wholeBounds } from '../../core/bounds/node-bounds';
import { roundedOut } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { removeObjects } from '../../editing/operations/selected-objects';
import { artboardArtwork, topLevelArtwork } from './artboard-artwork';
import { addArtboard, updateArtboard } from './artboard-list';
import { isPlainRectangle } from './plain-rectangle';

/** Gives an artboard the bounds of its artwork, a single one those of all artwork. Answers false without any. */
export function fitArtboardToArtwork(doc: Document, index: number): boolean {
  const isOnly = doc.artboards.length === 1;
  const artwork = isOnly ? topLevelArtwork(doc).map(({ id }) => id) : artboardArtwork(doc, index);
  return fitArtboardToSelection(
    doc,
    index,
    artwork.filter(id => !doc.isHidden(id)),
  );
}

/** Gives an artboard the bounds of objects, strokes and effects included. Answers false for what has no area. */
export function fitArtboardToSelection(doc: Document, index: number, ids: readonly string[]): boolean {
  const bounds = wholeBounds(doc, ids);
  if (!bounds?.w || !bounds.h) return false;
  updateArtboard(doc, index, doc.root.units === 'px' ? roundedOut(bounds) : bounds);
  return true;
}

/** Makes artboards of upright rectangles, which they replace, and answers their indexes. */
export function convertToArtboards(editor: Editor, ids: Iterable<string>): number[] {
  const { doc } = editor;
  const rectangles = doc.sortByPaintOrder(ids).flatMap(id => {
    const node = doc.get(id);
    const bounds = node && isPlainRectangle(node) && geometricBounds(doc, node);
    return bounds && bounds.w > 0 && bounds.h > 0 ? { id, name: node.name, bounds } : [];
  });
  const added = rectangles.map(({ name, bounds }) => addArtboard(doc, bounds, name ? { name } : {}));
  removeObjects(
    editor,
    rectangles.map(({ id }) => id),
  );
  return added;
}
