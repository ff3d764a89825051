import type { FileBinding } from '../core/editor/editor-types';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { showDialog } from '../shell/ui/dialogs';
import { APPDATA_DIR, defaultDir, hasCloudStorage } from './file-locations';
import {
  baseName,
  DOCUMENT_EXTENSION,
  joinPath,
  stripKnownExtension,
  withExtension,
} from './format/file-names';
import { orCanceled, SAVE_TYPES } from './local-pickers';
import { withoutFirstPart } from './recovery-dialog';
import { mayReplace } from './replace-dialog';
import { fileHandleStore, hasLocalFilePickers } from './store/file-handles';
import type { StorageFailure } from './store/storage-errors';
import './save-dialogs.css';

export type FailureAnswer = 'retry' | 'saveAs' | 'download' | undefined;

/** Explains why a document couldn't be saved, and offers alternatives. */
export function couldNotSaveDialog(
  name: string,
  { kind, message }: StorageFailure,
  { canSaveAs = true } = {},
): Promise<FailureAnswer> {
  const elsewhere = canSaveAs && (kind === 'permission' || kind === 'missing');
  return showDialog({
    title: 'Could Not Save',
    className: 'message',
    body: buildElement(
      'div.save-failure',
      buildElement('p', `"${name}" could not be saved.`),
      buildElement('p.muted', message),
    ),
    buttons: [
      { label: 'Save a Copy to This Computer', value: 'download', left: true },
      elsewhere ? { label: 'Save As...', value: 'saveAs' } : { label: 'Cancel' },
      { label: 'Retry', value: 'retry', primary: true },
    ],
  }) as Promise<FailureAnswer>;
}

/** Asks before a save overwrites changes that were made elsewhere. */
export function changedElsewhereDialog(name: string): Promise<'replace' | 'saveAs' | undefined> {
  return showDialog({
    title: 'File Changed',
    className: 'message',
    body: buildElement(
      'div',
      buildElement('p', `"${name}" was changed in another window or program since it was opened here.`),
      buildElement('p.muted', 'Replacing it discards those changes. Save As keeps both.'),
    ),
    buttons: [
      { label: 'Replace', value: 'replace', left: true, danger: true },
      { label: 'Cancel' },
      { label: 'Save As...', value: 'saveAs', primary: true },
    ],
  }) as Promise<'replace' | 'saveAs' | undefined>;
}

/** Where to save a document. With `isNew`, no other file may be replaced without asking. */
export interface SaveTarget {
  file: FileBinding;
  isNew?: boolean;
}

/**
 * Asks where to save a document: in the user's cloud, on this computer, or as a download if the browser can't
 * write files. Returns undefined if the user cancels.
 */
export async function chooseSaveTarget(
  app: App,
  name: string,
  copy: boolean,
): Promise<SaveTarget | undefined> {
  if (!hasCloudStorage(app) && app.onSignIn && app.prefs.get('filesOfferSignIn')) {
    const answer = await offerSignIn(app, copy);
    if (answer === 'signin') await app.onSignIn();
    if (answer !== 'local' && !hasCloudStorage(app)) return undefined;
  }
  if (hasCloudStorage(app)) {
    const usesPicker = app.prefs.get('filesSaveDialog') === 'cirrane';
    return usesPicker ? { file: { kind: 'cirrane', name } } : saveAsDialog(app, name, copy);
  }
  if (hasLocalFilePickers()) {
    try {
      const handle = await orCanceled(window.showSaveFilePicker!({ suggestedName: name, types: SAVE_TYPES }));
      if (!handle) return undefined;
      const handleId = await fileHandleStore.idOf(handle);
      return { file: { kind: 'local', name: handle.name, handle, handleId } };
    } catch {
      // Continues with a download.
    }
  }
  return { file: { kind: 'download', name } };
}

/** Offers to sign in before saving. */
async function offerSignIn(app: App, copy: boolean): Promise<'signin' | 'local' | undefined> {
  const never = buildElement('input', { type: 'checkbox' });
  const answer = await showDialog({
    title: copy ? 'Save a Copy' : 'Save',
    className: 'message',
    body: buildElement(
      'div',
      buildElement(
        'p',
        'Sign in to save to your Cirrane cloud. Your files stay in your own storage and open from any device.',
      ),
      buildElement('p.muted', 'Or save the file to this computer instead.'),
      buildElement('label.save-check', never, "Don't ask again"),
    ),
    buttons: [
      { label: 'Save to This Computer', value: 'local', left: true },
      { label: 'Cancel' },
      { label: 'Sign In', value: 'signin', primary: true },
    ],
  });
  if (answer && never.checked) app.prefs.set('filesOfferSignIn', false);
  return answer as 'signin' | 'local' | undefined;
}

/** Asks for a file name in the user's cloud. Returns undefined if the user cancels. */
async function saveAsDialog(app: App, name: string, copy: boolean): Promise<SaveTarget | undefined> {
  const { cirrane } = app;
  let folder = await defaultDir(app, { prompt: false });
  const field = buildElement('input', {
    type: 'text',
    id: 'save-name',
    value: stripKnownExtension(name),
    spellcheck: false,
    autocomplete: 'off',
  });
  const error = buildElement('p.form-error', { role: 'alert' });
  const where = folder === APPDATA_DIR ? 'Tessary app folder' : withoutFirstPart(folder);
  const mayAsk = folder === APPDATA_DIR && cirrane?.perms?.request && app.prefs.get('filesUseDocuments');
  const target = () => joinPath(folder, withExtension(field.value.trim()));
  const device = globalThis.FabrioHost
    ? { storage: ' in local application storage', otherWay: 'Export through Android...' }
    : { storage: ' in this browser', otherWay: 'Save to This Device...' };

  let isNew = false;
  const fileThere = (): SaveTarget => ({
    file: { kind: 'cirrane', path: target(), name: baseName(target()) },
    isNew,
  });
  const validate = async () => {
    if (!field.value.trim()) {
      error.textContent = 'Enter a file name.';
      field.focus();
      return false;
    }
    // Asks for access to the documents folder.
    if (folder === APPDATA_DIR) folder = await defaultDir(app, { prompt: true });
    try {
      const answer = await mayReplace(cirrane!.fs, target());
      isNew = answer === 'free';
      return !!answer;
    } catch {
      // Writing will report the error and offer alternatives. `isNew` prevents replacing a file.
      isNew = true;
      return true;
    }
  };

  return showDialog({
    title: copy ? 'Save a Copy' : 'Save As',
    describedBy: 'save-where',
    body: buildElement(
      'div.save-form',
      buildElement('label', { for: 'save-name' }, 'File name'),
      buildElement('div.save-name', field, buildElement('span', DOCUMENT_EXTENSION)),
      buildElement(
        'p.muted',
        { id: 'save-where' },
        cirrane?.placeOf
          ? `Saves to ${cirrane.placeOf(folder)}.`
          : `Saves to Your files (${where})${cirrane?.offline ? device.storage : ''}.`,
      ),
      mayAsk &&
        buildElement(
          'p.muted',
          'Tip: allow access to your Documents folder when asked to keep your files in Documents/Tessary.',
        ),
      error,
    ),
    initialFocus: () => field,
    buttons: [
      {
        label: cirrane?.offline ? device.otherWay : 'Choose Folder...',
        left: true,
        value: () => ({ file: { kind: 'cirrane', name: withExtension(field.value) } }),
      },
      { label: 'Cancel' },
      { label: 'Save', primary: true, validate, value: fileThere },
    ],
  }) as Promise<SaveTarget | undefined>;
}
