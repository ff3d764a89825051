import { sniffMime } from '../base/image-bytes';
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { isPdfBytes } from '../engines/pdf/objects/text-strings';
import { isBmp, startsWith } from '../engines/pictures/signatures';
import { type FileFormat, fileFormats } from '../files/file-formats';
import { isGzip } from '../files/format/read-document';
import { ioContext } from '../raster/io-context';
import type { App } from '../shell/app/app';
import { withImportProgress } from './import-progress';
import type { DecodedPicture } from './importers';
import { isPostScript } from './postscript/eps-file';

const svg = loadOnce(() => import('./svg/reader/open-svg'));
const pdf = loadOnce(() => import('./pdf/open-pdf'));
const eps = loadOnce(() => import('./postscript/open-eps'));
const dxf = loadOnce(() => import('./dxf/open-dxf'));
const openingImages = loadOnce(() => import('./pictures/open-image'));
const placingImages = loadOnce(() => import('./pictures/place-image'));
const decoding = loadOnce(() => import('./pictures/decode-beside-page'));

const DRAWINGS = 'PDF, EPS and DXF files';

const PICTURE = {
  group: 'Images',
  open: async ({ prefs }, bytes, name) =>
    (await openingImages()).openImageFile(bytes, name, prefs.get('units')),
  place: async (...given) => (await placingImages()).placeImage(...given),
} satisfies Partial<FileFormat>;

/** An image format that browsers can't show. */
const FOREIGN_PICTURE = { ...PICTURE, decode };

/** All file formats that the program reads, beside its own documents. */
export const READABLE_FORMATS: readonly FileFormat[] = [
  {
    name: 'SVG',
    group: 'Tessary and SVG files',
    types: { 'image/svg+xml': ['.svg', '.svgz'] },
    begins: isSvg,
    open: async (...given) => (await svg()).openSVGFile(...given),
    place: async (...given) => (await svg()).placeSvgFile(...given),
  },
  {
    name: 'PDF',
    group: DRAWINGS,
    types: { 'application/pdf': ['.pdf', '.ai'] },
    begins: isPdfBytes,
    open: async (...given) => (await pdf()).openPdf(...given),
    place: async (...given) => (await pdf()).placePdf(...given),
  },
  {
    name: 'EPS',
    group: DRAWINGS,
    types: { 'application/postscript': ['.eps', '.epsf', '.epsi', '.ps'] },
    begins: isPostScript,
    open: async (...given) => (await eps()).openEps(...given),
    place: async (...given) => (await eps()).placeEps(...given),
  },
  {
    name: 'DXF',
    group: DRAWINGS,
    types: { 'application/dxf': ['.dxf'], 'image/vnd.dxf': [] },
    begins: isDxf,
    open: async (...given) => (await dxf()).openDxf(...given),
    place: async (...given) => (await dxf()).placeDxf(...given),
  },
  { ...PICTURE, name: 'PNG', types: { 'image/png': ['.png'] }, begins: isShownAs('image/png') },
  { ...PICTURE, name: 'JPEG', types: { 'image/jpeg': ['.jpg', '.jpeg'] }, begins: isShownAs('image/jpeg') },
  { ...PICTURE, name: 'WebP', types: { 'image/webp': ['.webp'] }, begins: isShownAs('image/webp') },
  { ...PICTURE, name: 'GIF', types: { 'image/gif': ['.gif'] }, begins: isShownAs('image/gif') },
  {
    ...FOREIGN_PICTURE,
    name: 'TIFF',
    types: { 'image/tiff': ['.tif', '.tiff'] },
    begins: start => startsWith(start, 'II*') || (startsWith(start, 'MM') && start[3] === 0x2a),
  },
  {
    ...FOREIGN_PICTURE,
    name: 'BMP',
    types: { 'image/bmp': ['.bmp', '.dib'], 'image/x-ms-bmp': [] },
    // Also checks the size of the second header, since any text may begin with the same two letters.
    begins: start => isBmp(start) && start[14] >= 12 && !start[15] && !start[16] && !start[17],
  },
  {
    ...FOREIGN_PICTURE,
    name: 'PSD',
    types: { 'image/vnd.adobe.photoshop': ['.psd', '.psb'] },
    begins: start => startsWith(start, '8BPS'),
  },
];

export function installReadableFormats(app: App): void {
  app.own(...READABLE_FORMATS.map(format => plug(fileFormats, format)));
}

function isSvg(start: Uint8Array): boolean {
  if (isGzip(start)) return true;
  const text = new TextDecoder().decode(start).trimStart();
  return text.startsWith('<?xml') || (text.startsWith('<') && /<svg[\s>]/i.test(text.slice(0, 256)));
}

function isDxf(start: Uint8Array): boolean {
  const text = new TextDecoder().decode(start.subarray(0, 512));
  return /^\s*(?:0|999)\s*\r?\n/.test(text.slice(0, 32)) && text.includes('SECTION');
}

function isShownAs(type: string): (start: Uint8Array) => boolean {
  return start => sniffMime(start) === type;
}

async function decode(bytes: Uint8Array): Promise<DecodedPicture | null> {
  const { decodeBesidePage } = await decoding();
  const { app } = ioContext;
  if (!app) return decodeBesidePage(bytes, () => {});
  return withImportProgress(app, 'Reading image', onProgress => decodeBesidePage(bytes, onProgress));
}
