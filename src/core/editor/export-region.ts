import { UserError } from '../../base/user-error';
import { wholeBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import { asDrawn } from '../document/edited-in-place';
import { withoutInnerLayers } from '../document/inner-layers';
import type { Rect } from '../geometry/types';
import type { Editor } from './editor';

/** What is exported. With `ids` nothing but these nodes is drawn. */
export type ExportRegion =
  | { rect: Rect; ids?: readonly string[] }
  /** One page for each; for formats that have pages. */
  | { rects: readonly Rect[]; ids?: readonly string[] }
  /** The selected objects, or `ids`, as large as they are. */
  | { selection: true; ids?: readonly string[] }
  /** An artboard by its index; absent means the active one. */
  | { artboard?: number; ids?: readonly string[] };

/**
 * The rectangle that a region covers, and the nodes in it where that isn't everything. A document without artboards is
 * as large as its artwork. Fails with a message for the user when there is nothing.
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

/** The box around all that files show of a document; null when that is nothing. */
export function artworkBounds(doc: DocumentView): Rect | null {
  const drawing = asDrawn(doc);
  return wholeBounds(drawing, shownLayers(drawing));
}

/** A document without the sublayers that are marked not to be printed. */
export const withoutUnprinted = withoutInnerLayers(layer => layer.print === false);

/** The visible layers, without those that are marked not to be printed. */
export function printedLayers(doc: DocumentView): string[] {
  return shownLayers(doc).filter(id => {
    const layer = doc.get(id);
    return layer?.type !== 'layer' || layer.print !== false;
  });
}

/** The visible layers; templates are there to draw after and never part of the work. */
export function shownLayers(doc: DocumentView): string[] {
  return asDrawn(doc).root.children.filter(id => {
    const layer = doc.get(id);
    return layer && !layer.hidden && !(layer.type === 'layer' && layer.template);
  });
}
