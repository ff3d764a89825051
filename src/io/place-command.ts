/*
 * Gets files from the user and hands them to `placeFiles` around the center of the view. If stored
 * files can be picked, a dialog asks for the source first; otherwise the device's picker opens at
 * once. Both sources end in one list of `File` objects, so the placing doesn't depend on where
 * they came from. The editor is remembered at the start, because the user may switch documents
 * during the waits.
 */
import { canSaveToCirrane } from '../files/deliver-files';
import { extensionsOf, formatOf } from '../files/file-formats';
import { baseName } from '../files/format/file-names';
import { pickWithInput } from '../files/pick-files';
import { picked } from '../files/picker-result';
import { toMilliseconds } from '../files/store/storage-backend';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import type { StoredFile } from './pictures/place-image';
import './place-command.css';
import { placeableFormats, placeFiles } from './place-file';

/** How far files that are placed together lie apart, in points. */
const STEP = 12;

/** Places files that the user chooses, from this device or from the storage, in the middle of the view. */
export async function placeCommand(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const source = hasStoredFiles(app) ? await askSource(app) : 'device';
  if (!source) return;
  let files: File[];
  try {
    files = source === 'device' ? await pickWithInput(acceptedByInput()) : await pickStoredFiles(app);
  } catch (error) {
    app.notify((error as Partial<Error>)?.message || 'Could not read the file.', { error: true });
    return;
  }
  // Nothing is placed if another document came to the front while the user was choosing. Three
  // files would get offsets of 0, 12 and 24 points, both to the right and down.
  if (app.editor === editor) await placeFiles(app, editor, files, editor.view.center, STEP);
}

function acceptedByInput(): string {
  return placeableFormats()
    .flatMap(format => [...extensionsOf(format), ...Object.keys(format.types)])
    .join();
}

/** On a phone's own store its picker is the device's: there is nothing to choose between. */
function hasStoredFiles(app: App): boolean {
  return canSaveToCirrane(app) && !!app.cirrane!.ui!.showOpenFilePicker && !app.cirrane!.offline;
}

async function askSource(app: App): Promise<'device' | 'storage' | undefined> {
  const names = (isPicture: boolean) =>
    placeableFormats()
      .filter(({ group }) => (group === 'Images') === isPicture)
      .map(({ name }) => name)
      .join(', ');
  const storage = app.cirrane!.placeOf ? 'Your Files' : 'Cirrane';
  // The buttons are built before the dialog opens, so their handlers read this variable only on a
  // click, when `onOpen` has set it.
  let choose: (source: string) => void;
  const button = (source: string, label: string, iconName: string) =>
    buildElement('button.btn', { type: 'button', onclick: () => choose(source) }, icon(iconName), label);
  const fromDevice = button('device', 'From This Device...', 'file-down');
  return app.dialogs.open({
    title: 'Place',
    className: 'place-source',
    body: buildElement(
      'div',
      buildElement(
        'p',
        `Place artwork (${names(false)}) or an image (${names(true)}) in the center of the view.`,
      ),
      fromDevice,
      button('storage', `From ${storage}...`, 'folder-open'),
    ),
    buttons: [{ label: 'Cancel' }],
    initialFocus: () => fromDevice,
    onOpen: ({ close }) => {
      choose = close;
    },
  }) as Promise<'device' | 'storage' | undefined>;
}

/** Lets the user choose among stored files; each remembers where it came from. */
async function pickStoredFiles(app: App): Promise<File[]> {
  const { ui, fs } = app.cirrane!;
  const items = await picked(
    ui!.showOpenFilePicker!({ multiple: true, accept: placeableFormats().flatMap(extensionsOf) }),
  );
  const files: File[] = [];
  // The picker's answer may be a single item, a list or nothing. Wrapping and flattening makes a
  // list of each, an empty one for nothing.
  for (const item of [items ?? []].flat()) {
    const blob = item.read ? await item.read() : await fs.read(item.path!);
    files.push(fileOf(item, blob));
  }
  return files;
}

function fileOf({ name, path, modified }: CloudItem, blob: Blob): StoredFile {
  // `||` also passes over an empty name, which would leave the file without an extension to tell
  // its format by.
  const fileName = name || baseName(path ?? '') || 'image';
  // A type that the blob lacks is taken from the format that the file name points to, and a
  // missing time becomes the current one.
  const file: StoredFile = new File([blob], fileName, {
    type: blob.type || Object.keys(formatOf({ name: fileName })?.types ?? {})[0],
    lastModified: toMilliseconds(modified) || Date.now(),
  });
  if (path) file.cirranePath = path;
  return file;
}
