/** The options of the SVG export dialog, as they are remembered. */
export interface SvgExportOptions {
  signal?: AbortSignal;
  /** Decimals of coordinates; absent means 3. */
  precision?: number;
  minify?: boolean;
  responsive?: boolean;
  /** The scale of the stated size; absent means 1. */
  zoom?: number;
  textMode?: 'text' | 'outlines';
  /** Writes unmodified instances as `use` elements. */
  symbols?: boolean;
  /** How styles are written: as attributes, as the style of each element, or as classes. */
  styling?: 'attributes' | 'inline' | 'css';
  /**
   * Which elements get ids: those with names, only those that are referred to, or all, with ids that are
   * unique across files.
   */
  objectIds?: 'names' | 'minimal' | 'unique';
  title?: string;
  /**
   * The name of the file. Used as a prefix for ids, which must be unique if several files are on one page.
   */
  fileName?: string;
  /**
   * Several files are exported together. Their generated ids must differ, since one page may include them
   * all.
   */
  hasSiblings?: boolean;
  /** The unit of the width and height; absent means pixels. */
  unit?: string;
  background?: string;
}
