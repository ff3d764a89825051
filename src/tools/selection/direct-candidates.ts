import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { outlineLeaves } from '../../core/render/selection-outlines';
import { editablePath } from '../../engines/type/layout/editable-path';

/**
 * Returns the unlocked paths whose outlines the selection shows, including those in compound paths and texts.
 */
export function selectedPaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths = new Set<PathNode>();
  const add = (node: Node | undefined) => {
    const path = editablePath(node);
    if (path && !doc.isLocked(path.id)) paths.add(path);
  };
  for (const id of editor.anchors.keys()) {
    const node = doc.get(id);
    // Selected anchors on a perspective plane are displayed elsewhere, so they are skipped.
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

/** Returns the paths with editable anchors and handles: the selected ones and the one under the pointer. */
export function directCandidatePaths(editor: Editor): PathNode[] {
  const paths = selectedPaths(editor);
  const hovered = editablePath(editor.doc.get(editor.hover ?? ''));
  if (hovered && !paths.includes(hovered) && !editor.doc.isLocked(hovered.id)) paths.push(hovered);
  return paths;
}
