import type { WorkControls } from '../base/long-work';
import type { DocumentView } from '../core/document/document-view';
import type { Editor } from '../core/editor/editor';
import type { ExportRegion } from '../core/editor/export-region';
import type { Rect } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import type { FormKit } from '../shell/ui/form-kit';
import type { SvgExportOptions } from './svg/writer/svg-export-options';

/** The functions in `App.exporters`. Each loads its writer on the first call. */
export interface AppExporters {
  /** Returns SVG text. Exports the active artboard if no region is given. */
  svg?(editor: Editor, options?: ExportRegion & SvgExportOptions): Promise<string>;
}

/** An image as CMYK amounts: four bytes per pixel. */
export interface InkPicture {
  width: number;
  height: number;
  inks: Uint8Array;
  /** The profile of the press that the amounts are meant for. */
  profile: Uint8Array | null;
}

declare module '../shell/app/app' {
  interface AppExtras {
    exporters?: AppExporters;
    /** Renders a part of a document as CMYK; null if the press profile is unknown. */
    inkPixels?(
      doc: DocumentView,
      rect: Rect,
      options: { scale: number; ids?: readonly string[] | null },
    ): Promise<InkPicture | null>;
  }
}

/** The contents of a file. `fileExt` overrides the extension of its format. */
export type ExportedFile = Blob & { fileExt?: string };

/** The options of a format, with the controls for progress and cancellation. */
export type FormatOptions = Record<string, unknown> & WorkControls;

/**
 * The controls of an options dialog. For invalid input, `read` throws an error whose `field` is the wrong
 * control.
 */
export interface OptionsForm {
  fields: HTMLElement[];
  read(): FormatOptions;
}

/** The options of one export, and those to remember for the next. */
export interface AskedOptions {
  options: FormatOptions;
  remembered: FormatOptions;
}

/** A file format for export. */
export interface ExportFormat {
  /** The entry in the format list, such as "EPS (eps)". */
  label: string;
  /** The title of the options dialog; absent means the label. */
  title?: string;
  /** Without the dot. */
  ext: string;
  mime: string;
  /** A file can hold several artboards: `render` gets all of them in `rects`. */
  hasPages?: boolean;
  defaults?: FormatOptions;
  /** Builds the options dialog with the last used values; null if there are no options. */
  options?(app: App, values: FormatOptions, kit: FormKit): OptionsForm | null | Promise<OptionsForm | null>;
  /** Opens the format's own dialog instead. Returns nothing if the user cancels. */
  ask?(app: App, values: FormatOptions): Promise<AskedOptions | undefined>;
  render(app: App, editor: Editor, region: ExportRegion, options: FormatOptions): Promise<ExportedFile>;
}

/**
 * The export formats beside SVG, PDF, PNG, JPEG and WebP, in the order of the format list. Features add
 * theirs when they are installed; `render` and `options` load heavy code only when called.
 */
export const exportFormats = new Map<string, ExportFormat>();
