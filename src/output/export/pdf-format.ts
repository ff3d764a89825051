import { loadOnce } from '../../base/load-once';
import { normalizeBleed } from '../../files/format/validate-data';
import type { ExportFormat } from '../../io/exporters';

const pdfExport = loadOnce(() => import('../../io/pdf/write/export-pdf'));

/** One file with a page for each artboard. */
export const pdfFormat: ExportFormat = {
  label: 'PDF (pdf)',
  title: 'PDF',
  ext: 'pdf',
  mime: 'application/pdf',
  hasPages: true,

  async render(app, editor, region, options) {
    const { exportPdf } = await pdfExport();
    const bleed = normalizeBleed(editor.doc.root.bleed);
    const { bytes, warnings } = await exportPdf(app, editor, { bleed, ...options, ...region });
    if (warnings.length) app.notify(warnings.join(' '), { timeout: 6000 });
    return new Blob([bytes], { type: 'application/pdf' });
  },
};
