/*
 * Turns a list of items and a list of scale rows into named file blobs, one for each pairing. A
 * row stores a quick-format key, which is first resolved to a real format and its options. The
 * file name is settled next, because SVG output needs it, and then the region is rendered. Files
 * are made one after another, so progress and cancellation take effect between them.
 */
import type { WorkControls } from '../../base/long-work';
import { roundedOut } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { type ExportRegion, exportRegion } from '../../core/editor/export-region';
import type { DeliveryFile } from '../../files/deliver-files';
import { fileBaseName, safeFileName } from '../../files/format/file-names';
import type { FormatOptions } from '../../io/exporters';
import type { App } from '../../shell/app/app';
import { FileNames } from './file-names';
import { allFormats, renderFile } from './formats';
import { type ExportScale, hasScale } from './scales';
import type { ScreenItem } from './screen-items';

interface QuickFormat {
  label: string;
  format: string;
  options?: FormatOptions;
}

/**
 * Keys are what scale rows store, so several can share one format: `jpg80` and `jpg50` both render
 * as `jpeg` and differ only in quality.
 */
const QUICK_FORMATS: readonly (readonly [key: string, quick: QuickFormat])[] = [
  ['png', { label: 'PNG', format: 'png' }],
  ['jpg100', { label: 'JPG 100', format: 'jpeg', options: { quality: 1 } }],
  ['jpg80', { label: 'JPG 80', format: 'jpeg', options: { quality: 0.8 } }],
  ['jpg50', { label: 'JPG 50', format: 'jpeg', options: { quality: 0.5 } }],
  ['webp', { label: 'WebP', format: 'webp', options: { quality: 0.9 } }],
  ['svg', { label: 'SVG', format: 'svg' }],
  ['pdf', { label: 'PDF', format: 'pdf' }],
];

/** Returns the available formats that need no options dialog. */
export function quickFormats(): typeof QUICK_FORMATS {
  const known = allFormats();
  return QUICK_FORMATS.filter(([, { format }]) => known.has(format));
}

const isSvg = ({ format }: ExportScale): boolean => format === 'svg';

interface RenderScalesOptions extends WorkControls {
  prefix?: string;
  subfolders?: boolean;
}

/**
 * Writes each item in each scale. With `subfolders`, files are grouped by scale, or by format if it has no
 * scale.
 */
export async function renderScales(
  app: App,
  editor: Editor,
  items: readonly ScreenItem[],
  scales: readonly ExportScale[],
  { prefix = '', subfolders = false, onProgress, signal }: RenderScalesOptions = {},
): Promise<DeliveryFile[]> {
  const quick = new Map(quickFormats());
  const known = allFormats();
  const files: DeliveryFile[] = [];
  const names = new FileNames();
  // Counts SVG files over the whole run: two items with one SVG row give 2, so true, while one
  // item with one SVG row and a PNG row gives 1.
  const hasSiblings = items.length * scales.filter(isSvg).length > 1;
  const svgOptions = { ...app.prefs.get('io.opts.svg'), inPixels: true, hasSiblings };
  for (const { name, region } of items)
    for (const { scale, suffix, format: key } of scales) {
      signal?.throwIfAborted();
      // Reported before each file, so two items in three scales give 0, 1/6 and so on up to 5/6,
      // never 1.
      onProgress?.(files.length / (items.length * scales.length));
      // A key that is neither quick nor known falls back to PNG without options, which keeps the
      // lookup below from failing as long as PNG is registered.
      const { format, options } = quick.get(key) ?? { format: known.has(key) ? key : 'png' };
      const { ext } = known.get(format)!;
      const isPicture = hasScale(format);
      const folder = subfolders ? `${isPicture ? `${scale}x` : ext.toUpperCase()}/` : '';
      const file = names.free(folder + safeFileName(prefix + name + suffix), ext);
      const look = {
        ...(format === 'svg' ? { ...svgOptions, fileName: fileBaseName(file) } : options),
        scale: isPicture ? scale : 1,
        background: 'transparent',
        title: name,
        signal,
      };
      // PDF keeps the exact bounds, as it has no pixel grid to align with.
      const shown = format === 'pdf' ? region : onWholePixels(editor, region);
      const blob = await renderFile(app, editor, format, shown, look);
      files.push({ name: file, blob });
    }
  return files;
}

/** Expands regions to whole pixels to keep pixel-aligned artwork sharp. Artboards are unchanged. */
function onWholePixels(editor: Editor, region: ExportRegion): ExportRegion {
  // Only artboard regions lack both keys.
  if (!('rect' in region || 'selection' in region)) return region;
  const { rect, ids } = exportRegion(editor, region);
  return { rect: roundedOut(rect), ids };
}
