import { sameItems } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../document/document-view';
import type { CompoundNode, Node } from '../document/node';
import type { Anchor } from '../geometry/types';
import { effectSubpaths, hasPathEffects, rawSubpaths } from '../live/path-effects';
import { tracedPath } from './trace-path';

/**
 * Drawable outlines of closed and open paths by their anchors, which stay the same when only the paint
 * changes.
 */
const closedPaths = new WeakMap<readonly Anchor[], Path2D>();
const openPaths = new WeakMap<readonly Anchor[], Path2D>();
/** Outlines of compound paths, valid while the members are the same records. */
const compounds = new WeakMap<Node, { members: Node[]; path: Path2D }>();
/** Outlines after path effects, by the array of subpaths that the effects returned. */
const reshaped = new WeakMap<object, Path2D>();

/** Returns the outline of a path or compound path without its path effects, or null for other nodes. */
export function nodePath(doc: DocumentView, node: Node): Path2D | null {
  if (node.type === 'compound') return compoundPath(doc, node);
  if (node.type !== 'path') return null;
  const paths = node.closed ? closedPaths : openPaths;
  return getOrMake(paths, node.anchors, () => tracedPath([node]));
}

/** Returns the outline of a path or compound path after its path effects. */
export function effectPath(doc: DocumentView, node: Node): Path2D | null {
  if (!hasPathEffects(node)) return nodePath(doc, node);
  if (node.type !== 'path' && node.type !== 'compound') return null;
  const subpaths = effectSubpaths(doc, node);
  return getOrMake(reshaped, subpaths, () => tracedPath(subpaths));
}

/** Returns the fill rule for overlapping parts of a node. Only compound paths have a setting for it. */
export function fillRuleOf(node: Node): CanvasFillRule {
  return (node.type === 'compound' && node.fillRule) || 'nonzero';
}

function compoundPath(doc: DocumentView, node: CompoundNode): Path2D {
  const members = node.children.flatMap(id => doc.get(id) ?? []);
  const known = compounds.get(node);
  if (known && sameItems(members, known.members)) return known.path;
  const path = tracedPath(rawSubpaths(doc, node));
  compounds.set(node, { members, path });
  return path;
}
