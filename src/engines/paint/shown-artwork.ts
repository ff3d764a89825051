import { needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { nodePaints } from './node-paints';

/** What is seen of a part of a document, wherever the document keeps it. */
export interface ShownArtwork {
  /** The nodes, those in their masks, and those of the symbols and patterns that any of them shows, each once. */
  nodes: Node[];
  /** What each of these is painted with, and what the brushes that draw their strokes bring along. */
  paints: Paint[][];
}

/** Whoever counts inks, fonts or pictures means all that gets onto the page, and nothing that lies ready unused. */
export function shownArtwork(doc: Document, nodes: readonly Node[]): ShownArtwork {
  const { symbols = [], patterns = [], brushes } = needsOf(doc, nodes);
  const shown = [nodes, ...symbols.map(symbol => symbol.nodes), ...patterns.map(({ art }) => art.nodes)]
    .flat()
    .flatMap(withMask);
  const held = brushes ? [nodePaints({ ...doc.root, ...NO_STYLES, brushes })] : [];
  return { nodes: shown, paints: [...shown.map(nodePaints), ...held] };
}

/** A document lists more than it shows. */
const NO_STYLES = { graphicStyles: undefined, paraStyles: [], charStyles: [] };

function withMask(node: Node): Node[] {
  return [node, ...(node.opacityMask?.art.nodes.flatMap(withMask) ?? [])];
}
