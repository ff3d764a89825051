import { fileExtension } from '../../files/format/file-names';
import { isPostScript } from '../postscript/eps-file';
import { startsWith } from './raster/signatures';

/** What the readers of foreign files tell apart; `raster` is any picture of pixels. */
export type ForeignFormat = 'pdf' | 'eps' | 'dxf' | 'raster';

/** How far from the start a PDF file may begin. */
const PDF_SEARCH = 1024;

const BY_EXTENSION = new Map<string, ForeignFormat>([
  ...['.pdf', '.ai'].map(extension => [extension, 'pdf'] as const),
  ...['.eps', '.epsf', '.epsi', '.ps'].map(extension => [extension, 'eps'] as const),
  ['.dxf', 'dxf'],
  ...['.tif', '.tiff', '.bmp', '.dib', '.psd', '.psb'].map(extension => [extension, 'raster'] as const),
]);

/** The format of a file by its first bytes, else by its name. */
export function detectForeignFormat(name: string, start?: Uint8Array): ForeignFormat | null {
  const extension = fileExtension(name);
  return (
    (start && start.length >= 4 && formatOfBytes(start, extension)) || BY_EXTENSION.get(extension) || null
  );
}

function formatOfBytes(bytes: Uint8Array, extension: string): ForeignFormat | null {
  const end = Math.min(bytes.length, PDF_SEARCH) - 4;
  for (let at = 0; at < end; at++) if (startsWith(bytes, '%PDF', at)) return 'pdf';
  if (isPostScript(bytes)) return 'eps';
  if (isPicture(bytes, extension)) return 'raster';
  return isDxf(bytes, extension) ? 'dxf' : null;
}

function isPicture(bytes: Uint8Array, extension: string): boolean {
  if (isForeignPicture(bytes))
    return !startsWith(bytes, 'BM') || extension === '.bmp' || extension === '.dib';
  return (
    ['\x89PNG', '\xff\xd8', 'GIF8'].some(text => startsWith(bytes, text)) ||
    (startsWith(bytes, 'RIFF') && startsWith(bytes, 'WE', 8))
  );
}

/** Whether the bytes may be a TIFF, PSD or BMP file, which the program decodes by itself. */
export function isForeignPicture(bytes: Uint8Array): boolean {
  const isBigTiff = startsWith(bytes, 'MM') && bytes[3] === 0x2a;
  return isBigTiff || ['II*', '8BPS', 'BM'].some(text => startsWith(bytes, text));
}

function isDxf(bytes: Uint8Array, extension: string): boolean {
  if (extension === '.dxf') return true;
  const text = (length: number) => new TextDecoder().decode(bytes.subarray(0, length));
  return /^\s*(?:0|999)\s*\r?\n/.test(text(32)) && text(512).includes('SECTION');
}
