import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Subpath } from '../geometry/types';
import { effectSubpaths, hasPathEffects } from './path-effects';

const lines = new WeakMap<readonly Subpath[], Node>();

/** Returns a path with its outline after effects, for code that needs its ends, corners or length. */
export function lineAfterEffects(doc: DocumentView, node: Node): Node {
  if (node.type !== 'path' || !hasPathEffects(node)) return node;
  const subpaths = effectSubpaths(doc, node);
  return getOrMake(lines, subpaths, () => pathAlong(node, subpaths));
}

/**
 * Returns a path with other outlines, so that arrowheads and dashes are fitted to these. If there are several
 * outlines, the path has no anchors, since they have no common ends.
 */
export function pathAlong<N extends Node>(node: N, subpaths: readonly Subpath[]): N {
  if (node.type !== 'path') return node;
  const { anchors, closed } = subpaths.length === 1 ? subpaths[0] : { anchors: [], closed: false };
  return anchors === node.anchors ? node : { ...node, anchors, closed };
}
