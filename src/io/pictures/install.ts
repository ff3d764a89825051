import { exportFormats } from '../exporters';
import { tiffFormat } from './tiff-format';

/** Adds TIFF files as a way out; `readable-formats.ts` has the pictures that come in. */
export function installTiff(): void {
  exportFormats.set('tiff', tiffFormat);
}
