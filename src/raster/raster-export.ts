import { UserError } from '../base/user-error';
import type { Editor } from '../core/editor/editor';
import type { ExportRegion } from '../core/editor/export-region';
import { exportRegion } from '../core/editor/export-region';
import { withResolution } from './picture-resolution';
import type { RasterExportOptions } from './raster-export-options';
import { renderRegion } from './render-region';

const MIME_TYPES = new Map([
  ['png', 'image/png'],
  ['jpeg', 'image/jpeg'],
  ['jpg', 'image/jpeg'],
  ['webp', 'image/webp'],
]);

/** Exports a region of a document as an image file. Defaults to the active artboard. */
export async function rasterExport(
  editor: Editor,
  options: ExportRegion & RasterExportOptions = {},
): Promise<Blob> {
  const { format = 'png', ppi, antialias, quality, colorModel, signal } = options;
  const onProgress = (done: number, total: number) => {
    signal?.throwIfAborted();
    options.onProgress?.(done, total);
  };
  const mime = MIME_TYPES.get(format.toLowerCase());
  if (!mime) throw new Error(`Unknown image format "${format}".`);
  const scale = ppi ? ppi / 72 : (options.scale ?? 1);
  const { rect, ids } = exportRegion(editor, options);
  const wanted = options.background ?? 'transparent';
  const background = wanted === 'transparent' && mime === 'image/jpeg' ? '#ffffff' : wanted;
  const canvas = await renderRegion(editor.doc, rect, {
    ...{ scale, fits: true, background, antialias, colorModel, ids, onProgress, signal },
  });
  const file = await encodeCanvas(canvas, mime, quality ?? (mime === 'image/png' ? undefined : 0.9));
  canvas.width = canvas.height = 0;
  if (file.type !== mime)
    throw new UserError(`This browser cannot create ${format.toUpperCase()} images. Choose another format.`);
  if (Math.abs(scale * 72 - 72) <= 0.5) return file;
  const bytes = withResolution(new Uint8Array(await file.arrayBuffer()), scale * 72);
  return new Blob([bytes], { type: mime });
}

/**
 * Renders an artboard as a PNG file on white whose longer side has `size` pixels. Returns null without
 * artboards.
 */
export async function exportThumbnail(
  { doc }: Editor,
  { size = 256, artboard = 0 }: { size?: number; artboard?: number } = {},
): Promise<Blob | null> {
  const board = doc.artboards[artboard] ?? doc.artboards[0];
  if (!board) return null;
  const scale = size / Math.max(board.w, board.h);
  return encodeCanvas(
    await renderRegion(doc, board, { scale, background: '#ffffff', isPreview: true }),
    'image/png',
  );
}

/** Encodes a canvas as a file. Browsers use PNG if they don't support the type. */
export async function encodeCanvas(canvas: HTMLCanvasElement, mime: string, quality?: number): Promise<Blob> {
  const file = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, mime, quality));
  if (!file) throw new Error('Could not encode the image.');
  return file;
}
