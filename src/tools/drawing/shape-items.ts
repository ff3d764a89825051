import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Anchor, LiveShape } from '../../core/geometry/types';
import { newArtStyle } from '../../editing/gestures/new-art-style';

/** A path that a shape tool draws. */
export interface PathItem {
  anchors: Anchor[];
  closed: boolean;
  shape?: LiveShape;
  /** Laid over the style of new artwork. */
  style?: Partial<StyleFields>;
}

/** Closed outlines that are drawn as one path; what two of them enclose is empty. */
export interface CompoundItem {
  compound: Anchor[][];
  style?: Partial<StyleFields>;
}

/** One object that a shape tool draws; several make a group. */
export type ShapeItem = PathItem | CompoundItem;

/** A node that isn't in the document yet, with what it holds. */
export interface BuiltNode {
  node: Node;
  descendants: Node[];
}

/** Makes the node for what a tool has built: a path for one path, else a group. */
export function buildShape(editor: Editor, built: ShapeItem | readonly ShapeItem[]): BuiltNode {
  if (isPathItem(built)) return buildItem(editor, built);
  const parts = [built].flat().map(item => buildItem(editor, item));
  const group = createGroup(parts.map(part => part.node.id));
  const descendants = parts.flatMap(part => [{ ...part.node, parent: group.id }, ...part.descendants]);
  return { node: group, descendants };
}

/** Brings what was built before in line with what the tool has built now, inside the same transaction. */
export function rebuildShape(editor: Editor, id: string, built: ShapeItem | readonly ShapeItem[]): void {
  const { doc } = editor;
  if (isPathItem(built)) {
    doc.update(id, pathPatch(editor, built));
    return;
  }
  const items = [built].flat();
  const group = doc.get(id);
  // It may have been deleted in the middle of the drag.
  if (group?.type !== 'group') return;
  const { children } = group;
  const alike = items.length === children.length && items.every(isPathItem);
  if (alike && children.every(child => doc.get(child)?.type === 'path'))
    for (const [i, item] of items.entries()) doc.update(children[i], pathPatch(editor, item as PathItem));
  else {
    doc.removeAll(children);
    for (const item of items) {
      const { node, descendants } = buildItem(editor, item);
      doc.insert(node, id, undefined, descendants);
    }
  }
}

function buildItem(editor: Editor, item: ShapeItem): BuiltNode {
  const style = { ...newArtStyle(editor), ...item.style };
  if (isPathItem(item)) {
    const { anchors, closed, shape } = item;
    return { node: createPath(anchors, closed, style, shape && { shape }), descendants: [] };
  }
  const members = item.compound.map(anchors => createPath(anchors, true));
  const ids = members.map(member => member.id);
  const node = createCompound(ids, style, { fillRule: 'evenodd' });
  return { node, descendants: members.map(member => ({ ...member, parent: node.id })) };
}

/** The fill returns where an item no longer does without it, as an arc does that is closed on the way. */
function pathPatch({ style: { fill } }: Editor, { anchors, closed, shape, style }: PathItem): NodePatch {
  return { anchors, closed, ...(shape && { shape }), fill, ...style };
}

function isPathItem(built: ShapeItem | readonly ShapeItem[]): built is PathItem {
  return 'anchors' in built;
}
