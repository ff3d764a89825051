import { needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { nodePaints } from './node-paints';

/** All visible artwork of a part of a document. */
export interface ShownArtwork {
  /** The distinct nodes, including those in masks and in the symbols and patterns that are used. */
  nodes: Node[];
  /** The paints of each node, and those of the brushes that are used. */
  paints: Paint[][];
}

/** Collects the visible artwork, for counting inks, fonts, and images. Skips definitions that aren't used. */
export function shownArtwork(doc: Document, nodes: readonly Node[]): ShownArtwork {
  const { symbols = [], patterns = [], brushes } = needsOf(doc, nodes);
  const shown = [nodes, ...symbols.map(symbol => symbol.nodes), ...patterns.map(({ art }) => art.nodes)]
    .flat()
    .flatMap(withMask);
  const held = brushes ? [nodePaints({ ...doc.root, ...NO_STYLES, brushes })] : [];
  return { nodes: shown, paints: [...shown.map(nodePaints), ...held] };
}

/** Removes styles from the root record, since they may not be used. */
const NO_STYLES = { graphicStyles: undefined, paraStyles: [], charStyles: [] };

function withMask(node: Node): Node[] {
  return [node, ...(node.opacityMask?.art.nodes.flatMap(withMask) ?? [])];
}
