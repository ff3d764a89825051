import type { ColorModel } from '../engines/filters/color-model';

/** Options of image exports, as stored in the preferences. */
export interface RasterExportOptions {
  /** `png`, `jpeg`, `jpg` or `webp` in any case. Defaults to PNG. */
  format?: string;
  /** Pixels per inch. Takes precedence over `scale`. */
  ppi?: number;
  /** Pixels per point. Defaults to 1. */
  scale?: number;
  /** `transparent`, `white` or any CSS color. Defaults to transparent, which becomes white in JPEG files. */
  background?: string;
  antialias?: boolean;
  /** From 0 to 1. */
  quality?: number;
  colorModel?: ColorModel;
  onProgress?(done: number, total: number): void;
  signal?: AbortSignal;
}
