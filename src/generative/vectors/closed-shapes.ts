import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { enclosesArea } from '../../core/geometry/curves';

/** Whether a node is a closed path or a compound path, which can be filled with art. */
export function isClosedShape(node: Node | null | undefined): boolean {
  return node?.type === 'compound' || (node?.type === 'path' && node.closed && enclosesArea(node.anchors));
}

/** Returns the selected object if it is a single closed shape. A path stands for its compound path. */
export function selectedClosedShape(editor: Editor | null): Node | null {
  const [id, ...others] = editor?.topSelection() ?? [];
  if (!editor || !id || others.length) return null;
  const { doc } = editor;
  const parent = doc.parentOf(id);
  const node = parent?.type === 'compound' ? parent : doc.get(id);
  return node && isClosedShape(node) ? node : null;
}
