/*
 * Dialogs that add a view to the document's list or edit that list. Both wait for the user first
 * and write in one transaction afterwards; cancelling leaves the document untouched.
 */
import { roundTo } from '../../base/numbers';
import { withListChanges } from '../../core/document/list-edits';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { editNamedListDialog } from '../panels/named-list-editor';
import { captureView, type SavedView, savedViews } from './saved-views';

/** Asks for a name and saves the current view in the document. */
export async function newView(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  // With two saved views this offers View 3. It counts entries and does not check for names in
  // use.
  const offered = `View ${savedViews(doc).length + 1}`;
  const values = await app.dialogs.form<{ name: string }>({
    title: 'New View',
    fields: [{ key: 'name', label: 'Name', type: 'text', value: offered }],
  });
  if (!values) return;
  // Captured after the dialog closes; a blank name falls back to the offered one.
  const view = captureView(editor, values.name.trim() || offered);
  doc.transact('New View', () => doc.updateRoot({ views: [...savedViews(doc), view] }));
}

export async function editViewsDialog({ doc }: Editor, app: App): Promise<void> {
  const shown = savedViews(doc);
  const views = await editNamedListDialog<SavedView>(app, {
    title: 'Edit Views',
    items: shown,
    label: 'Saved views',
    empty: 'No saved views.',
    fallback: 'View',
    // Zoom 1.5 with rotation 30 reads 150%, 30°; a rotation of zero or none is left out.
    detail: ({ zoom, rotation }) =>
      `${roundTo(zoom * 100, 1)}%${rotation ? `, ${Math.round(rotation)}°` : ''}`,
    keepsPlace: true,
  });
  if (!views) return;
  // Reads the list again, since it may have changed while the dialog was open; `shown` is the
  // state the edits started from.
  doc.transact('Edit Views', () => doc.updateRoot({ views: withListChanges(savedViews(doc), shown, views) }));
}
