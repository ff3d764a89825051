import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { paintTargets } from '../../editing/operations/apply-paint';
import { type EditedPaints, furtherPaints } from '../../editing/operations/paint-style-hooks';

/** What the Gradient tool works on: the focused paint of each selected object, or a further one that was chosen. */
export function editedPaints(editor: Editor): EditedPaints {
  const { focusPaint } = editor;
  return (
    furtherPaints.edited?.(editor) ?? {
      nodes: paintTargets(editor),
      paintOf: node => node[focusPaint],
      repainted: (_, paint) => ({ [focusPaint]: paint }),
    }
  );
}

/** The same of one object as it is by now. */
export function editedPaintOf(editor: Editor, { id }: Node): Paint | null | undefined {
  const node = editor.doc.get(id);
  return node && editedPaints(editor).paintOf(node);
}

/** Gives objects another paint where `change` answers one. */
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
