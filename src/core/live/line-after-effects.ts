import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Subpath } from '../geometry/types';
import { effectSubpaths, hasPathEffects } from './path-effects';

const lines = new WeakMap<readonly Subpath[], Node>();

/** A path as its effects leave it, for all that goes by its ends, its corners or its length. */
export function lineAfterEffects(doc: DocumentView, node: Node): Node {
  if (node.type !== 'path' || !hasPathEffects(node)) return node;
  const subpaths = effectSubpaths(doc, node);
  let line = lines.get(subpaths);
  if (!line) lines.set(subpaths, (line = pathAlong(node, subpaths)));
  return line;
}

/**
 * A path along other outlines: arrowheads stand at the ends of what it has become, and dashes are fitted to that. Where
 * these are several they have no ends in common.
 */
export function pathAlong<N extends Node>(node: N, subpaths: readonly Subpath[]): N {
  if (node.type !== 'path') return node;
  const { anchors, closed } = subpaths.length === 1 ? subpaths[0] : { anchors: [], closed: false };
  return anchors === node.anchors ? node : { ...node, anchors, closed };
}
