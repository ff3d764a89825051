import type { Editor } from '../../core/editor/editor';
import type { ExportRegion } from '../../core/editor/export-region';
import { type ExportedFile, type ExportFormat, exportFormats, type FormatOptions } from '../../io/exporters';
import { rasterFormat } from '../../io/raster-format';
import type { App } from '../../shell/app/app';
import { epsFormat } from '../eps/eps-format';
import { pdfFormat } from './pdf-format';
import { svgFormat } from './svg-format';

/** The built-in export formats. */
const FORMATS = new Map<string, ExportFormat>([
  ['svg', svgFormat],
  ['pdf', pdfFormat],
  ['png', rasterFormat({ title: 'PNG', ext: 'png', mime: 'image/png', isTransparent: true })],
  ['jpeg', rasterFormat({ title: 'JPEG', ext: 'jpg', mime: 'image/jpeg', quality: 0.8 })],
  [
    'webp',
    rasterFormat({
      title: 'WebP',
      ext: 'webp',
      mime: 'image/webp',
      quality: 0.9,
      isTransparent: true,
    }),
  ],
  ['eps', epsFormat],
]);

/** Returns all formats by key, in menu order. Features can replace the writers of image formats. */
export function allFormats(): ReadonlyMap<string, ExportFormat> {
  return new Map([...FORMATS, ...exportFormats, ['svg', svgFormat], ['pdf', pdfFormat]]);
}

/** Exports a region of a document in the given format. */
export async function renderFile(
  app: App,
  editor: Editor,
  format: string,
  region: ExportRegion,
  options: FormatOptions = {},
): Promise<ExportedFile> {
  const writer = allFormats().get(format);
  if (!writer) throw new Error(`Unknown format ${format}`);
  return writer.render(app, editor, region, options);
}
