import { artworkReady } from '../../base/artwork-modules';
import { inflateRect } from '../../core/bounds/rects';
import { Editor } from '../../core/editor/editor';
import { type ExportRegion, exportRegion } from '../../core/editor/export-region';
import type { FormatOptions } from '../../io/exporters';
import { PDFX_NAMES, preflightPdfx } from '../../io/pdf/preflight/preflight-pdfx';
import { withdrawPdfxClaim } from '../../io/pdf/preflight/withdraw-claim';
import { exportPdf } from '../../io/pdf/write/export-pdf';
import type { KeptPictures } from '../../io/pdf/write/kept-pictures';
import type { App } from '../../shell/app/app';
import { announceWritten } from '../announce-written';
import { flattenForFile } from '../flatten/flatten-for-file';
import { flattenerPreset } from '../flatten/flattener-presets';
import { type PdfJobValues, pdfBleed, pdfWriterOptions } from './pdf-job';
import { pdfOutputProfile } from './pdf-output-colors';
import { normalizePdfPreset } from './pdf-preset';
import { withStandInsOnTop } from './stand-ins-on-top';

/**
 * Exports a PDF file with the settings of a preset. Shows warnings about changed artwork and violations of
 * the standard afterwards.
 */
export async function renderPdf(
  app: App,
  editor: Editor,
  asked: ExportRegion,
  options: FormatOptions,
): Promise<Blob> {
  const { signal, onProgress, keptPictures, ...values }: PdfJobValues & FormatOptions = options;
  const { doc } = editor;
  // The preset may refer to profiles that the user has loaded.
  await artworkReady();
  await app.iccProfiles?.load();
  const writing = pdfWriterOptions(app, doc, values);
  const { still, region } = await readyForInks(app, editor, asked, values, signal);
  const { bytes, warnings } = await exportPdf(app, still, {
    ...region,
    ...writing,
    bleed: pdfBleed(doc, values),
    textOutlines: values.textOutlines,
    signal,
    onProgress,
    keptPictures: keptPictures as KeptPictures | undefined,
    title: values.title,
  });
  const { pdfx } = writing;
  const problems = pdfx ? await preflightPdfx(bytes, pdfx) : [];
  if (problems.length) withdrawPdfxClaim(bytes);
  const notes = [...warnings, ...problems.map(problem => `Not ${PDFX_NAMES[pdfx!]} compliant: ${problem}`)];
  announceWritten(app, notes);
  return new Blob([bytes], { type: 'application/pdf' });
}

/**
 * Prepares artwork for a CMYK file. If the file has no transparency, transparent artwork is replaced with
 * opaque shapes as far as possible.
 */
async function readyForInks(
  app: App,
  editor: Editor,
  asked: ExportRegion,
  values: PdfJobValues,
  signal: AbortSignal | undefined,
): Promise<{ still: Editor; region: ExportRegion }> {
  const preset = normalizePdfPreset(values);
  const isInked = pdfOutputProfile(app, editor.doc, preset).kind === 'cmyk';
  const convertsSpots = isInked && preset.spotsToProcess && preset.overprint !== 'discard';
  const source = convertsSpots ? withStandInsOnTop(editor.doc) : editor.doc;
  const flattens = preset.flatten && isInked;
  if (!flattens && source === editor.doc) return { still: editor, region: asked };
  // The new editor has no selection and no active artboard, so the region must be resolved first.
  const region = 'rects' in asked ? asked : exportRegion(editor, asked);
  if (!flattens) return { still: new Editor(source, editor.prefs, null), region };
  const flattener = flattenerPreset(app, preset.flattener);
  const bleed = Math.max(...Object.values(pdfBleed(editor.doc, values)));
  const areas = ('rects' in region ? region.rects : [region.rect]).map(page => inflateRect(page, bleed));
  const colors = { isCmyk: true, keepsSpots: !preset.spotsToProcess, areas, signal };
  const { doc, ids } = await flattenForFile(app, source, region.ids, flattener, colors);
  if (doc === editor.doc) return { still: editor, region: asked };
  return { still: new Editor(doc, editor.prefs, null), region: { ...region, ids: ids ?? undefined } };
}
