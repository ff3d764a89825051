/** What people choose when they export SVG, as it is remembered. */
export interface SvgExportOptions {
  signal?: AbortSignal;
  /** Decimals of coordinates; absent means 3. */
  precision?: number;
  minify?: boolean;
  responsive?: boolean;
  /** How many times as large as the artwork the picture says it is; absent means 1. */
  zoom?: number;
  textMode?: 'text' | 'outlines';
  /** Writes plain instances as references to their symbols. */
  symbols?: boolean;
  /** Where looks are written: as attributes, as the style of each element, or as classes. */
  styling?: 'attributes' | 'inline' | 'css';
  /** Ids by the names of objects, only where something refers to them, or for every element, unlike those of other files. */
  objectIds?: 'names' | 'minimal' | 'unique';
  title?: string;
  /** What the file will be called, which tells its ids from those of others on the same page. */
  fileName?: string;
  /** Other files are written with it: what the program names itself must differ on a page that holds them all. */
  hasSiblings?: boolean;
  /** The unit in which the file says its size; absent means pixels. */
  unit?: string;
  background?: string;
}
