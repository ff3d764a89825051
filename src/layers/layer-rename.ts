import type { Document } from '../core/document/document';
import { displayName } from '../core/live/display-name';
import { buildElement } from '../shell/ui/build-element';
import type { LayerRowView } from './layer-row-view';

/**
 * Replaces a row's name with a text field. Enter and blur rename the node, Escape cancels. `onDone` is called
 * with true if the keyboard ended it.
 */
export function renameInRow(doc: Document, view: LayerRowView, onDone: (byKeyboard: boolean) => void): void {
  const { id } = view;
  const node = doc.get(id);
  if (!node || view.isRenaming) return;
  const shown = node.name || displayName(node);

  const finish = (commit: boolean, byKeyboard: boolean): void => {
    if (!view.isRenaming) return;
    view.endRename();
    if (commit && input.value !== shown && doc.has(id))
      doc.transact('Rename', () => doc.update(id, { name: input.value.trim() }));
    onDone(byKeyboard);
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
