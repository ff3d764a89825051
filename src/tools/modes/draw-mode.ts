import { clippingPathId, clipsItsGroup } from '../../core/document/clipping-path';
import { createGroup } from '../../core/document/create-node';
import type { CompoundNode, GroupNode, Node, PathNode } from '../../core/document/node';
import type { DrawTargetHook, Editor } from '../../core/editor/editor';
import { selectedObjects } from '../../editing/operations/selected-objects';

/** Where new artwork goes: on top, below what is selected, or into a path. In the order in which they cycle. */
export const DRAW_MODES = ['normal', 'behind', 'inside'] as const;
export type DrawMode = (typeof DRAW_MODES)[number];

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** As it was chosen; `drawModeOf` answers the one that holds. */
    drawMode?: DrawMode;
    /** The path or compound path that Draw Inside draws into. */
    drawInsideId?: string | null;
  }
}

/** The mode that holds: without its path, Draw Inside is the normal one. */
export function drawModeOf(editor: Editor | null): DrawMode {
  const mode = editor?.drawMode ?? 'normal';
  return mode === 'inside' && !drawInsideTarget(editor!) ? 'normal' : mode;
}

/** The path that is drawn into, unless it is gone or locked. */
export function drawInsideTarget({ doc, drawInsideId }: Editor): PathNode | CompoundNode | null {
  const node = drawInsideId ? doc.get(drawInsideId) : undefined;
  return isOutline(node) && !doc.isLocked(node.id) ? node : null;
}

/** The path that Draw Inside would take: the only selected object, or what clips it. */
export function drawInsideCandidate(editor: Editor): PathNode | CompoundNode | null {
  const { doc } = editor;
  if (editor.selection.size !== 1) return null;
  const node = doc.get(selectedObjects(editor)[0] ?? '');
  const outline = node && clippingPathId(node) ? doc.get(clippingPathId(node)!) : node;
  return isOutline(outline) ? outline : null;
}

/** Has all that is drawn go where the mode says. */
export const drawByMode: DrawTargetHook = (editor, { parentId }) => {
  const mode = drawModeOf(editor);
  const { doc, selection } = editor;
  if (mode === 'behind') {
    const lowest = doc.get(parentId)!.children!.findIndex(id => selection.has(id));
    return { parentId, index: Math.max(0, lowest) };
  }
  // Who only asks for the place must not change the document.
  if (mode !== 'inside' || !doc.tx) return null;
  const group = ensureDrawInsideGroup(editor, drawInsideTarget(editor)!);
  return { parentId: group.id, index: group.children.length - 1 };
};

/**
 * The group that a path clips. Where there is none yet, one takes the place of the path, whose fill stays as an object
 * below all that is drawn into it. Runs inside the transaction of the drawing.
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

function isOutline(node: Node | null | undefined): node is PathNode | CompoundNode {
  return node?.type === 'path' || node?.type === 'compound';
}
