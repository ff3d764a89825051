import { paintFollower } from '../bounds/paint-follower';
import { strokeFactor } from '../bounds/stroke-factor';
import type { TransformHook } from '../bounds/transform-hooks';
import { hasAppearance, mapAppearancePaints } from '../document/appearance';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import { scaledEffects } from '../document/effect-lengths';
import type { AppearanceItem, Node } from '../document/node';
import { expandLiveToNodes, replaceNode } from './expand-live';
import { generateAppearance } from './generate-appearance';
import { generateAs, type LiveResult } from './generate-live';
import type { LiveKind } from './live-kinds';

/**
 * Nodes that are drawn from an appearance stack. Layers can have one, too, but never count as live objects.
 */
export const appearanceKind: LiveKind = {
  bounds: 'source',
  test: node => node.type !== 'layer' && hasAppearance(node),
  generate: generateAppearance,
  expand: expandAppearanceLive,
};

const appearanceOfAny = { key: 'appearance', ...appearanceKind };

/** Returns the artwork of a node's appearance stack. Also works for layers. */
export function appearanceExpansion(doc: DocumentView, node: Node): LiveResult {
  return generateAs(appearanceOfAny, doc, node);
}

/** Replaces a node by a group with one object for each item of its stack. */
function expandAppearanceLive(doc: Document, node: Node): Node {
  const { root, nodes } = expandLiveToNodes(doc, node);
  const plain = nodes.map(each => {
    const { appearanceItem: _, ...rest } = each;
    // The contents of a group have their own knockout setting.
    if (each.id === root && node.type === 'group') delete rest.knockout;
    return rest as Node;
  });
  return replaceNode(doc, node, { root, nodes: plain });
}

/** Transforms the paints of an appearance stack together with their node. */
export const transformAppearancePaints: TransformHook = (node, matrix, options, doc) => {
  if (!hasAppearance(node)) return null;
  const repainted = mapAppearancePaints(node, paintFollower(doc, node, matrix, options));
  const factor = strokeFactor(node, matrix, options);
  if (factor === 1) return repainted && { appearance: repainted };
  return { appearance: (repainted ?? node.appearance!).map(item => scaledItem(item, factor)) };
};

/** Returns an item with its stroke, dashes and effects scaled. */
function scaledItem(item: AppearanceItem, factor: number): AppearanceItem {
  const { strokeWidth, dash, dashOffset, effects } = item;
  return {
    ...item,
    ...(strokeWidth && { strokeWidth: strokeWidth * factor }),
    ...(dash && { dash: dash.map(length => length * factor) }),
    ...(dashOffset && { dashOffset: dashOffset * factor }),
    ...(effects && { effects: scaledEffects(effects, factor) }),
  };
}
