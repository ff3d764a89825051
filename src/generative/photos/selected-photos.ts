/*
 * Collects the untraced images of the selection by walking down from the selected nodes. A
 * directly selected image counts even if it is locked or hidden, but within a container such nodes
 * are skipped with all their contents.
 */
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isTraceObject } from '../../live/trace/trace-object';

/** Returns the selected images that aren't traced, including editable ones in selected groups and masks. */
export function selectedPhotos(editor: Editor | null): readonly ImageNode[] {
  if (!editor) return [];
  const { doc } = editor;
  const photosIn = (ids: readonly string[], isWithin: boolean): ImageNode[] =>
    ids.flatMap(id => {
      const node = doc.get(id);
      if (!node || isTraceObject(node) || (isWithin && (node.locked || node.hidden))) return [];
      return node.type === 'image' ? node : photosIn(node.children ?? [], true);
    });
  // Checks the direct parent, since the walk only goes down from the selected nodes.
  const isOfTrace = (id: string) => isTraceObject(doc.get(doc.get(id)?.parent ?? ''));
  return editor.memo('photos', () =>
    photosIn(
      editor.topSelection().filter(id => !isOfTrace(id)),
      false,
    ),
  );
}
