import type { Editor } from '../core/editor/editor';
import type { Point } from '../core/geometry/types';
import type { ImportedDocument } from '../files/imported-document';
import type { PickerFileType } from '../files/local-pickers';
import type { App } from '../shell/app/app';
import type { FileKind } from './file-kinds';
import type { ImageNodeData, PlaceResult } from './import-types';

/**
 * Where features tell which files they can read. Installers fill these tables with functions that import the heavy
 * code when they are first called.
 */

/** The table `App.importers`; a feature adds its entries and keeps those of the others. */
export interface AppImporters {
  svg?(text: string, options: { name: string }): Promise<ImportedDocument | null | undefined>;
  svgNodes?(text: string): Promise<PlaceResult>;
  image?(file: Blob, options?: { name?: string }): Promise<ImageNodeData>;
  /** The format of a file by its name and its first bytes. */
  detect?(name: string, start: Uint8Array): string | null | undefined;
  /** Nothing when the user cancelled. */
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

export interface PlaceOptions {
  /** The document point for the middle of the artwork; absent means the middle of the view. */
  point?: Point;
  /** Absent means true. */
  select?: boolean;
  name?: string;
  /** What was made for a page as large as the artboard lies exactly on that. */
  ontoPage?: boolean;
  /** Tells the files that become one undo step from others. */
  step?: string;
}

/** Places a file into a document and answers the id of the new node; null when nothing was placed. */
export type PlaceFile = (
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions,
) => Promise<string | null>;

/** How each kind of file is placed; what one of them throws is shown to the user. */
export const placeHandlers: { [Kind in FileKind]?: PlaceFile } = {};

/** A picture turned into a format that browsers show. */
export interface DecodedPicture {
  mime: 'image/png';
  bytes: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
  /** Pixels per inch; 0 when the file doesn't say. */
  ppi: number;
  /** The file has further pictures, which aren't taken. */
  isFirst?: boolean;
  /** What the screen shows, so that nobody has to unpack the file again. */
  bitmap?: ImageBitmap;
}

/** Reads pictures that browsers don't; null for bytes of another format. */
export type RasterDecoder = (bytes: Uint8Array, fileName: string) => Promise<DecodedPicture | null>;

/** Asked in order for what is neither PNG, JPEG, GIF nor WebP. */
export const rasterDecoders: RasterDecoder[] = [];
