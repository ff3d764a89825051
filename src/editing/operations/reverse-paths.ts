import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { reverseAnchors } from '../../core/geometry/curves';
import type { LiveShape } from '../../core/geometry/types';

/** Reverses the selected paths and all members of selected compound paths. */
export function reversePathDirection(editor: Editor): void {
  const { doc } = editor;
  const paths = new Set<PathNode>();
  for (const node of editor.selectedNodes())
    for (const each of node.type === 'compound' ? doc.children(node.id) : [node])
      if (each.type === 'path') paths.add(each);
  if (paths.size) doc.transact('Reverse Path Direction', () => reversePaths(doc, paths));
}

/** Reverses paths. Must run inside a transaction. */
export function reversePaths(doc: Document, paths: Iterable<PathNode>): void {
  for (const { id, anchors, shape } of paths)
    doc.update(id, {
      anchors: reverseAnchors(anchors),
      ...(shape?.kind === 'line' && { shape: reversedLine(shape) }),
    });
}

/** A live line stores its own end points and would otherwise revert at the next change. */
function reversedLine({ x1, y1, x2, y2, ...line }: LiveShape & { kind: 'line' }): LiveShape {
  return { ...line, x1: x2, y1: y2, x2: x1, y2: y1 };
}
