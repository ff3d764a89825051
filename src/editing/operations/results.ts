import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { DocumentChange } from '../../core/document/document-tree';
import { inPlaceOf, insteadOf, standAlone } from '../../core/document/in-place-of';
import type {
  CompoundNode,
  GroupNode,
  Node,
  NodePatch,
  PathNode,
  StyleFields,
} from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';

/** Turns the results of geometry operations into nodes, and inserts these when the document is ready. */

/** New records to insert. */
export interface BuiltItem {
  node: Node;
  descendants: Node[];
}

export interface Placement {
  parentId: string;
  index: number;
}

/** The records from which an operation was computed, including their descendants. */
export type RecordsSnapshot = ReadonlyMap<string, Node | undefined>;

export function snapshotRecords(doc: Document, nodes: Iterable<Node>): RecordsSnapshot {
  const records = new Map<string, Node | undefined>();
  for (const { id } of nodes) {
    records.set(id, doc.get(id));
    for (const below of doc.descendants(id)) records.set(below.id, below);
  }
  return records;
}

export function recordsUnchanged(doc: Document, snapshot: RecordsSnapshot): boolean {
  for (const [id, record] of snapshot) if (doc.get(id) !== record) return false;
  return true;
}

/** Resolves when the document has no open transaction. */
export async function transactionsEnded(doc: Document): Promise<void> {
  while (doc.tx) {
    await new Promise<void>(resolve => {
      const stop = doc.on('change', (change: DocumentChange) => {
        if (!change.commit || doc.tx) return;
        stop();
        resolve();
      });
    });
  }
}

/**
 * Applies a result that was computed from `snapshot` as one undo step. Waits for an open transaction to end
 * first, since canceling that would discard the change. Returns null without a change if the records are
 * different by now. With `coalesce`, the change joins the last step with this key.
 */
export async function applyToUnchanged<T>(
  doc: Document,
  snapshot: RecordsSnapshot,
  label: string,
  apply: () => T,
  { coalesce }: { coalesce?: string } = {},
): Promise<T | null> {
  await transactionsEnded(doc);
  if (!recordsUnchanged(doc, snapshot)) return null;
  if (coalesce) doc.continueStep(coalesce);
  return doc.transact(label, apply, { coalesce });
}

/**
 * Returns everything about a path except its outline and position: name, style, mask, and the fields of
 * features. Used for nodes that replace the path.
 */
export function lookOf(node: Node): NodePatch {
  const { id, type, parent, children, anchors, closed, shape, fillRule, live, source, ...look } =
    node as NodePatch;
  return { ...look, hidden: false, locked: false };
}

/** Creates a path, or a compound path for several subpaths. Returns null if none has two anchors. */
export function nodesFromSubpaths(
  subpaths: readonly Subpath[],
  style: Partial<StyleFields>,
  extra: NodePatch = {},
): BuiltItem | null {
  const drawn = subpaths.filter(({ anchors }) => anchors.length > 1);
  if (!drawn.length) return null;
  if (drawn.length === 1) {
    const [{ anchors, closed }] = drawn;
    const { fillRule: _, ...fields } = extra;
    return { node: createPath(anchors, closed, style, fields as Partial<PathNode>), descendants: [] };
  }
  const compound = createCompound([], style, extra as Partial<CompoundNode>);
  const parts = drawn.map(({ anchors, closed }) => createPath(anchors, closed, {}, { parent: compound.id }));
  compound.children = parts.map(part => part.id);
  return { node: compound, descendants: parts };
}

/** Groups items. The first one is at the bottom. */
export function groupItems(items: readonly BuiltItem[], extra: Partial<GroupNode> = {}): BuiltItem {
  const group = createGroup(
    items.map(({ node }) => node.id),
    extra,
  );
  const descendants = items.flatMap(({ node, descendants: below }) => [
    { ...node, parent: group.id },
    ...below,
  ]);
  return { node: group, descendants };
}

/** Returns the position directly above the topmost node. */
function placementAboveTopmost(doc: Document, nodes: readonly Node[]): Placement {
  const top = doc.sortByPaintOrder(nodes.map(node => node.id)).at(-1)!;
  const parent = doc.parentOf(top)!;
  return { parentId: parent.id, index: parent.children!.indexOf(top) + 1 };
}

/**
 * Replaces nodes with items, the first one at the bottom, and returns the items' ids. Old ids are reused as
 * far as possible. Removes groups that become empty. Must run inside a transaction.
 */
export function replaceNodes(
  doc: Document,
  oldNodes: readonly Node[],
  items: readonly BuiltItem[],
  placement: Placement = placementAboveTopmost(doc, oldNodes),
): string[] {
  for (const { id } of oldNodes) standAlone(doc, id);
  const { parentId } = placement;
  const siblings = doc.get(parentId)?.children ?? [];
  const below = new Set(siblings.slice(0, placement.index));
  let { index } = placement;
  const emptied = new Set<string>();
  const unclipped = new Set<string>();
  const leaving: string[] = [];
  for (const { id } of oldNodes) {
    const parent = doc.parentOf(id);
    if (!parent) continue;
    if (below.has(id)) index--;
    emptied.add(parent.id);
    // The combined result of several paths doesn't clip a group, even if one of them did.
    const isClipping = parent.type === 'group' && parent.clip && parent.children.at(-1) === id;
    if (isClipping && oldNodes.length > 1) unclipped.add(parent.id);
    leaving.push(id);
  }
  doc.removeAll(leaving);
  const inserted = items.map((item, i) => {
    const isAlone = oldNodes.length === 1 && i === 0;
    const { node, descendants } = isAlone
      ? insteadOf(oldNodes[0], item)
      : i < leaving.length
        ? inPlaceOf(leaving[i], item)
        : item;
    return doc.insert(node, parentId, index + i, descendants).id;
  });
  for (const id of emptied) {
    let parent = doc.get(id);
    if (unclipped.has(id) && parent?.children?.length) doc.update(id, { clip: false });
    while (parent?.type === 'group' && !parent.children.length) {
      const { id: emptyId, parent: aboveId } = parent;
      doc.remove(emptyId);
      parent = doc.get(aboveId ?? '');
    }
  }
  return inserted;
}
