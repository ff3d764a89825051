import { pluralCount } from '../../base/plural-count';
import type { Editor } from '../../core/editor/editor';
import { downloadBlob } from '../../files/deliver-files';
import { safeFileName, stripKnownExtension } from '../../files/format/file-names';
import { pickTextFile } from '../../files/libraries/library-files';
import { pickWithInput } from '../../files/pick-files';
import { decodeTableText, TABLE_FILES } from '../../live/graph/delimited-text';
import { decimalSignIn } from '../../live/graph/read-numbers';
import type { App } from '../../shell/app/app';
import { dataSetsToCsv, importCsvDataSets, loadVariableLibrary, variableLibrary } from './exchange-data-sets';

/** Creates data sets from a table that the user picks. Returns their number, or 0 after an error. */
export async function importDataSets(app: App, editor: Editor | null): Promise<number> {
  const [file] = await pickWithInput(TABLE_FILES, { multiple: false });
  if (!file || !editor) return 0;
  const { doc } = editor;
  try {
    const text = decodeTableText(new Uint8Array(await file.arrayBuffer()));
    return doc.transact('Import Data Sets', () =>
      importCsvDataSets(doc, text, decimalSignIn(navigator.language)),
    );
  } catch (error) {
    const message = (error as Partial<Error>)?.message || 'Could not import the data sets.';
    app.notify(message, { error: true });
    return 0;
  }
}

export const exportDataSets = (editor: Editor): Promise<void> =>
  download(editor, dataSetsToCsv(editor.doc), 'text/csv', '.csv');

/** Loads a variable library that the user picks. */
export async function loadLibrary(app: App, { doc }: Editor): Promise<void> {
  const file = await pickTextFile('.json,application/json');
  if (!file) return;
  const loaded = doc.transact('Load Variable Library', () => loadVariableLibrary(doc, file.text));
  if (!loaded) {
    app.notify('This file is not a variable library.', { error: true });
    return;
  }
  const variables = pluralCount(loaded.added, 'new variable');
  app.notify(`Loaded ${variables} and ${loaded.dataSets} data sets.`, { polite: true });
}

export const saveLibrary = (editor: Editor): Promise<void> =>
  download(editor, variableLibrary(editor.doc), 'application/json', ' Variables.json');

function download({ name }: Editor, text: string, type: string, ending: string): Promise<void> {
  const base = safeFileName(stripKnownExtension(name), 'Variables');
  return downloadBlob(new Blob([text], { type }), `${base}${ending}`);
}
