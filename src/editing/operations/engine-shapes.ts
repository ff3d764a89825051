import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { childRecords } from '../../core/document/document-view';
import type { CompoundNode, Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { applyLiveCorners } from '../../core/geometry/corners';
import type { Subpath } from '../../core/geometry/types';
import type { GeomShape } from '../../engines/geometry/geometry-codec';

/** Selects the objects that take part in a geometry operation and converts them for the engine. */

/** A path, or a compound path including all its child paths. */
export type PathItem = PathNode | CompoundNode;

/**
 * Returns the subpaths of a path or compound path, and none for other nodes. Live corners are applied, since
 * the anchors of a result no longer have them.
 */
export function nodeSubpaths(doc: DocumentView, node: Node): Subpath[] {
  const paths = node.type === 'compound' ? childRecords(doc, node) : [node];
  const subpaths: Subpath[] = [];
  for (const path of paths) {
    if (path.type !== 'path' || !path.anchors.length) continue;
    subpaths.push({ anchors: applyLiveCorners(path.anchors, path.closed), closed: path.closed });
  }
  return subpaths;
}

export function geomShapeOf(doc: DocumentView, node: Node, { string = false } = {}): GeomShape {
  const evenodd = node.type === 'compound' && node.fillRule === 'evenodd';
  return { subpaths: nodeSubpaths(doc, node), filled: !!node.fill, evenodd, string, key: -1 };
}

/** Whether the node is an open path without a fill, which has no area to unite or divide. */
export function isOpenUnfilledPath(node: Node): boolean {
  return node.type === 'path' && !node.closed && !node.fill;
}

/**
 * Returns the distinct paths and compound paths among and below these nodes, from bottom to top. Skips nodes
 * that are hidden or locked themselves; the state of their parents doesn't count. With `members`, requested
 * members of a compound path are returned instead of the whole compound path.
 */
export function pathfinderLeaves(doc: Document, ids: Iterable<string>, { members = false } = {}): PathItem[] {
  const seen = new Set<string>();
  const leaves: PathItem[] = [];
  const visit = (id: string) => {
    let node = doc.get(id);
    const parent = !members && node?.type === 'path' && doc.parentOf(id);
    if (parent && parent.type === 'compound') node = parent;
    if (!node || seen.has(node.id)) return;
    seen.add(node.id);
    if (node.hidden || node.locked) return;
    if (isPathOrCompound(node)) leaves.push(node);
    else if (node.type === 'group' || node.type === 'layer') node.children.forEach(visit);
  };
  doc.sortByPaintOrder(ids).forEach(visit);
  return leaves;
}

/**
 * Returns the paths in the selection. The result is cached, since commands and panels ask for it on every
 * refresh.
 */
export function cachedSelectedPathItems(editor: Editor): readonly PathItem[] {
  return editor.summarize(
    'pathItems',
    'top',
    nodes =>
      pathfinderLeaves(
        editor.doc,
        nodes.map(({ id }) => id),
      ),
    // Members of a compound path may be in two consecutive parts, and each part then returns the compound
    // path.
    parts => parts.flatMap((part, i) => (i && part[0] === parts[i - 1].at(-1) ? part.slice(1) : part)),
  );
}

/** Returns all editable paths and compound paths, from bottom to top. */
export function editablePathItems(doc: Document): PathItem[] {
  return doc.leaves().filter((node): node is PathItem => {
    return isPathOrCompound(node) && !doc.isHidden(node.id) && !doc.isLocked(node.id);
  });
}
