/*
 * Lets the user rename, delete and try out a document's saved selections. Renames and deletions
 * collect in a map while the dialog is open, and the document's list is written only after OK. The
 * Select button is the exception, because it acts on the editor at once.
 */
import { withListChanges } from '../core/document/list-edits';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { setListContent } from '../shell/panels/list-content';
import { buildElement } from '../shell/ui/build-element';
import { emptyNote, iconButton } from '../shell/ui/small-controls';
import { setSavedSelections } from './save-selection';
import { chooseSavedSelection, type SavedSelection, savedSelectionsOf } from './saved-selections';
import './edit-selections-dialog.css';

/** Opens the dialog to rename, delete and try out saved selections. */
export async function editSelectionsDialog(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  if (!savedSelectionsOf(doc).length) {
    app.notify('There are no saved selections in this document.');
    return;
  }
  // Kept as the baseline for the merge after OK, which compares it with the list as it is by then.
  const shown = savedSelectionsOf(doc);
  // Keyed by the saved object, in row order. Renaming sets an existing key, so rows keep their
  // place, and the saved objects themselves stay unchanged.
  const names = new Map(shown.map(saved => [saved, saved.name]));
  const list = buildElement('div.saved-selections', { role: 'list', 'aria-label': 'Saved selections' });
  const render = (): void => {
    const rows = [...names.keys()].map(row);
    setListContent(list, rows, emptyNote('No saved selections.'));
  };
  const remove = (saved: SavedSelection): void => {
    // Must be read before the entry is deleted, since it decides which row gets the focus.
    const place = [...names.keys()].indexOf(saved);
    names.delete(saved);
    render();
    const inputs = list.querySelectorAll('input');
    // Deleting the last of three rows gives place 2 with two inputs left, so index 1 gets the
    // focus. With no rows left the index is -1 and nothing is focused.
    inputs[Math.min(place, inputs.length - 1)]?.focus();
  };
  const row = (saved: SavedSelection): HTMLElement => {
    // Ids of objects that are no longer in the document aren't counted.
    const count = saved.ids.filter(id => doc.has(id)).length;
    const name: HTMLInputElement = buildElement('input', {
      type: 'text',
      'aria-label': 'Selection name',
      value: names.get(saved),
      // Stored on each keystroke, because deleting a row rebuilds all inputs from the map.
      oninput: () => names.set(saved, name.value),
    });
    return buildElement(
      'div.saved-selection',
      { role: 'listitem' },
      name,
      buildElement('span.saved-selection-size', `${count} ${count === 1 ? 'object' : 'objects'}`),
      buildElement(
        'button.btn.small',
        { type: 'button', onclick: () => chooseSavedSelection(editor, saved) },
        'Select',
      ),
      iconButton('trash', `Delete ${saved.name}`, () => remove(saved)),
    );
  };
  render();
  // Evaluated from the map's final state. A name that is blank after trimming drops its entry,
  // just like deleting it.
  const kept = () =>
    Array.from(names, ([saved, name]) => ({ ...saved, name: name.trim() })).filter(({ name }) => name);
  const answer = await app.dialogs.open({
    title: 'Edit Selection',
    body: list,
    buttons: [{ label: 'Cancel' }, { label: 'OK', value: kept, primary: true }],
    hasPreview: true,
  });
  // An empty array is truthy, so deleting all selections still gets past this check.
  if (!answer) return;
  const selections = withListChanges(savedSelectionsOf(doc), shown, answer as SavedSelection[]);
  setSavedSelections(doc, 'Edit Selection', selections);
}
