import type { Editor } from '../../core/editor/editor';
import { selectedLiveGroups } from '../selected-live-groups';
import { type GraphNode, isGraph } from './graph-record';

/** The graphs that are selected, or of which a part is, from bottom to top; locked ones are left alone. */
export function selectedGraphs(editor: Editor | null): GraphNode[] {
  if (!editor) return [];
  const { doc } = editor;
  const ids = selectedLiveGroups(editor, isGraph).flatMap(({ id }) => (doc.isLocked(id) ? [] : id));
  return doc.sortByPaintOrder(ids).map(id => doc.get(id) as GraphNode);
}
