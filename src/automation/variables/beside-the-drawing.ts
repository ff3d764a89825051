import type { Document } from '../../core/document/document';
import { artworkElsewhere, type DocumentView, shownNodes } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import { editedArt } from '../../engines/paint/pattern-definitions';

/** Returns the bound nodes in opacity masks and pattern tiles. */
export function boundBesideDrawing(doc: DocumentView): Node[] {
  // Nodes in a tile may have the same ids as the objects that it was made from.
  return shownNodes(doc).filter(node => node.bindings && doc.get(node.id) !== node);
}

/**
 * Calls `fill` for each bound node in opacity masks and pattern tiles, with the document that contains it.
 * These nodes can't be selected in the drawing, but may show variables, such as a ticket's number in its
 * background.
 */
export function fillBesideDrawing(doc: Document, fill: (piece: Document, node: Node) => void): void {
  if (!boundBesideDrawing(doc).length) return;
  const fillPiece = (piece: Document): void => {
    for (const node of [...piece.nodes.values()]) if (node.bindings) fill(piece, node);
    fillMasks(piece, fillPiece);
  };
  fillMasks(doc, fillPiece);
  for (const place of artworkElsewhere) place.edit(doc, withPictures(doc, fillPiece));
}

function fillMasks(doc: Document, fillPiece: (piece: Document) => void): void {
  const patches = new Map<string, NodePatch>();
  for (const { id, opacityMask } of doc.nodes.values()) {
    if (!opacityMask) continue;
    const { root, nodes } = opacityMask.art;
    const before = { roots: [root], nodes };
    const art = editedArt(doc, before, withPictures(doc, fillPiece));
    if (art !== before) patches.set(id, { opacityMask: { ...opacityMask, art: { root, nodes: art.nodes } } });
  }
  if (patches.size) doc.updateAll(patches);
}

/** Wraps `change` so that the partial document shares the pictures of the whole one. */
function withPictures({ assets }: Document, change: (piece: Document) => void) {
  return (piece: Document): void => {
    for (const [id, asset] of assets) piece.assets.set(id, asset);
    change(piece);
    for (const [id, asset] of piece.assets) if (!assets.has(id)) assets.set(id, asset);
  };
}
