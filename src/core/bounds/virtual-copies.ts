import { relinked } from '../document/copy-subtrees';
import { childRecords, type DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import type { Node, NodePatch } from '../document/node';
import { isIdentityMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { geometricBounds } from './node-bounds';
import { unionRect } from './rects';
import { type Patches, transformNode } from './transform-nodes';
import type { TransformOptions } from './transform-options';

/** The id prefix of the copies, and changes to the top one. */
export interface VirtualCopyOptions {
  base?: string;
  patch?: NodePatch;
  options?: TransformOptions;
}

const UNCHANGED: Patches = new Map();

/**
 * Returns a transformed copy of a node and its descendants for generated artwork. The `source` of each copy
 * is the id of the real node that it represents. Descendants are added to `extra`; the caller adds the top
 * copy. By default, strokes and corners keep their size, and art in perspective keeps its look.
 */
export function transformIntoVirtual(
  doc: DocumentView,
  node: Node,
  matrix: Readonly<Matrix>,
  extra: Map<string, Node>,
  { base = 'copy', patch, options }: VirtualCopyOptions = {},
): Node {
  const patches = isIdentityMatrix(matrix)
    ? UNCHANGED
    : transformNode(doc, node, matrix as Matrix, { asSeen: true, ...options });
  const copies = new Map<string, string>();
  const copy = (record: Node, parent: string | null | undefined): Node => {
    const id = newVirtualId(base);
    const made = {
      ...record,
      ...patches.get(record.id),
      id,
      parent,
      source: record.source ?? record.id,
    } as Node;
    copies.set(record.id, id);
    if (!record.children) return made;
    made.children = childRecords(doc, record).map(child => {
      const childCopy = copy(child, id);
      extra.set(childCopy.id, childCopy);
      return childCopy.id;
    });
    return record.live ? relinked(made, child => copies.get(child)) : made;
  };
  const top = copy(node, node.parent);
  return patch ? ({ ...top, ...patch } as Node) : top;
}

/** Returns the common geometric bounds of all visible children of a group, or of the given nodes. */
export function visibleChildrenBounds(
  doc: DocumentView,
  group: Node | null | undefined,
  ids: readonly string[] = group?.children ?? [],
): Rect | null {
  let union: Rect | null = null;
  for (const id of ids) {
    const node = doc.get(id);
    if (node && !node.hidden) union = unionRect(union, geometricBounds(doc, node));
  }
  return union;
}
