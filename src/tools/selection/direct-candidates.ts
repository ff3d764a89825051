import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { outlineLeaves } from '../../core/render/selection-outlines';

/** The paths that the selection shows on the canvas, members of compound paths included; locked ones left out. */
export function selectedPaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths = new Set<PathNode>();
  const add = (node: Node | undefined) => {
    if (node?.type === 'path' && !doc.isLocked(node.id)) paths.add(node);
  };
  for (const id of editor.anchors.keys()) add(doc.get(id));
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
  const hovered = editor.hover ? editor.doc.get(editor.hover) : undefined;
  if (hovered?.type === 'path' && !paths.includes(hovered) && !editor.doc.isLocked(hovered.id))
    paths.push(hovered);
  return paths;
}
