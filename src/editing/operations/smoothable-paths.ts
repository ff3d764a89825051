import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/** Returns the unlocked paths in the selection, including those in groups and compound paths. */
export function smoothablePaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths: PathNode[] = [];
  const collect = (id: string) => {
    const node = doc.get(id);
    if (!node || node.locked) return;
    if (node.type === 'path' && node.anchors.length > 1) paths.push(node);
    if (node.type === 'group' || node.type === 'compound') for (const child of node.children) collect(child);
  };
  for (const id of editor.topSelection()) collect(id);
  return paths;
}
