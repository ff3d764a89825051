import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { outlineLeaves } from '../../core/render/selection-outlines';
import { editablePath } from '../../engines/type/layout/editable-path';

/** The paths that the selection shows on the canvas, in compound paths and texts as well; locked ones left out. */
export function selectedPaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths = new Set<PathNode>();
  const add = (node: Node | undefined) => {
    const path = editablePath(node);
    if (path && !doc.isLocked(path.id)) paths.add(path);
  };
  for (const id of editor.anchors.keys()) {
    const node = doc.get(id);
    // Anchors on a plane in perspective can be selected, but are seen elsewhere.
    if (node && outlineLeaves(doc, node).length) add(node);
  }
  for (const id of editor.selection) {
    const node = doc.get(id);
    for (const leaf of node ? outlineLeaves(doc, node) : []) {
      add(leaf);
      if (leaf.type === 'compound') for (const member of leaf.children) add(doc.get(member));
    }
  }
  return [...paths];
}

/** The paths whose anchors and handles can be taken: the selected ones and the one under the pointer. */
export function directCandidatePaths(editor: Editor): PathNode[] {
  const paths = selectedPaths(editor);
  const hovered = editablePath(editor.doc.get(editor.hover ?? ''));
  if (hovered && !paths.includes(hovered) && !editor.doc.isLocked(hovered.id)) paths.push(hovered);
  return paths;
}
