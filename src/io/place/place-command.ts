/*
 * Runs the Place command: it asks for a source if cloud files are available, gets the files from
 * that source and passes them to `placeFiles`. The device's input is given extensions and MIME
 * types, the cloud picker only extensions. Leaving the source dialog without a choice ends the
 * command silently, while a failed picker shows a message.
 */
import { extensionsOf } from '../../files/file-formats';
import { fromCloudLabel, hasCloudFiles, pickCirraneFiles } from '../../files/pick-cloud-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import './place-command.css';
import { placeableFormats, placeFiles } from './place-file';

/** Distance in points between files that are placed together. */
const STEP = 12;

/** Lets the user choose files from this device or the cloud, and places them in the center of the view. */
export async function placeCommand(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const source = hasCloudFiles(app) ? await askSource(app) : 'device';
  if (!source) return;
  let files: File[];
  try {
    files =
      source === 'device'
        ? await pickWithInput(acceptedByInput())
        : await pickCirraneFiles(app, placeableFormats().flatMap(extensionsOf));
  } catch (error) {
    // The optional chaining covers a thrown null or undefined, which then gets the general message
    // too.
    app.notify((error as Partial<Error>)?.message || 'Could not read the file.', { error: true });
    return;
  }
  // The pickers are awaited, so the user may have changed documents. The files are then dropped
  // and not placed in a document that is out of view.
  if (app.editor === editor) await placeFiles(app, editor, files, editor.view.center, STEP);
}

function acceptedByInput(): string {
  return placeableFormats()
    .flatMap(format => [...extensionsOf(format), ...Object.keys(format.types)])
    .join();
}

async function askSource(app: App): Promise<'device' | 'cloud' | undefined> {
  const names = (isPicture: boolean) =>
    placeableFormats()
      .filter(({ group }) => (group === 'Images') === isPicture)
      .map(({ name }) => name)
      .join(', ');
  // Set by `onOpen`. The click handlers look it up late, so they can be created before there is a
  // dialog to close.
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
      button('cloud', fromCloudLabel(app), 'folder-open'),
    ),
    buttons: [{ label: 'Cancel' }],
    initialFocus: () => fromDevice,
    onOpen: ({ close }) => {
      choose = close;
    },
  }) as Promise<'device' | 'cloud' | undefined>;
}
