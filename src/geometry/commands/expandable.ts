import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { contentsKindOf, isLiveNode, isPlainGroup } from '../../core/live/live-kinds';
import { hasPathEffects } from '../../core/live/path-effects';

/** Whether there is anything to expand in a node or below it. */
export function hasExpandableAppearance(doc: DocumentView, node: Node | null | undefined): boolean {
  if (!node) return false;
  if (isLiveNode(node) || hasPathEffects(node)) return true;
  return (
    node.type !== 'compound' && childRecords(doc, node).some(child => hasExpandableAppearance(doc, child))
  );
}

/** Whether Expand Appearance has anything to do. */
export function isSelectionExpandable(editor: Editor): boolean {
  return editor.summarize(
    'expandable',
    'top',
    nodes => nodes.some(node => hasExpandableAppearance(editor.doc, node)),
    parts => parts.includes(true),
  );
}

/** Whether live objects or texts are selected, be it in groups. */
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
 * The outermost selected groups that join a compound path with something else than their children, also those within other
 * ones.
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
