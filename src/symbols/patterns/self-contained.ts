/*
 * Turns a pattern whose artwork contains symbol instances into one with plain nodes, by baking the
 * artwork against its document and collecting the result into a flat node list.
 */
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { bakeDocument } from '../../io/baked-document';
import { exportBakers } from '../../io/export-hooks';
import { patternArtDocument } from './pattern-art';
import type { PatternSwatch } from './pattern-definitions';

/** A pattern for other documents, which don't have the symbols in its artwork: what these show stands in their place. */
export function selfContainedPattern(doc: DocumentView, pattern: PatternSwatch): PatternSwatch {
  const isInstance = ({ type }: Node) => (type as string) === 'instance';
  // Returning the same object keeps caches keyed by the swatch, such as the views in
  // `patternArtDocument`, valid.
  if (!pattern.art.nodes.some(isInstance)) return pattern;
  const art = bakeDocument(patternArtDocument(doc, pattern), {
    keep: node => !isInstance(node),
    native: exportBakers.map(({ key }) => key),
  });
  const nodes: Node[] = [];
  const collect = (id: string, parent: string | null): void => {
    const node = art.get(id);
    if (!node) return;
    // Parents come before their children, and `parent` is set from the walk, so tile roots get
    // null.
    nodes.push({ ...node, parent });
    for (const child of node.children ?? []) collect(child, id);
  };
  for (const id of pattern.art.roots) collect(id, null);
  return { ...pattern, art: { roots: pattern.art.roots, nodes } };
}
