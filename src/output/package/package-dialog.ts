/*
 * Asks for package options, builds the files and their zip archive under a progress display, and
 * delivers the archive. A cancelled dialog, an interrupted run or a delivery without a message
 * ends the command with undefined. Files that couldn't be included don't stop it, but turn the
 * final notice into an error that names some of them.
 */
import { createZip } from '../../base/zip';
import { canSaveToCirrane, deliverFiles } from '../../files/deliver-files';
import type { App } from '../../shell/app/app';
import { OPTIONS_HEADING } from '../../shell/ui/form-dialog';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { type PackageOptions, packageDocument, packageName } from './package-document';

/** The maximum number of names in a notification. */
const NAMED = 3;

/**
 * Packages the active document and its dependencies into a zip file. Returns undefined if the user cancels.
 */
export async function packageCommand(app: App): Promise<Blob | undefined> {
  const { editor } = app;
  if (!editor) return;
  const check = (key: keyof PackageOptions, label: string) =>
    ({ key, label, type: 'checkbox', value: true }) as const;
  const options = await app.dialogs.form<PackageOptions>({
    title: 'Package',
    description:
      'Collects the document, its images, the fonts it uses (where their license allows) and a report into one zip file.',
    fields: [
      { key: 'folder', label: 'Folder Name', value: `${packageName(editor)} Folder` },
      OPTIONS_HEADING,
      check('copyLinks', 'Copy Images'),
      {
        ...check('linksFolder', 'Collect Images in a Separate Folder'),
        // A separate folder has no meaning if the images aren't copied, so this follows the
        // checkbox above.
        disabled: ({ copyLinks }) => !copyLinks,
      },
      check('includeFonts', 'Copy Fonts Used in Document'),
      check('report', 'Create Report'),
    ],
    okLabel: 'Package',
  });
  if (!options) return;
  const packed = await runWithProgress(app, 'Packaging', async (_, signal) => {
    const { entries, base, missing } = await packageDocument(app, editor, options, signal);
    // packageDocument passes the signal on just to the copying of named pictures, and createZip
    // doesn't receive it. The checks before and after zipping catch a cancellation during the
    // other steps.
    signal.throwIfAborted();
    const archive = await createZip(entries);
    signal.throwIfAborted();
    return { archive, base, missing };
  });
  if (!packed) return;
  const { archive, base, missing } = packed;
  const dest = canSaveToCirrane(app) ? 'cirrane' : 'device';
  const message = await deliverFiles(app, [{ name: `${base}.zip`, blob: archive }], { dest });
  if (!message) return;
  if (!missing.length) app.notify(message);
  else app.notify(`${message} Not included: ${listed(missing)}.`, { error: true, timeout: 10_000 });
  return archive;
}

/**
 * Shortens long lists: five names give 'a, b, c and 2 more', while three are listed without a
 * suffix.
 */
function listed(names: readonly string[]): string {
  const more = names.length - NAMED;
  return names.slice(0, NAMED).join(', ') + (more > 0 ? ` and ${more} more` : '');
}
