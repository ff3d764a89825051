import { UserError } from '../../base/user-error';
import { wholeBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import { asDrawn } from '../document/edited-in-place';
import { withoutInnerLayers } from '../document/inner-layers';
import type { Rect } from '../geometry/types';
import type { Editor } from './editor';

/** The exported area. With `ids`, only these nodes are drawn. */
export type ExportRegion =
  | { rect: Rect; ids?: readonly string[] }
  /** One page for each rectangle, in formats that have pages. */
  | { rects: readonly Rect[]; ids?: readonly string[] }
  /** The bounds of the selected objects, or of `ids`. */
  | { selection: true; ids?: readonly string[] }
  /** An artboard by its index, by default the active one. */
  | { artboard?: number; ids?: readonly string[] };

/**
 * Returns the rectangle of a region, and the ids of the nodes to draw if not all are drawn. In a document
 * without artboards it covers all artwork. Throws a `UserError` if there is nothing to export.
 */
export function exportRegion(editor: Editor, region: ExportRegion): { rect: Rect; ids?: readonly string[] } {
  const { doc } = editor;
  let ids: readonly string[] | undefined = region.ids;
  let rect: Rect | null | undefined;
  if ('rect' in region) rect = region.rect;
  else if ('selection' in region) {
    ids = region.ids ?? editor.topSelection();
    rect = wholeBounds(doc, ids);
    if (!rect) throw new UserError('Select artwork to export.');
  } else {
    const index = 'artboard' in region ? region.artboard : undefined;
    rect = editor.artboard(index) ?? artworkBounds(doc);
    if (!rect) throw new UserError('This document has no artboards.');
  }
  if (!rect || !(rect.w > 0 && rect.h > 0)) throw new UserError('Nothing to export.');
  return { rect, ids };
}

/** Returns the bounds of everything that exports show, or null if that is nothing. */
export function artworkBounds(doc: DocumentView): Rect | null {
  const drawing = asDrawn(doc);
  return wholeBounds(drawing, shownLayers(drawing));
}

/** Hides all sublayers that aren't printed. */
export const withoutUnprinted = withoutInnerLayers(layer => layer.print === false);

/** Returns the visible layers that are printed. */
export function printedLayers(doc: DocumentView): string[] {
  return shownLayers(doc).filter(id => {
    const layer = doc.get(id);
    return layer?.type !== 'layer' || layer.print !== false;
  });
}

/** Returns the visible layers, without templates, which are never part of the finished work. */
export function shownLayers(doc: DocumentView): string[] {
  return asDrawn(doc).root.children.filter(id => {
    const layer = doc.get(id);
    return layer && !layer.hidden && !(layer.type === 'layer' && layer.template);
  });
}
