/*
 * Lets the user try passwords within one dialog. The form's `read` hands the typed text to
 * `attempt`: a result ends the dialog, while null or a thrown error becomes an `EntryError` at the
 * field.
 */
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { askEntries, EntryError, formKit } from '../../../shell/ui/form-kit';

/**
 * Asks for a password until `attempt` returns a result, and returns that result. Returns null when the user
 * cancels. The password isn't stored.
 */
export async function pdfPasswordDialog<T>(
  app: App,
  { name, attempt }: { name?: string; attempt(password: string): T | null },
): Promise<T | null> {
  const field = buildElement('input', {
    type: 'password',
    autocomplete: 'off',
    spellcheck: 'false',
  });
  const show = formKit.checkbox('Show password', false);
  show.input.addEventListener('change', () => {
    field.type = show.input.checked ? 'text' : 'password';
    field.focus();
  });
  const read = (): T => {
    // An empty password is attempted as well; only the message differs if it fails. This message
    // is for a null result, and an error replaces it with its own.
    let message = field.value ? 'That password is not correct. Try again.' : 'Enter the password.';
    try {
      const opened = attempt(field.value);
      if (opened) return opened;
    } catch (error) {
      message = (error as Partial<Error>).message || 'The file could not be opened.';
    }
    // Selects the rejected password, so that typing replaces it.
    field.select();
    throw new EntryError(message, field);
  };
  const help =
    'This PDF is protected. Enter its password to open it. ' +
    'The password is used only to read the file and is not saved.';
  try {
    const opened = await askEntries(app, {
      title: 'Password Required',
      okLabel: 'Open',
      body: [
        ...(name ? [buildElement('p.form-file-name', name)] : []),
        buildElement('p.form-description', help),
        buildElement('div.form-rows', formKit.row('Password', field), show.el),
      ],
      initialFocus: field,
      read,
    });
    return opened ?? null;
  } finally {
    // Runs after success, cancel and errors alike, so the password doesn't linger in the input
    // element.
    field.value = '';
  }
}
