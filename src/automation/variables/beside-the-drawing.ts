import type { Document } from '../../core/document/document';
import { artworkElsewhere, type DocumentView, shownNodes } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import { editedArt } from '../../engines/paint/pattern-definitions';

/** The records that variables fill in opacity masks and in the tiles of patterns. */
export function boundBesideDrawing(doc: DocumentView): Node[] {
  // A tile may have the ids of what it was made of.
  return shownNodes(doc).filter(node => node.bindings && doc.get(node.id) !== node);
}

/**
 * Fills the objects that nobody can select where they stand: those in opacity masks and in the tiles of patterns, such as
 * the number of a ticket in its ground. `fill` is called with each that variables fill, and the document that holds it.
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

/** Has a piece of a document know the pictures of all of it, and hand on those that it gets. */
function withPictures({ assets }: Document, change: (piece: Document) => void) {
  return (piece: Document): void => {
    for (const [id, asset] of assets) piece.assets.set(id, asset);
    change(piece);
    for (const [id, asset] of piece.assets) if (!assets.has(id)) assets.set(id, asset);
  };
}
