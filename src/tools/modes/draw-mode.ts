import { isPathOrCompound } from '../../core/document/appearance';
import { clippingPathId, clipsItsGroup } from '../../core/document/clipping-path';
import { createGroup } from '../../core/document/create-node';
import type { CompoundNode, GroupNode, Node, PathNode } from '../../core/document/node';
import type { DrawTargetHook, Editor } from '../../core/editor/editor';
import { selectedObjects } from '../../editing/operations/selected-objects';

/**
 * Where new artwork goes: to the top, behind the selection, or into a path. In the order in which the
 * shortcut cycles.
 */
export const DRAW_MODES = ['normal', 'behind', 'inside'] as const;
export type DrawMode = (typeof DRAW_MODES)[number];

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The chosen mode. Use `drawModeOf` for the effective one. */
    drawMode?: DrawMode;
    /** The id of the path or compound path for Draw Inside. */
    drawInsideId?: string | null;
  }
}

/** Returns the effective mode. Draw Inside falls back to normal if its path is missing. */
export function drawModeOf(editor: Editor | null): DrawMode {
  const mode = editor?.drawMode ?? 'normal';
  return mode === 'inside' && !drawInsideTarget(editor!) ? 'normal' : mode;
}

/** Returns the path for Draw Inside, or null if it was deleted or locked. */
export function drawInsideTarget({ doc, drawInsideId }: Editor): PathNode | CompoundNode | null {
  const node = drawInsideId ? doc.get(drawInsideId) : undefined;
  return isPathOrCompound(node) && !doc.isLocked(node.id) ? node : null;
}

/** Returns the path that Draw Inside would use: the only selected object, or its clipping path. */
export function drawInsideCandidate(editor: Editor): PathNode | CompoundNode | null {
  const { doc } = editor;
  if (editor.selection.size !== 1) return null;
  const node = doc.get(selectedObjects(editor)[0] ?? '');
  const outline = node && clippingPathId(node) ? doc.get(clippingPathId(node)!) : node;
  return isPathOrCompound(outline) ? outline : null;
}

/** Returns the position for new artwork in the current mode. */
export const drawByMode: DrawTargetHook = (editor, { parentId }) => {
  const mode = drawModeOf(editor);
  const { doc, selection } = editor;
  if (mode === 'behind') {
    const lowest = doc.get(parentId)!.children!.findIndex(id => selection.has(id));
    return { parentId, index: Math.max(0, lowest) };
  }
  // Without a transaction, the caller only asks for the position. The document must not change.
  if (mode !== 'inside' || !doc.tx) return null;
  const group = ensureDrawInsideGroup(editor, drawInsideTarget(editor)!);
  return { parentId: group.id, index: group.children.length - 1 };
};

/**
 * Returns the clip group of a path. If there is none, creates one in place of the path and copies the path's
 * fill into it as the lowest object. Must run inside the transaction of the drawing.
 */
function ensureDrawInsideGroup({ doc }: Editor, target: PathNode | CompoundNode): GroupNode {
  const parent = doc.parentOf(target.id)!;
  if (clipsItsGroup(doc, target.id)) return parent as GroupNode;
  const { id } = doc.insert(createGroup([], { clip: true }), parent.id, parent.children!.indexOf(target.id));
  if (target.fill) {
    const { node, descendants } = doc.cloneSubtree(target.id);
    doc.insert({ ...node, stroke: null } as Node, id, 0, descendants);
  }
  doc.move(target.id, id);
  doc.update(target.id, { fill: null });
  return doc.get(id) as GroupNode;
}
