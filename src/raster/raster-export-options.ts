import type { ColorModel } from '../engines/filters/color-model';

/** What people choose when they export an image, as it is remembered. */
export interface RasterExportOptions {
  /** `png`, `jpeg`, `jpg` or `webp` in any case; absent means PNG. */
  format?: string;
  /** Pixels of an inch; goes before `scale`. */
  ppi?: number;
  /** Pixels of a point; absent means 1. */
  scale?: number;
  /** `transparent`, `white` or any CSS colour; absent means transparent, which JPEG shows as white. */
  background?: string;
  antialias?: boolean;
  /** From 0 to 1. */
  quality?: number;
  colorModel?: ColorModel;
  onProgress?(done: number, total: number): void;
  signal?: AbortSignal;
}
