import type { Editor } from '../../core/editor/editor';
import { familyNames } from '../../engines/type/fonts/catalog';
import { fileBaseName } from '../../files/format/file-names';
import type { ImportedDocument } from '../../files/imported-document';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { documentFromImport, placeResultFromImport } from '../import-document';
import type { PlaceOptions } from '../importers';
import { placeImported } from '../place/place-imported';
import { placeTargetLayer } from '../place/place-target';
import { importEps } from './import-eps';

/** Opens an EPS or PostScript file as a document. Returns null when the user cancels. */
export async function openEps(
  app: App,
  bytes: Uint8Array,
  fileName: string,
): Promise<ImportedDocument | null> {
  const tree = await runWithProgress(app, 'Opening PostScript', (_, signal) =>
    importEps(bytes, { families: familyNames(), signal }),
  );
  return tree && documentFromImport({ ...tree, name: fileBaseName(fileName) || 'Untitled' });
}

/** Places an EPS or PostScript file and returns the id of the new object, or null when the user cancels. */
export async function placeEps(
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions = {},
): Promise<string | null> {
  if (!placeTargetLayer(app, editor)) return null;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const tree = await runWithProgress(app, 'Importing PostScript', (_, signal) =>
    importEps(bytes, { families: familyNames(), signal }),
  );
  if (!tree) return null;
  const name = options.name || fileBaseName(file.name) || 'Untitled';
  return placeImported(app, editor, placeResultFromImport(tree), { ...options, name });
}
