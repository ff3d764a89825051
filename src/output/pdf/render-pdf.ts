import { artworkReady } from '../../base/artwork-modules';
import type { Editor } from '../../core/editor/editor';
import type { FormatOptions } from '../../io/exporters';
import { PDFX_NAMES, preflightPdfx } from '../../io/pdf/preflight/preflight-pdfx';
import { withdrawPdfxClaim } from '../../io/pdf/preflight/withdraw-claim';
import { exportPdf } from '../../io/pdf/write/export-pdf';
import type { ExportRegion } from '../../raster/export-region';
import type { App } from '../../shell/app/app';
import { type PdfJobValues, pdfBleed, pdfWriterOptions } from './pdf-job';

/**
 * Writes a PDF file by the choices of a preset. What can't be written as it is shown, and what a standard finds wrong,
 * is told to the user once the file is there.
 */
export async function renderPdf(
  app: App,
  editor: Editor,
  region: ExportRegion,
  options: FormatOptions,
): Promise<Blob> {
  const { signal, onProgress, ...values }: PdfJobValues & FormatOptions = options;
  const { doc } = editor;
  // The profiles that a preset names may be the user's own.
  await artworkReady();
  await app.iccProfiles?.load();
  const writing = pdfWriterOptions(app, doc, values);
  const { bytes, warnings } = await exportPdf(app, editor, {
    ...region,
    ...writing,
    bleed: pdfBleed(doc, values),
    textOutlines: values.textOutlines,
    ...{ signal, onProgress },
    title: values.title,
  });
  const { pdfx } = writing;
  const problems = pdfx ? await preflightPdfx(bytes, pdfx) : [];
  if (problems.length) withdrawPdfxClaim(bytes);
  const notes = [...warnings, ...problems.map(problem => `Not ${PDFX_NAMES[pdfx!]} compliant: ${problem}`)];
  if (notes.length) app.notify(notes.join(' '), { timeout: 6000 });
  return new Blob([bytes], { type: 'application/pdf' });
}
