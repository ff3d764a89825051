/*
 * Opens the exceptions editor on the stored preference, starting with the language of new type.
 * The editor works on its own map, so the preference changes only after OK.
 */
import type { App } from '../../../shell/app/app';
import { ensureTypeDefaults } from '../../../type/attributes/type-targets';
import { hyphenationExceptionsEditor } from './exceptions-editor';

/** Opens a dialog for hyphenation exceptions. Returns whether the user confirmed the changes. */
export async function hyphenationExceptionsDialog(app: App): Promise<boolean> {
  const { language } = ensureTypeDefaults(app).char;
  const editor = hyphenationExceptionsEditor(app.prefs.get('hyphenationExceptions'), language);
  const map = await app.dialogs.open({
    title: 'Hyphenation Exceptions',
    className: 'spelling',
    body: editor.element,
    initialFocus: () => editor.element.querySelector('input'),
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: editor.value }],
  });
  // Canceling gives no map. A map without entries is still truthy, so deleting the last exception
  // is stored too.
  if (!map) return false;
  app.prefs.set('hyphenationExceptions', map as ReturnType<typeof editor.value>);
  return true;
}
