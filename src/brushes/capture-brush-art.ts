/*
 * Turns nodes of a document into brush artwork without changing them. A recursive walk flattens
 * groups into one list in drawing order and passes the opacity down, and each path it meets yields
 * at most one styled item. The bounds are computed at the end from all items.
 */
import { isPathOrCompound } from '../core/document/appearance';
import { childRecords, type DocumentView } from '../core/document/document-view';
import type { Node } from '../core/document/node';
import { effectSubpaths } from '../core/live/path-effects';
import type { BrushArt, StyledItem } from '../engines/brushes/brush';
import { brushArtBounds } from '../engines/brushes/brush-art';

export interface CapturedArt {
  art: BrushArt | null;
  /** The number of objects that brushes can't contain, such as text and images. */
  skipped: number;
}

const KEPT = ['strokeWidth', 'strokeCap', 'strokeJoin', 'miterLimit', 'fillRule'] as const;

/** Creates brush artwork from the paths in the given nodes and their groups. */
export function captureBrushArt(doc: DocumentView, nodes: readonly (Node | null | undefined)[]): CapturedArt {
  const items: StyledItem[] = [];
  let skipped = 0;
  const visit = (node: Node | null | undefined, around: number): void => {
    // Missing and hidden nodes are passed over without counting as skipped.
    if (!node || node.hidden) return;
    // Groups vanish from the artwork, so their opacity is multiplied into the paths.
    const opacity = around * (node.opacity ?? 1);
    if (node.type === 'group') {
      // The last child of a clipping group is its clipping path.
      for (const child of childRecords(doc, node).slice(0, node.clip ? -1 : undefined)) visit(child, opacity);
    } else if (isPathOrCompound(node)) items.push(...styledItem(doc, node, opacity));
    else skipped++;
  };
  for (const node of nodes) visit(node, 1);
  return { art: items.length ? { items, bounds: brushArtBounds(items) } : null, skipped };
}

function styledItem(doc: DocumentView, node: Node, opacity: number): StyledItem[] {
  const subpaths = effectSubpaths(doc, node)
    .filter(({ anchors }) => anchors.length > 1)
    .map(({ anchors, closed }) => ({ anchors, closed }));
  const { fill = null, strokeWidth = 0 } = node;
  // A stroke without width paints nothing and is dropped here, so a path with neither fill nor
  // visible stroke yields no item.
  const stroke = strokeWidth > 0 ? (node.stroke ?? null) : null;
  if (!subpaths.length || !(fill || stroke)) return [];
  const item: StyledItem = { subpaths, fill, stroke, opacity };
  for (const key of KEPT) {
    const value = (node as Partial<StyledItem>)[key];
    // Copies only settings that are present, so absent ones don't become undefined keys.
    if (value !== undefined) Object.assign(item, { [key]: value });
  }
  return [item];
}
