import { exportFormats } from '../exporters';
import { tiffFormat } from './tiff-format';

/** Adds TIFF export. TIFF import is in `readable-formats.ts`. */
export function installTiff(): void {
  exportFormats.set('tiff', tiffFormat);
}
