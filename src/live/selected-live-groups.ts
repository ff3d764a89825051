import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';

/**
 * The live groups of a kind that selected nodes are, or stand in: of each the nearest, each once. When there is none
 * it is the isolated group, if that is one.
 */
export function selectedLiveGroups<G extends Node>(
  editor: Editor | null,
  isKind: (node: Node | null | undefined) => node is G,
): G[] {
  if (!editor) return [];
  const { doc, isolation } = editor;
  const found = new Set<G>();
  // Thousands of objects stand in a few containers.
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

/** The only selected object when it is of a kind. */
export function singleLiveGroup<G extends Node>(
  editor: Editor | null,
  isKind: (node: Node | null | undefined) => node is G,
): G | null {
  const [id, ...others] = editor?.topSelection() ?? [];
  const node = id && !others.length ? editor!.doc.get(id) : null;
  return isKind(node) ? node : null;
}
