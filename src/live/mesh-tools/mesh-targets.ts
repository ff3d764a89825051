/*
 * Narrows the selection to unlocked paths with two or more anchors, and leaves out members of
 * compound paths and paths that clip their group.
 */
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/** Returns the selected paths that can become gradient meshes. */
export function meshTargetPaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  return editor
    .selectedNodes()
    .filter(node => node.type === 'path')
    .filter(({ id, anchors }) => anchors.length >= 2 && !doc.isLocked(id))
    .filter(({ id }) => doc.parentOf(id)?.type !== 'compound' && !clipsItsGroup(doc, id));
}
