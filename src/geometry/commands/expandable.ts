import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { contentsKindOf, isLiveNode, isPlainGroup } from '../../core/live/live-kinds';
import { hasPathEffects } from '../../core/live/path-effects';

/** Returns whether a node or any of its descendants can be expanded. */
export function hasExpandableAppearance(doc: DocumentView, node: Node | null | undefined): boolean {
  if (!node) return false;
  if (isLiveNode(node) || hasPathEffects(node)) return true;
  return (
    node.type !== 'compound' && childRecords(doc, node).some(child => hasExpandableAppearance(doc, child))
  );
}

/** Returns whether Expand Appearance would change the selection. */
export function isSelectionExpandable(editor: Editor): boolean {
  return editor.summarize(
    'expandable',
    'top',
    nodes => nodes.some(node => hasExpandableAppearance(editor.doc, node)),
    parts => parts.includes(true),
  );
}

/** Returns whether the selection contains live objects or texts, also inside groups. */
export function holdsLiveOrText(editor: Editor): boolean {
  const { doc } = editor;
  const holds = (node: Node): boolean =>
    isLiveNode(node) ||
    node.type === 'text' ||
    (node.type === 'group' && childRecords(doc, node).some(holds));
  return editor.summarize(
    'live-or-text',
    'top',
    nodes => nodes.some(holds),
    parts => parts.includes(true),
  );
}

/**
 * Returns the outermost selected groups that don't join a compound path with their children but with their
 * generated artwork.
 */
export function selectedLiveGroups(editor: Editor): string[] {
  const { doc } = editor;
  const found: string[] = [];
  const visit = (id: string): void => {
    const node = doc.get(id);
    if (node?.type !== 'group') return;
    if (isPlainGroup(node) || contentsKindOf(node)?.joinsWith === 'children') node.children.forEach(visit);
    else found.push(id);
  };
  for (const id of editor.topSelection()) visit(id);
  return found;
}
