import type { Document } from '../core/document/document';
import { displayName } from '../core/live/display-name';
import { buildElement } from '../shell/ui/build-element';
import type { LayerRowView } from './layer-row-view';

/**
 * Replaces a row's name with a text field. Enter and blur rename the node, Escape cancels. After a key, the
 * focus returns to where it was.
 */
export function renameInRow(doc: Document, view: LayerRowView): void {
  const { id } = view;
  const node = doc.get(id);
  if (!node || view.isRenaming) return;
  const shown = node.name || displayName(node);
  const before = document.activeElement as HTMLElement;

  const finish = (commit: boolean, byKeyboard: boolean): void => {
    if (!view.isRenaming) return;
    view.endRename();
    if (commit && input.value !== shown && doc.has(id))
      doc.transact('Rename', () => doc.update(id, { name: input.value.trim() }));
    if (byKeyboard) before.focus({ preventScroll: true });
  };
  const input = buildElement('input.row-rename', {
    type: 'text',
    'aria-label': 'Name',
    value: shown,
    spellcheck: 'false',
    onblur: () => finish(true, false),
    onkeydown: event => {
      event.stopPropagation();
      if (event.isComposing) return;
      if (event.key === 'Enter' || event.key === 'Escape') finish(event.key === 'Enter', true);
    },
  });
  view.startRename(input);
  input.focus();
  input.select();
}
