import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { childRecords } from '../../core/document/document-view';
import type { CompoundNode, Node, PathNode } from '../../core/document/node';
import { applyLiveCorners } from '../../core/geometry/corners';
import type { Subpath } from '../../core/geometry/types';
import type { GeomShape } from './geometry-codec';

/** Which objects take part in a geometry operation, and what the engine gets to see of them. */

/** A path, or a compound path that stands for all its child paths. */
export type PathItem = PathNode | CompoundNode;

export function isPathItem(node: Node | null | undefined): node is PathItem {
  return node?.type === 'path' || node?.type === 'compound';
}

/**
 * The outline of a path, or of each child path of a compound; nothing for other nodes. Live corners are in it as they
 * are drawn, since the anchors of a result don't have them any more.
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

export function geomShapeOf(
  doc: DocumentView,
  node: Node,
  { string = false, key = -1 }: { string?: boolean; key?: number } = {},
): GeomShape {
  const evenodd = node.type === 'compound' && node.fillRule === 'evenodd';
  return { subpaths: nodeSubpaths(doc, node), filled: !!node.fill, evenodd, string, key };
}

/** Whether the node is a mere line, which has no area to unite or divide. */
export function isOpenUnfilledPath(node: Node): boolean {
  return node.type === 'path' && !node.closed && !node.fill;
}

export interface LeafOptions {
  /** Leaves out nodes that are hidden, or locked, themselves; what stands above them doesn't count. */
  skipHidden?: boolean;
  skipLocked?: boolean;
  /** Answers single members of a compound path that were asked for, and not all of it. */
  members?: boolean;
}

/** The paths and compound paths among and below these nodes, bottom to top, each once. */
export function pathfinderLeaves(
  doc: Document,
  ids: Iterable<string>,
  { skipHidden = true, skipLocked = true, members = false }: LeafOptions = {},
): PathItem[] {
  const seen = new Set<string>();
  const leaves: PathItem[] = [];
  const visit = (id: string) => {
    let node = doc.get(id);
    const parent = !members && node?.type === 'path' && doc.parentOf(id);
    if (parent && parent.type === 'compound') node = parent;
    if (!node || seen.has(node.id)) return;
    seen.add(node.id);
    if ((skipHidden && node.hidden) || (skipLocked && node.locked)) return;
    if (isPathItem(node)) leaves.push(node);
    else if (node.type === 'group' || node.type === 'layer') node.children.forEach(visit);
  };
  doc.sortByPaintOrder(ids).forEach(visit);
  return leaves;
}

/** An editor, as far as it tells what is selected. */
interface SelectedObjects {
  readonly doc: Document;
  summarize<Part, T>(
    key: string,
    nodes: 'top',
    measure: (nodes: readonly Node[]) => Part,
    join: (parts: readonly Part[]) => T,
  ): T;
}

/** The operands under the selection; commands and panels ask for them on every refresh. */
export function cachedSelectedPathItems(editor: SelectedObjects): readonly PathItem[] {
  return editor.summarize(
    'pathItems',
    'top',
    nodes =>
      pathfinderLeaves(
        editor.doc,
        nodes.map(({ id }) => id),
      ),
    // Members of one compound path, which stands for them, may be selected in both of two stretches.
    parts => parts.flatMap((part, i) => (i && part[0] === parts[i - 1].at(-1) ? part.slice(1) : part)),
  );
}

/** Every path and compound path that can be edited, bottom to top. */
export function editablePathItems(doc: Document): PathItem[] {
  return doc.leaves().filter((node): node is PathItem => {
    return isPathItem(node) && !doc.isHidden(node.id) && !doc.isLocked(node.id);
  });
}
