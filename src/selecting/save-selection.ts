/*
 * Stores the top-level selection of an editor as a named list of object ids in the root record of
 * the document. Saving goes through a form and, for a name already taken, a confirmation, while
 * updating swaps the ids of the current entry without asking. Both build a new array and pass it
 * to one setter, which writes it in a labelled transaction.
 */
import { UserError } from '../base/user-error';
import type { Document } from '../core/document/document';
import { newId } from '../core/document/ids';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { currentSavedSelection, type SavedSelection, savedSelectionsOf } from './saved-selections';

/** Asks for a name and saves the selection in the document. */
export async function saveSelection(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  const values = await app.dialogs.form<{ name: string }>({
    title: 'Save Selection',
    fields: [
      { key: 'name', label: 'Name', type: 'text', value: `Selection ${savedSelectionsOf(doc).length + 1}` },
    ],
  });
  const name = values?.name.trim();
  if (!name) return;
  const replaces = savedSelectionsOf(doc).some(saved => saved.name === name);
  const isSure =
    !replaces ||
    (await app.dialogs.confirm({
      title: 'Save Selection',
      message: `Replace the saved selection "${name}"?`,
      okLabel: 'Replace',
    }));
  if (!isSure) return;
  const saved = { id: newId('sel'), name, ids: [...editor.topSelection()] };
  // Filtering by name drops the entry being replaced, so the new one gets a fresh id and goes to
  // the end: with A and B saved, saving A again gives B, A.
  const others = savedSelectionsOf(doc).filter(each => each.name !== name);
  setSavedSelections(doc, 'Save Selection', [...others, saved]);
  editor.activeSavedSelection = saved.id;
}

/** Replaces the objects of the current saved selection with the selected ones. */
export function updateSavedSelection(editor: Editor, app: App): void {
  const { doc } = editor;
  const current = currentSavedSelection(editor);
  if (!current) throw new UserError('Save or choose a saved selection first.');
  const updated = { ...current, ids: [...editor.topSelection()] };
  // Comparing by identity works because the current entry was found in this same list. The entry
  // keeps its id, name and place.
  const selections = savedSelectionsOf(doc).map(each => (each === current ? updated : each));
  setSavedSelections(doc, 'Update Selection', selections);
  app.notify(`Updated the saved selection "${current.name}".`, { polite: true });
}

export function setSavedSelections(doc: Document, label: string, savedSelections: SavedSelection[]): void {
  doc.transact(label, () => doc.updateRoot({ savedSelections }));
}
