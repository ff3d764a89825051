import type { PaletteColor } from '../../base/raster-image';
import type { DocumentView } from '../../core/document/document-view';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { paperMatters } from '../../core/render/paper-matters';
import { resolveSvgColor } from '../../engines/svg/svg-color';
import { encodeCanvas } from '../../raster/raster-export';
import type { App } from '../../shell/app/app';
import type { IndexedEncoder } from './encode-beside-page';
import { formatInfo, type OptimizeSettings } from './optimize-settings';
import type { SliceRow } from './slices/slice-table';
import { type Slice, sliceDefaultName } from './slices/slices';

/** The exported file of a slice. */
export interface SliceResult {
  /** Null for slices without an image. */
  blob: Blob | null;
  extension: string;
  /** The decoded image. */
  preview: CanvasImageSource | null;
  palette: readonly PaletteColor[] | null;
}

/** What is needed to export slices. */
export interface SliceWorkshop {
  app: App;
  editor: Editor;
  encoder: IndexedEncoder;
}

/**
 * Returns the pixels of a rectangle in the image of its area. Rounds edges instead of sizes, so that
 * neighbors neither overlap nor leave a gap.
 */
export function sliceBox(area: Rect, rect: Rect, scale: number): Rect {
  const x = Math.round((rect.x - area.x) * scale);
  const y = Math.round((rect.y - area.y) * scale);
  return {
    x,
    y,
    w: Math.max(1, Math.round((rect.x + rect.w - area.x) * scale) - x),
    h: Math.max(1, Math.round((rect.y + rect.h - area.y) * scale) - y),
  };
}

/** Returns the background color of a slice, or null if it has none or an invalid one. */
export function sliceBackground(slice: Slice | null): string | null {
  const color = slice?.bg ? resolveSvgColor(slice.bg) : null;
  if (!color || color.alpha <= 0) return null;
  const alpha = Math.round(255 * Math.min(1, color.alpha));
  return alpha < 255 ? color.hex + alpha.toString(16).padStart(2, '0') : color.hex;
}

/**
 * Returns the background that must be drawn beneath the artwork because of its blend modes. Returns null if
 * it can be added to the finished image instead.
 */
export function sliceGround(
  doc: DocumentView,
  { slice }: SliceRow,
  { format, transparency, matte }: OptimizeSettings,
): string | null {
  const isOpaque = format === 'jpeg' || (format !== 'svg' && !transparency);
  return isOpaque && paperMatters(doc) ? (sliceBackground(slice) ?? matte ?? '#ffffff') : null;
}

/** Exports a slice from the rendered image of its area. */
export async function optimizeSlice(
  workshop: SliceWorkshop,
  source: HTMLCanvasElement,
  area: Rect,
  row: SliceRow,
  settings: OptimizeSettings,
  scale: number,
): Promise<SliceResult> {
  const { rect, slice } = row;
  const { format } = settings;
  const { extension } = formatInfo(format);
  if (slice && slice.type !== 'image') return { blob: null, extension, preview: null, palette: null };
  const box = sliceBox(area, rect, scale);
  const picture = cutOut(source, box, sliceBackground(slice), format);
  switch (format) {
    case 'svg':
      return {
        blob: await sliceSvg(workshop, area, box, row, settings, scale),
        extension,
        preview: picture,
        palette: null,
      };
    case 'png8':
    case 'gif':
      return { extension, ...(await reduced(workshop, picture, format, settings)) };
    case 'jpeg': {
      layUnder(picture, settings.matte ?? '#ffffff');
      const blob = await encodeCanvas(picture, 'image/jpeg', settings.quality / 100);
      return { blob, extension, preview: await decoded(blob, picture), palette: null };
    }
    default:
      if (!settings.transparency) layUnder(picture, settings.matte ?? '#ffffff');
      return { blob: await encodeCanvas(picture, 'image/png'), extension, preview: picture, palette: null };
  }
}

function cutOut(
  source: HTMLCanvasElement,
  { x, y, w, h }: Rect,
  background: string | null,
  format: OptimizeSettings['format'],
): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
  const context = canvas.getContext('2d', { willReadFrequently: format === 'png8' || format === 'gif' })!;
  if (background) {
    context.fillStyle = background;
    context.fillRect(0, 0, w, h);
  }
  context.drawImage(source, -x, -y);
  return canvas;
}

function layUnder(canvas: HTMLCanvasElement, color: string): void {
  const context = canvas.getContext('2d')!;
  context.globalCompositeOperation = 'destination-over';
  context.fillStyle = color;
  context.fillRect(0, 0, canvas.width, canvas.height);
}

/** Returns the compressed image as it looks, or the original if the browser can't decode it. */
async function decoded(blob: Blob, picture: HTMLCanvasElement): Promise<CanvasImageSource> {
  try {
    return await createImageBitmap(blob);
  } catch {
    return picture;
  }
}

async function reduced(
  { encoder }: SliceWorkshop,
  picture: HTMLCanvasElement,
  format: 'png8' | 'gif',
  { colors, method, dither, transparency, matte, interlace }: OptimizeSettings,
): Promise<Omit<SliceResult, 'extension'>> {
  const context = picture.getContext('2d')!;
  const { width, height } = picture;
  const { bytes, rgba, palette } = await encoder.run({
    width,
    height,
    format,
    interlace,
    rgba: context.getImageData(0, 0, width, height).data as Uint8ClampedArray<ArrayBuffer>,
    options: {
      colors,
      method,
      dither: dither / 100,
      transparency,
      matte: matte ?? (transparency ? null : '#ffffff'),
    },
  });
  context.putImageData(new ImageData(rgba, width, height), 0, 0);
  const type = format === 'gif' ? 'image/gif' : 'image/png';
  return { blob: new Blob([bytes], { type }), preview: picture, palette };
}

async function sliceSvg(
  { app, editor }: SliceWorkshop,
  area: Rect,
  box: Rect,
  { id, slice, number }: SliceRow,
  { svgDigits, svgMinify, svgResponsive }: OptimizeSettings,
  scale: number,
): Promise<Blob> {
  // Covers exactly the slice's pixels, to avoid seams between images.
  const rect = {
    x: area.x + box.x / scale,
    y: area.y + box.y / scale,
    w: box.w / scale,
    h: box.h / scale,
  };
  const text = await app.exporters!.svg!(editor, {
    rect,
    precision: svgDigits,
    minify: svgMinify,
    responsive: svgResponsive,
    zoom: scale,
    objectIds: svgMinify ? 'minimal' : 'names',
    background: sliceBackground(slice) ?? undefined,
    title: slice?.name || undefined,
    fileName: slice?.name || sliceDefaultName(editor.name, number),
    hasSiblings: id !== 'whole',
    // SVG images on web pages can't load fonts.
    textMode: 'outlines',
  });
  return new Blob([text], { type: 'image/svg+xml' });
}
