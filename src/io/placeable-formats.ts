import type { FileKind } from './file-kinds';
import { placeHandlers } from './importers';

/** What each kind of file is called, and how the Open dialogs of systems know it. */
const FORMATS: readonly [kind: FileKind, names: readonly string[], accept: string][] = [
  ['svg', ['SVG'], '.svg,.svgz,image/svg+xml'],
  ['pdf', ['PDF'], '.pdf,application/pdf,.ai'],
  ['eps', ['EPS'], '.eps,.epsf,.ps,application/postscript'],
  ['dxf', ['DXF'], '.dxf'],
  [
    'image',
    ['PNG', 'JPEG', 'WebP', 'GIF', 'TIFF', 'BMP', 'PSD'],
    '.png,.jpg,.jpeg,.webp,.gif,image/png,image/jpeg,image/webp,image/gif,.tif,.tiff,image/tiff,.bmp,.dib,image/bmp,.psd,.psb',
  ],
];

/** Formats that can be placed now: readers may be missing. */
const placeable = () => FORMATS.filter(([kind]) => placeHandlers[kind]);

/** What can be placed, for the browser's own dialog. */
export const placeAccept = (): string =>
  placeable()
    .map(([, , accept]) => accept)
    .join();

/** The same as extensions with their dot. */
export const placeExtensions = (): string[] =>
  placeAccept()
    .split(',')
    .filter(each => each.startsWith('.'));

/** The names of all formats that can be placed, in words. */
export function placeableNames(): string {
  const names = placeable().flatMap(([, each]) => each);
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} or ${names.at(-1)}` : names.join();
}

/** The names of those formats that hold drawings, and of those that hold pictures. */
export function placeableGroups(): { artwork: string; images: string } {
  const names = (isImage: boolean) =>
    placeable()
      .filter(([kind]) => (kind === 'image') === isImage)
      .flatMap(([, each]) => each)
      .join(', ');
  return { artwork: names(false), images: names(true) };
}
