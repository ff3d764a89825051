import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Anchor, LiveShape } from '../../core/geometry/types';
import { newArtStyle } from '../../editing/gestures/new-art-style';

/** A path drawn by a shape tool. */
export interface PathItem {
  anchors: Anchor[];
  closed: boolean;
  shape?: LiveShape;
  /** Overrides for the style of new artwork. */
  style?: Partial<StyleFields>;
}

/** Closed outlines drawn as a compound path, filled by the even-odd rule. */
export interface CompoundItem {
  compound: Anchor[][];
  style?: Partial<StyleFields>;
}

/** An object drawn by a shape tool. Several objects form a group. */
export type ShapeItem = PathItem | CompoundItem;

/** A node with its descendants, not yet inserted into the document. */
export interface BuiltNode {
  node: Node;
  descendants: Node[];
}

/** Creates the node for a built shape: a path for a single path, otherwise a group. */
export function buildShape(editor: Editor, built: ShapeItem | readonly ShapeItem[]): BuiltNode {
  if (isPathItem(built)) return buildItem(editor, built);
  const parts = [built].flat().map(item => buildItem(editor, item));
  const group = createGroup(parts.map(part => part.node.id));
  const descendants = parts.flatMap(part => [{ ...part.node, parent: group.id }, ...part.descendants]);
  return { node: group, descendants };
}

/** Updates an inserted shape to a new build. Must run inside the same transaction. */
export function rebuildShape(editor: Editor, id: string, built: ShapeItem | readonly ShapeItem[]): void {
  const { doc } = editor;
  if (isPathItem(built)) {
    doc.update(id, pathPatch(editor, built));
    return;
  }
  const items = [built].flat();
  const group = doc.get(id);
  // The group may have been deleted during the drag.
  if (group?.type !== 'group') return;
  const { children } = group;
  const alike = items.length === children.length && items.every(isPathItem);
  if (alike && children.every(child => doc.get(child)?.type === 'path'))
    for (const [i, item] of items.entries()) doc.update(children[i], pathPatch(editor, item));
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

/** Includes the fill, because an item can get one during the drag, for example an arc that is closed. */
function pathPatch({ style: { fill } }: Editor, { anchors, closed, shape, style }: PathItem): NodePatch {
  return { anchors, closed, ...(shape && { shape }), fill, ...style };
}

function isPathItem(built: ShapeItem | readonly ShapeItem[]): built is PathItem {
  return 'anchors' in built;
}
