import { UserError } from '../base/user-error';
import type { Editor } from '../core/editor/editor';
import type { ExportRegion } from '../core/editor/export-region';
import { exportRegion } from '../core/editor/export-region';
import { withResolution } from './picture-resolution';
import { type RenderOptions, renderRegion } from './render-region';

export interface RasterExportOptions
  extends Pick<RenderOptions, 'background' | 'antialias' | 'colorModel' | 'onProgress' | 'signal'> {
  mime: string;
  /** Pixels per point. */
  scale: number;
  /** From 0 to 1. */
  quality?: number;
}

/** Exports a region of a document as an image file. JPEG files have a white background by default. */
export async function rasterExport(
  editor: Editor,
  region: ExportRegion,
  { mime, scale, quality, background, antialias, colorModel, onProgress, signal }: RasterExportOptions,
): Promise<Blob> {
  const { rect, ids } = exportRegion(editor, region);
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
    throw new UserError(
      `This browser cannot create ${mime.slice(6).toUpperCase()} images. Choose another format.`,
    );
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
