import type { Document } from '../document/document';
import { identityMatrix } from '../geometry/matrix';
import { liveGeneratorOf } from '../live/live-kinds';
import { transformNodes } from './transform-nodes';

/**
 * Has artwork that leaves the drawing, for a symbol or a mask, look the same wherever it is kept and shown, whatever becomes
 * of the page. Inside a transaction.
 */
export function freeFromPage(doc: Document, ids: readonly string[]): void {
  const bound: string[] = [];
  for (const id of ids)
    doc.walk(node => {
      if (!liveGeneratorOf(node)?.dependsOnPlace) return true;
      bound.push(node.id);
      return false;
    }, id);
  transformNodes(doc, bound, identityMatrix(), { asSeen: true });
}
