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
  defaults: { useDocBleed: true },

  async render(app, editor, region, { title, useDocBleed }) {
    const { exportPdf } = await pdfExport();
    const bleed = useDocBleed ? normalizeBleed(editor.doc.root.bleed) : 0;
    const named = typeof title === 'string' ? { title } : {};
    const { bytes, warnings } = await exportPdf(app, editor, { bleed, ...named, ...region });
    if (warnings.length) app.notify(warnings.join(' '), { timeout: 6000 });
    return new Blob([bytes], { type: 'application/pdf' });
  },
};
