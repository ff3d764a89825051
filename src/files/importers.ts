import type { Document } from '../core/document/document';
import type { PickerFileType } from './local-pickers';

/** A document made from a foreign file, with what could not be taken over. */
export type ImportedDocument = Document & { importWarnings?: string[] };

/** What opens files that are no documents of the program; the import features fill it in. */
export interface AppImporters {
  svg?(text: string, options: { name: string }): Promise<ImportedDocument | null | undefined>;
  /** The format of a file by its name and its first bytes. */
  detect?(name: string, start: Uint8Array): string | null | undefined;
  open?(
    bytes: Uint8Array,
    options: { name: string; format: string },
  ): Promise<ImportedDocument | null | undefined>;
  report?(warnings: string[]): unknown;
  /** Extensions with their dot. */
  openExtensions?: readonly string[];
  openTypes?: readonly PickerFileType[];
}

declare module '../shell/app/app' {
  interface AppExtras {
    importers?: AppImporters;
  }
}
