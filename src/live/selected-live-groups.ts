import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';

/**
 * Returns the nearest live groups of a kind that are or contain selected nodes. If there are none, returns
 * the isolated group if it is of this kind.
 */
export function selectedLiveGroups<G extends Node>(
  editor: Editor | null,
  isKind: (node: Node | null | undefined) => node is G,
): G[] {
  if (!editor) return [];
  const { doc, isolation } = editor;
  const found = new Set<G>();
  // Caches the result for each parent, because thousands of objects may share a few.
  const around = new Map<string, G | undefined>();
  for (const id of editor.topSelection()) {
    const node = doc.get(id)!;
    const parent = node.parent ?? '';
    if (!isKind(node) && !around.has(parent)) around.set(parent, doc.ancestors(id).find(isKind));
    const group = isKind(node) ? node : around.get(parent);
    if (group) found.add(group);
  }
  const isolated = isolation ? doc.get(isolation) : null;
  if (!found.size && isKind(isolated)) return [isolated];
  return [...found];
}

/** Returns the selected object if it is the only one and of the given kind. */
export function singleLiveGroup<G extends Node>(
  editor: Editor | null,
  isKind: (node: Node | null | undefined) => node is G,
): G | null {
  const [id, ...others] = editor?.topSelection() ?? [];
  const node = id && !others.length ? editor!.doc.get(id) : null;
  return isKind(node) ? node : null;
}
