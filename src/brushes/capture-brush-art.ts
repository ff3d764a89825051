import { isPathOrCompound } from '../core/document/appearance';
import type { DocumentView } from '../core/document/document-view';
import type { Node, StyleFields } from '../core/document/node';
import { generateLive } from '../core/live/generate-live';
import { isLiveNode } from '../core/live/live-kinds';
import { effectSubpaths, groupSubpathsByPaint } from '../core/live/path-effects';
import { brushArtBounds } from './generators/brush-art';
import type { BrushArt, StyledItem } from './model/brush';

const KEPT = ['strokeWidth', 'strokeCap', 'strokeJoin', 'miterLimit'] as const;

/** Artwork for a brush, made of what nodes show. `skipped` counts what can't be part of one, such as type and images. */
export function captureBrushArt(
  doc: DocumentView,
  nodes: readonly (Node | null | undefined)[],
): { art: BrushArt | null; skipped: number } {
  const items: StyledItem[] = [];
  let skipped = 0;

  const visit = (view: DocumentView, node: Node | null | undefined, alpha: number) => {
    if (!node || node.hidden) return;
    const opacity = alpha * (node.opacity ?? 1);
    if (isLiveNode(node)) {
      const { items: artwork, vdoc } = generateLive(view, node);
      for (const item of artwork) visit(vdoc ?? view, item, opacity);
    } else if (node.type === 'group') {
      // The last child of a clip group shows nothing.
      const children = node.clip ? node.children.slice(0, -1) : node.children;
      for (const id of children) visit(view, view.get(id), opacity);
    } else if (isPathOrCompound(node)) items.push(...styledItems(view, node, opacity));
    else skipped++;
  };
  for (const node of nodes) visit(doc, node, 1);
  return { art: items.length ? { items, bounds: brushArtBounds(items) } : null, skipped };
}

function styledItems(doc: DocumentView, node: Node, opacity: number): StyledItem[] {
  const subpaths = effectSubpaths(doc, node).filter(({ anchors }) => anchors.length > 1);
  const parts = groupSubpathsByPaint(node, subpaths) ?? [{ style: {}, subpaths }];
  return parts.flatMap(part => {
    const style: Partial<StyleFields> = { ...node, ...part.style };
    const { fill = null, stroke = null, strokeWidth = 0 } = style;
    if (!part.subpaths.length || !(fill || (stroke && strokeWidth > 0))) return [];
    const item: StyledItem = {
      subpaths: part.subpaths.map(({ anchors, closed }) => ({ anchors, closed })),
      fill,
      stroke,
      opacity,
    };
    for (const key of KEPT) if (style[key] !== undefined) Object.assign(item, { [key]: style[key] });
    if (node.type === 'compound') item.fillRule = node.fillRule;
    return item;
  });
}
