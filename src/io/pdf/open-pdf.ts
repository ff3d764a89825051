/*
 * Turns the bytes of a PDF file into a new document or into an object placed in an open one. Both
 * ways first refuse other files, look for installed fonts and open the file's info, then get the
 * user's choices and import under a progress display. A null from the info or from a dialog ends
 * the call with null before anything is imported. The font search is awaited before the family
 * names are read for the dialogs and the importer.
 */
import { UserError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import { isPdfBytes } from '../../engines/pdf/objects/text-strings';
import { familyNames } from '../../engines/type/fonts/catalog';
import { findInstalledFonts } from '../../engines/type/fonts/load-fonts';
import { fileBaseName } from '../../files/format/file-names';
import type { ImportedDocument } from '../../files/imported-document';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import type { PlaceOptions } from '../importers';
import { placeImported } from '../place/place-imported';
import { placeTargetLayer } from '../place/place-target';
import { openPdfDialog } from './dialogs/open-pdf-dialog';
import { openPDFInfo } from './dialogs/pdf-info';
import { placePdfDialog } from './dialogs/place-pdf-dialog';
import { importPdfPage, importPdfPages } from './read/import-pages';

/**
 * Throws a UserError unless the bytes are those of a PDF file. Callers run it before the font
 * search and the dialogs, so a wrong file is refused without any question.
 */
function refuseOthers(bytes: Uint8Array, subject: string): void {
  if (isPdfBytes(bytes)) return;
  throw new UserError(
    `${subject} is not a PDF file. ` +
      'Files from vector editors open here only when they were saved with PDF compatibility.',
  );
}

/** Opens pages of a PDF file as a document. Returns null when the user cancels. */
export async function openPdf(
  app: App,
  bytes: Uint8Array,
  fileName: string,
): Promise<ImportedDocument | null> {
  refuseOthers(bytes, `"${fileName}"`);
  await findInstalledFonts({ quietly: true });
  const info = await openPDFInfo(app, bytes, fileName);
  if (!info) return null;
  // The saved text mode serves files of one page, which skip the dialog. Pages count from zero, so
  // [0] is the first one.
  const { textMode } = app.prefs.get('interop.pdfOpen');
  const name = fileBaseName(fileName) || 'Untitled';
  const choices =
    info.pages.length > 1
      ? await openPdfDialog(app, info, { name: fileName, families: familyNames() })
      : { pages: [0], textMode };
  if (!choices) return null;
  return runWithProgress(app, 'Opening PDF', (onProgress, signal) =>
    importPdfPages(info.doc, { ...choices, families: familyNames(), name, onProgress, signal }),
  );
}

/** Places a page of a PDF file and returns the id of the new object, or null when the user cancels. */
export async function placePdf(
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions = {},
): Promise<string | null> {
  // Checked before the file is read, so that nobody answers dialogs for a page that has nowhere to
  // go.
  if (!placeTargetLayer(app, editor)) return null;
  const bytes = new Uint8Array(await file.arrayBuffer());
  refuseOthers(bytes, file.name || 'The file');
  await findInstalledFonts({ quietly: true });
  const info = await openPDFInfo(app, bytes, file.name);
  // A null info passes through as null choices, so the one check below covers both and info can be
  // used after it.
  const choices = info && (await placePdfDialog(app, info, { name: file.name, families: familyNames() }));
  if (!choices) return null;
  const placed = await runWithProgress(app, 'Importing PDF', (_, signal) =>
    importPdfPage(info.doc, { ...choices, families: familyNames(), signal }),
  );
  if (!placed) return null;
  const stem = fileBaseName(file.name) || 'Untitled';
  // An empty name counts as none, because || is used here rather than ??.
  const given = options.name || stem;
  // The page number tells several placed pages of a file apart.
  const isPageNamed = given === stem && info.pages.length > 1;
  // The chosen page counts from zero: page 0 of a longer Scan.pdf becomes "Scan (page 1)", while a
  // differing name from the options stays as it is.
  const name = isPageNamed ? `${stem} (page ${choices.page + 1})` : given;
  return placeImported(app, editor, placed, { ...options, name });
}
