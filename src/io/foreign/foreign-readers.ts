import type { ImportedDocument } from '../../files/imported-document';
import type { PickerFileType } from '../../files/local-pickers';
import type { App } from '../../shell/app/app';
import type { ForeignFormat } from './detect-format';

/** Makes documents of files that no browser understands as drawings. */
export interface ForeignReader {
  /** Extensions with their dot, as the Open dialogs offer them. */
  types: PickerFileType;
  /** Nothing when the user cancelled. */
  open(app: App, bytes: Uint8Array, fileName: string): Promise<ImportedDocument | null>;
}

/** A format without a reader isn't recognised, so that the user is told what can be opened. */
export const foreignReaders = new Map<ForeignFormat, ForeignReader>();

/** Adds a format to those that File > Open and the start screen take. */
export function registerForeignReader(app: App, format: ForeignFormat, reader: ForeignReader): void {
  foreignReaders.set(format, reader);
  const { openExtensions = [], openTypes = [], ...others } = app.importers ?? {};
  app.importers = {
    ...others,
    openExtensions: [...openExtensions, ...Object.values(reader.types.accept).flat()],
    openTypes: [...openTypes, reader.types],
  };
}
