import { geometricBounds } from '../bounds/node-bounds';
import type { TransformHook } from '../bounds/transform-hooks';
import { transformPaint } from '../bounds/transform-paint';
import { hasAppearance, mapAppearancePaints } from '../document/appearance';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { matrixScaleFactor } from '../geometry/matrix';
import { expandLiveToNodes, replaceNode } from './expand-live';
import { generateAppearance } from './generate-appearance';
import { generateAs, type LiveResult } from './generate-live';
import type { LiveKind } from './live-kinds';

/** Nodes that are drawn from a stack. Layers are drawn from theirs too, but never count as live objects. */
export const appearanceKind: LiveKind = {
  bounds: 'source',
  test: node => node.type !== 'layer' && hasAppearance(node),
  generate: generateAppearance,
  expand: expandAppearance,
};

const appearanceOfAny = { key: 'appearance', ...appearanceKind };

/** The artwork of a node's stack; for layers as well. */
export function appearanceExpansion(doc: DocumentView, node: Node): LiveResult {
  return generateAs(appearanceOfAny, doc, node);
}

/** Puts a group with one object for each item in the place of a node. */
function expandAppearance(doc: Document, node: Node): Node {
  const { root, nodes } = expandLiveToNodes(doc, node);
  const plain = nodes.map(each => {
    const { appearanceItem: _, ...rest } = each;
    // The contents of a group knock out by themselves.
    if (each.id === root && node.type === 'group') delete rest.knockout;
    return rest as Node;
  });
  return replaceNode(doc, node, { root, nodes: plain });
}

/** Keeps the paints of a stack on their node when it is transformed. */
export const transformAppearancePaints: TransformHook = (node, matrix, options, doc) => {
  if (!hasAppearance(node)) return null;
  const bounds = () => geometricBounds(doc, node);
  const repainted = mapAppearancePaints(node, paint => transformPaint(paint, matrix, bounds, options));
  const factor = options.scaleStrokes ? matrixScaleFactor(matrix) : 1;
  const items = repainted ?? node.appearance!;
  if (factor === 1 || !items.some(hasOwnWidth)) return repainted && { appearance: repainted };
  return {
    appearance: items.map(item =>
      hasOwnWidth(item) ? { ...item, strokeWidth: item.strokeWidth! * factor } : item,
    ),
  };
};

function hasOwnWidth(item: NonNullable<Node['appearance']>[number]): boolean {
  return item.type === 'stroke' && !item.base && (item.strokeWidth ?? 0) > 0 && !!item.stroke;
}
