import { geometricBounds, wholeBounds } from '../../core/bounds/node-bounds';
import { roundedOut } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { removeObjects } from '../../editing/operations/selected-objects';
import { artboardArtwork, topLevelArtwork } from './artboard-artwork';
import { addArtboard, updateArtboard } from './artboard-list';
import { isPlainRectangle } from './plain-rectangle';

/**
 * Resizes an artboard to the bounds of its artwork, or of all artwork if it is the only artboard. Returns
 * false without artwork.
 */
export function fitArtboardToArtwork(doc: Document, index: number): boolean {
  const isOnly = doc.artboards.length === 1;
  const artwork = isOnly ? topLevelArtwork(doc).map(({ id }) => id) : artboardArtwork(doc, index);
  return fitArtboardToSelection(
    doc,
    index,
    artwork.filter(id => !doc.isHidden(id)),
  );
}

/**
 * Resizes an artboard to the bounds of objects, including strokes and effects. Returns false if the bounds
 * have no area.
 */
export function fitArtboardToSelection(doc: Document, index: number, ids: readonly string[]): boolean {
  const bounds = wholeBounds(doc, ids);
  if (!bounds?.w || !bounds.h) return false;
  updateArtboard(doc, index, doc.root.units === 'px' ? roundedOut(bounds) : bounds);
  return true;
}

/** Replaces rectangles with artboards and returns their indexes. */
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
