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

/** How the results of geometry operations become nodes, and when they may enter the document. */

/** New records that are ready to be inserted. */
export interface BuiltItem {
  node: Node;
  descendants: Node[];
}

export interface Placement {
  parentId: string;
  index: number;
}

/** The records that an operation was computed from, those below the given nodes included. */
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

/** Resolves once the document has no open transaction. */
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
 * Applies what was computed from some records as one undo step of its own. It waits for an open transaction to
 * end first, since a change that joined it would go when it is cancelled. Answers null, and changes nothing,
 * when the artwork isn't what the results were computed from any more. With the key of the last step the change becomes
 * part of that one, however long the computation took.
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

/** Names a solid fill by what it paints; null for every other fill. */
export function solidFillKey(style: Partial<StyleFields>): string | null {
  const { fill } = style;
  return fill?.type === 'solid' ? `${fill.color.toLowerCase()}|${fill.opacity ?? 1}` : null;
}

/**
 * All that a path has apart from its outline and its place: its name, style, mask and whatever features keep on it. What
 * is made of a path takes this over.
 */
export function lookOf(node: Node): NodePatch {
  const { id, type, parent, children, anchors, closed, shape, fillRule, live, source, ...look } =
    node as NodePatch;
  return { ...look, hidden: false, locked: false };
}

/** A path, or a compound path for several subpaths; null when none of them has two anchors. */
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

/** A new group around the items, the first one lowest. */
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

/** The place directly above the node that paints last. */
function placementAboveTopmost(doc: Document, nodes: readonly Node[]): Placement {
  const top = doc.sortByPaintOrder(nodes.map(node => node.id)).at(-1)!;
  const parent = doc.parentOf(top)!;
  return { parentId: parent.id, index: parent.children!.indexOf(top) + 1 };
}

/**
 * Puts the items where the old nodes were, the first one lowest, and returns their ids, which are those of the old nodes
 * as far as there are any. Groups that lose their last child go too. Runs inside an open transaction.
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
    // What several paths become together is no clipping path, even where one of them was.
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
