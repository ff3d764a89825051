/*
 * Moves swatch libraries between the app and files. Import picks one file, reads its bytes and
 * lets parseSwatchFile detect the format from the content. Export asks for a name and format, then
 * passes the swatches to the matching writer and downloads the result.
 */
import { downloadBlob, safeFileName } from '../../files/deliver-files';
import { downloadLibraryFile } from '../../files/libraries/library-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import type { LibrarySwatch, SwatchLibrary } from './library-swatch';
import { parseSwatchFile, writeGpl, writeSwatchCss } from './palette-texts';
import { writeSwatchExchange } from './swatch-exchange';

const SWATCHES_FORMAT = 'tessary-swatches';
/**
 * Only narrows the file picker; the extension doesn't decide how a file is read. CSS is absent
 * because it can be exported but not read back.
 */
const READABLE = '.json,.tqwx,.gpl,.txt,application/json,text/plain';

/**
 * The values double as file extensions in the export below.
 */
export type SwatchExportFormat = 'json' | 'tqwx' | 'css' | 'gpl';

const FORMATS: readonly { value: SwatchExportFormat; label: string }[] = [
  { value: 'json', label: 'Swatch library (.json): colors, gradients and patterns' },
  { value: 'tqwx', label: 'Swatch exchange (.tqwx): colors with their types, color groups and gradients' },
  { value: 'css', label: 'CSS custom properties (.css): colors and gradients' },
  { value: 'gpl', label: 'Text palette (.gpl): colors only' },
];

/** Asks for a file and reads its swatches. */
export async function importSwatchLibrary(app: App): Promise<SwatchLibrary | null> {
  const [file] = await pickWithInput(READABLE, { multiple: false });
  // A canceled dialog and a file that can't be read both end in null without a message. Only a
  // file that was read but has no usable swatches causes the notification.
  const bytes = await file?.arrayBuffer().catch(() => null);
  if (!file || !bytes) return null;
  const library = parseSwatchFile(new Uint8Array(bytes), file.name);
  // The name may come from the file's content, so a palette named "Autumn" gets the id
  // "file-Autumn" whatever the file is called. Files with equal names share an id.
  if (library) return { id: `file-${library.name}`, ...library };
  app.notify('That file has no swatches this app can read.');
  return null;
}

/** Exports swatches to a file. A dialog asks for the name and format. */
export async function exportSwatchLibraryDialog(
  app: App,
  swatches: readonly LibrarySwatch[],
  { format = 'json' }: { format?: SwatchExportFormat } = {},
): Promise<void> {
  const answer = await app.dialogs.form<{ name: string; format: SwatchExportFormat }>({
    title: 'Export Swatch Library',
    fields: [
      { key: 'name', label: 'Library Name', type: 'text', value: 'Swatches' },
      { key: 'format', label: 'Format', type: 'radio', value: format, options: FORMATS },
    ],
  });
  if (!answer) return;
  // A blank name falls back here, so the text inside the file has a name too, not just the file
  // name.
  const name = answer.name.trim() || 'Swatches';
  const deliver = (content: BlobPart, type: string) =>
    downloadBlob(new Blob([content], { type }), `${safeFileName(name, 'Swatches')}.${answer.format}`);
  switch (answer.format) {
    case 'gpl':
      return deliver(writeGpl(name, swatches), 'text/plain');
    case 'css':
      return deliver(writeSwatchCss(name, swatches), 'text/css');
    case 'tqwx':
      return deliver(writeSwatchExchange(swatches), 'application/octet-stream');
    // JSON goes through the shared library writer, which gets the format marker and does its own
    // download.
    default:
      return downloadLibraryFile(SWATCHES_FORMAT, name, swatches, 'swatches');
  }
}
