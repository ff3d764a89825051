import { loadOnce } from '../../base/load-once';
import type { ExportFormat } from '../../io/exporters';
import { DEFAULT_PDF_PRESET } from '../pdf/pdf-preset';

const pdfFile = loadOnce(() => import('../pdf/render-pdf'));
const pdfOptions = loadOnce(() => import('../pdf/pdf-options-dialog'));

/** Writes one PDF file with a page for each artboard. */
export const pdfFormat: ExportFormat = {
  label: 'PDF (pdf)',
  title: 'PDF',
  ext: 'pdf',
  mime: 'application/pdf',
  hasPages: true,
  defaults: { ...DEFAULT_PDF_PRESET },
  async ask(app, values) {
    const { pdfOptionsDialog } = await pdfOptions();
    return pdfOptionsDialog(app, values);
  },
  render: async (...given) => (await pdfFile()).renderPdf(...given),
};
