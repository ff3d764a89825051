import type { WorkControls } from '../base/long-work';
import type { DocumentView } from '../core/document/document-view';
import type { Editor } from '../core/editor/editor';
import type { ExportRegion } from '../core/editor/export-region';
import type { Rect } from '../core/geometry/types';
import type { RasterExportOptions } from '../raster/raster-export-options';
import type { App } from '../shell/app/app';
import type { FormKit } from '../shell/ui/form-kit';
import type { SvgExportOptions } from './svg/writer/svg-export-options';

/** The table `App.exporters`; every entry loads its writer when it is first called. */
export interface AppExporters {
  /** SVG text; of the active artboard where the region says nothing. */
  svg?(editor: Editor, options?: ExportRegion & SvgExportOptions): Promise<string>;
  /** A PNG, JPEG or WebP file. */
  raster?(editor: Editor, options?: ExportRegion & RasterExportOptions): Promise<Blob>;
  /** A small PNG file of an artboard, the first if it has no other; null without any. */
  thumbnail?(editor: Editor, options?: { size?: number; artboard?: number }): Promise<Blob | null>;
}

/** A picture as the amounts of the four process inks, a byte for each, pixel by pixel. */
export interface InkPicture {
  width: number;
  height: number;
  inks: Uint8Array;
  /** That of the press which the amounts are meant for. */
  profile: Uint8Array | null;
}

declare module '../shell/app/app' {
  interface AppExtras {
    exporters?: AppExporters;
    /** A part of a document as it is printed; null where the press isn't known. */
    inkPixels?(
      doc: DocumentView,
      rect: Rect,
      options: { scale: number; ids?: readonly string[] | null },
    ): Promise<InkPicture | null>;
  }
}

/** A file's content; `fileExt` names another extension than that of its format. */
export type ExportedFile = Blob & { fileExt?: string };

/** What a format asks for, and by what its work is followed and cancelled. */
export type FormatOptions = Record<string, unknown> & WorkControls;

/** The controls of an options dialog. `read` throws an error with the wrong input as its `field`. */
export interface OptionsForm {
  fields: HTMLElement[];
  read(): FormatOptions;
}

/** Options for one export, and what may be kept of them for the next. */
export interface AskedOptions {
  options: FormatOptions;
  remembered: FormatOptions;
}

/** A file format that artwork is exported to. */
export interface ExportFormat {
  /** The entry of the format list, as "EPS (eps)". */
  label: string;
  /** Heads the options dialog; absent means the label. */
  title?: string;
  /** Without the dot. */
  ext: string;
  mime: string;
  /** Whether a file holds several artboards: then `render` gets all of them as `rects`. */
  hasPages?: boolean;
  defaults?: FormatOptions;
  /** Builds the options dialog from the values used last; null when there is nothing to ask. */
  options?(app: App, values: FormatOptions, kit: FormKit): OptionsForm | null | Promise<OptionsForm | null>;
  /** Asks in a dialog of the format's own instead; nothing when the user cancels. */
  ask?(app: App, values: FormatOptions): Promise<AskedOptions | undefined>;
  render(app: App, editor: Editor, region: ExportRegion, options: FormatOptions): Promise<ExportedFile>;
}

/**
 * The formats that features add to SVG, PDF, PNG, JPEG and WebP, in the order of the format list. Installers add their
 * formats; `render` and `options` import the heavy code when they are called.
 */
export const exportFormats = new Map<string, ExportFormat>();
