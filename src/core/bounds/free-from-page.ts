import type { Document } from '../document/document';
import { identityMatrix } from '../geometry/matrix';
import { liveGeneratorOf } from '../live/live-kinds';
import { transformNodes } from './transform-nodes';

/**
 * Makes the look of artwork independent of its position on the page, inside a transaction. Needed before it
 * is moved into a symbol or mask.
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
