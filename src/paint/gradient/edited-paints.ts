import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { paintTargets } from '../../editing/operations/apply-paint';
import { askInnermostFirst, type EditedPaints } from '../../editing/operations/paint-style-hooks';

/**
 * Returns the paints that the Gradient tool edits: the focused paint of each selected object, or the selected
 * extra fill or stroke.
 */
export function editedPaints(editor: Editor): EditedPaints {
  const { focusPaint } = editor;
  return (
    askInnermostFirst(hook => hook.editedPaints?.(editor)) ?? {
      nodes: paintTargets(editor).filter(({ type }) => type !== 'group'),
      paintOf: node => node[focusPaint],
      repainted: (_, paint) => ({ [focusPaint]: paint }),
    }
  );
}

/** Returns the edited paint of one object from the current document. */
export function editedPaintOf(editor: Editor, { id }: Node): Paint | null | undefined {
  const node = editor.doc.get(id);
  return node && editedPaints(editor).paintOf(node);
}

/** Replaces the edited paint of each object where `change` returns a new one. */
export function changeEditedPaints(
  editor: Editor,
  ids: Iterable<string>,
  change: (paint: Paint | null | undefined) => Paint | null,
): void {
  const { doc } = editor;
  const { paintOf, repainted } = editedPaints(editor);
  for (const id of ids) {
    const node = doc.get(id);
    const paint = node && change(paintOf(node));
    if (paint) doc.update(id, repainted(node, paint));
  }
}
