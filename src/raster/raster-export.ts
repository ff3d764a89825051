import { UserError } from '../base/user-error';
import type { Editor } from '../core/editor/editor';
import type { ExportRegion } from '../core/editor/export-region';
import { exportRegion } from '../core/editor/export-region';
import { withResolution } from './picture-resolution';
import { type RenderOptions, renderRegion } from './render-region';

export interface RasterExportOptions
  extends Pick<RenderOptions, 'background' | 'antialias' | 'colorModel' | 'onProgress' | 'signal'> {
  /** `png`, `jpeg`, `jpg` or `webp` in any case. Defaults to PNG. */
  format?: string;
  /** Pixels per inch. Takes precedence over `scale`. */
  ppi?: number;
  /** Pixels per point. Defaults to 1. */
  scale?: number;
  /** From 0 to 1. */
  quality?: number;
}

const MIME_TYPES = new Map([
  ['png', 'image/png'],
  ['jpeg', 'image/jpeg'],
  ['jpg', 'image/jpeg'],
  ['webp', 'image/webp'],
]);

/** Exports a region of a document as an image file. JPEG files have a white background by default. */
export async function rasterExport(
  editor: Editor,
  options: ExportRegion & RasterExportOptions = {},
): Promise<Blob> {
  const { format = 'png', quality, background, antialias, colorModel, onProgress, signal } = options;
  const mime = MIME_TYPES.get(format.toLowerCase());
  if (!mime) throw new Error(`Unknown image format "${format}".`);
  const scale = options.ppi ? options.ppi / 72 : (options.scale ?? 1);
  const { rect, ids } = exportRegion(editor, options);
  const isClear = !background || background === 'transparent';
  const canvas = await renderRegion(editor.doc, rect, {
    scale,
    fits: true,
    antialias,
    colorModel,
    ids,
    onProgress,
    signal,
    background: isClear && mime === 'image/jpeg' ? '#ffffff' : background,
  });
  const file = await encodeCanvas(canvas, mime, quality ?? (mime === 'image/png' ? undefined : 0.9));
  canvas.width = canvas.height = 0;
  if (file.type !== mime)
    throw new UserError(`This browser cannot create ${format.toUpperCase()} images. Choose another format.`);
  const ppi = 72 * scale;
  if (Math.abs(ppi - 72) <= 0.5) return file;
  const bytes = withResolution(new Uint8Array(await file.arrayBuffer()), ppi);
  return new Blob([bytes], { type: mime });
}

/** Encodes a canvas as a file. Browsers use PNG if they don't support the type. */
export async function encodeCanvas(canvas: HTMLCanvasElement, mime: string, quality?: number): Promise<Blob> {
  const file = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, mime, quality));
  if (!file) throw new Error('Could not encode the image.');
  return file;
}
