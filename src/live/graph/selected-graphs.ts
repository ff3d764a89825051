import type { Editor } from '../../core/editor/editor';
import { selectedLiveGroups } from '../selected-live-groups';
import { type GraphNode, isGraph } from './graph-record';

/** Returns the graphs that are selected as a whole or in part, from bottom to top, without locked ones. */
export function selectedGraphs(editor: Editor | null): GraphNode[] {
  if (!editor) return [];
  const { doc } = editor;
  const ids = selectedLiveGroups(editor, isGraph).flatMap(({ id }) => (doc.isLocked(id) ? [] : id));
  return doc.sortByPaintOrder(ids).map(id => doc.get(id) as GraphNode);
}
