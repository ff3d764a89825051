import { artworkReady } from '../../base/artwork-modules';
import type { WorkControls } from '../../base/long-work';
import { Editor } from '../../core/editor/editor';
import { type ExportRegion, exportRegion } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { writeTiff } from '../../engines/pictures/write-tiff';
import type { FormatOptions } from '../../io/exporters';
import { exportPdf } from '../../io/pdf/write/export-pdf';
import { dosEpsWithPreview, pdfToEps, type WrittenEps } from '../../io/postscript/write/pdf-to-eps';
import { renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { announceWritten } from '../announce-written';
import { flattenForFile } from '../flatten/flatten-for-file';
import { flattenerPreset } from '../flatten/flattener-presets';
import { pdfInkOptions } from '../pdf/pdf-job';
import { normalizePdfPreset } from '../pdf/pdf-preset';
import { plateViews } from '../pdf/plate-views';

export interface EpsChoices extends WorkControls {
  /** 2 for printers without smooth gradients. Defaults to 3. */
  level?: number;
  colorMode?: 'rgb' | 'cmyk';
  preview?: 'tiff' | 'none';
  textOutlines?: boolean;
  /** The name of a flattener preset. `none` ignores transparency. */
  flattener?: string;
  title?: string;
}

const PREVIEW_SIDE = 512;
/** The share of the progress bar for writing the PDF page. The rest is its conversion to EPS. */
const PDF_SHARE = 0.7;

/** Returns the colors of the file. Spot inks keep their plates in both modes. */
const colorsIn = (colorMode: 'rgb' | 'cmyk') =>
  normalizePdfPreset({
    colorConversion: 'convert',
    destination: `${colorMode}:document`,
    profileInclusion: 'none',
  });

/** Exports a region of a document as an EPS file, with an optional preview image. */
export async function exportEps(
  app: App,
  editor: Editor,
  region: ExportRegion,
  options: FormatOptions,
): Promise<Blob> {
  const choices = options as EpsChoices;
  const { rect, ids } = exportRegion(editor, region);
  const { text, warnings } = await writeEps(app, editor, { ...choices, rect, ids });
  announceWritten(app, warnings);
  const preview = choices.preview === 'none' ? null : await previewOf(editor, rect, ids).catch(() => null);
  return new Blob(preview ? dosEpsWithPreview(text, preview) : [text], { type: 'application/postscript' });
}

/** Writes an EPS program by creating a PDF page and converting it. */
export async function writeEps(
  app: App,
  editor: Editor,
  { rect, ids, flattener, ...options }: EpsChoices & { rect: Rect; ids?: readonly string[] },
): Promise<WrittenEps> {
  await artworkReady();
  await app.iccProfiles?.load();
  const isCmyk = options.colorMode === 'cmyk';
  const preset = flattener && flattener !== 'none' ? flattenerPreset(app, flattener) : null;
  // Level 2 devices don't support images in mixed inks.
  const isOld = options.level === 2;
  const artwork = preset
    ? await flattenForFile(app, editor.doc, ids, preset, { isCmyk, areas: [rect], signal: options.signal })
    : { doc: editor.doc, ids };
  const title = options.title || editor.doc.name;
  const still = artwork.doc === editor.doc ? editor : new Editor(artwork.doc, editor.prefs, null);
  const { bytes, warnings } = await exportPdf(app, still, {
    ...pdfInkOptions(app, artwork.doc, colorsIn(isCmyk ? 'cmyk' : 'rgb')),
    ...(isOld && { plates: (view, press) => plateViews(app, view, press, false) }),
    rects: [rect],
    ids: artwork.ids ?? undefined,
    compress: false,
    title,
    textOutlines: options.textOutlines,
    // PostScript level 3 supports TrueType fonts. On older devices, text is drawn as outlines.
    embeddedFonts: isOld ? 'none' : 'truetype',
    signal: options.signal,
    onProgress: share => options.onProgress?.(share * PDF_SHARE),
    // Rasterizes any remaining transparency.
    ...(preset && { flatten: { balance: Math.max(1, preset.balance), ppi: preset.lineArtPpi }, pdfx: 'x1a' }),
  });
  const onProgress = (share: number) => options.onProgress?.(PDF_SHARE + share * (1 - PDF_SHARE));
  const eps = await pdfToEps(bytes, { ...options, title, onProgress });
  return { ...eps, warnings: [...warnings, ...eps.warnings] };
}

/** Renders a small preview on a white background, as TIFF. */
async function previewOf(editor: Editor, rect: Rect, ids?: readonly string[]): Promise<Uint8Array> {
  const scale = Math.min(1, PREVIEW_SIDE / Math.max(rect.w, rect.h));
  const canvas = await renderRegion(editor.doc, rect, { scale, ids, background: '#ffffff' });
  const { width, height } = canvas;
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
  canvas.width = canvas.height = 0;
  return writeTiff({ width, height, data }, { compression: 'none', ppi: 72 * scale });
}
