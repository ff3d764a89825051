/*
 * Turns symbol instances inside pattern artwork into plain objects by wrapping the artwork in a
 * temporary document, baking that, and flattening the result back into a node list under the same
 * root ids.
 */
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { isInstance } from '../../core/document/symbol-records';
import { PATTERN_DEFAULTS, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { bakeDocument } from '../../io/baked-document';
import { exportBakers } from '../../io/export-hooks';
import { patternArtDocument } from './pattern-art';

/** Replaces symbol instances in the artwork with plain objects: those of the given symbols, or all. */
export function withoutInstances(
  doc: DocumentView,
  art: PatternSwatch['art'],
  symbols?: ReadonlySet<string>,
): PatternSwatch['art'] {
  const isLeaving = (node: Node) => isInstance(node) && (!symbols || symbols.has(node.symbol));
  // Artwork without a matching instance comes back as the same object, with no baking.
  if (!art.nodes.some(isLeaving)) return art;
  const plain = bakeDocument(patternArtDocument(doc, { ...PATTERN_DEFAULTS, id: '', art }), {
    keep: node => !isLeaving(node),
    native: exportBakers.map(({ key }) => key),
  });
  const nodes: Node[] = [];
  const collect = (id: string, parent: string | null): void => {
    const node = plain.get(id);
    if (!node) return;
    // Lists parents before their children. Each copy gets the parent it was reached from, so roots
    // get null.
    nodes.push({ ...node, parent });
    for (const child of node.children ?? []) collect(child, id);
  };
  for (const id of art.roots) collect(id, null);
  return { roots: art.roots, nodes };
}
