/*
 * Renders the selected slices that have an image, encodes them with their own or the last used
 * settings, and hands the files to deliverExport as a zip. The checks come first, so a wrong
 * selection ends in a UserError before anything is rendered. The work itself sits in a callback,
 * which reads the drawing from the editor passed to it and not from the one the command started
 * with.
 */
import type { WorkControls } from '../../base/long-work';
import { UserError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import { canSaveToCirrane, type DeliveryFile } from '../../files/deliver-files';
import { renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { baseExportName, deliverExport } from '../export/deliver-export';
import { FileNames } from '../export/file-names';
import { indexedEncoder } from './encode-beside-page';
import { lastChoices, settingsFor } from './optimize-settings';
import { optimizeSlice, sliceGround } from './optimize-slice';
import { sliceFileName } from './slice-files';
import { sliceSelection } from './slices/slice-selection';
import { sliceTable } from './slices/slice-table';

/** Exports the selected slices with their last settings, without a dialog. */
export async function saveSelectedSlices(app: App, editor: Editor): Promise<void> {
  const selected = sliceSelection(editor);
  const rows = sliceTable(editor).filter(({ id }) => selected.has(id));
  if (!rows.length) throw new UserError('Select slices with the Slice Selection tool first.');
  const { settings: defaults, percent, antialias, dest } = lastChoices(app.prefs);
  const scale = percent / 100;
  const base = baseExportName(editor);
  // Rows whose slice is null are kept and count as images; of the others, only those of type image
  // go on.
  const wanted = rows.filter(({ slice }) => !slice || slice.type === 'image');
  if (!wanted.length) throw new UserError('The selected slices have no images (No Image slices).');
  app.notify('Saving slices...', { timeout: 1500 });
  const make = async (still: Editor, { onProgress, signal }: WorkControls): Promise<DeliveryFile[]> => {
    const encoder = indexedEncoder();
    const names = new FileNames();
    const files: DeliveryFile[] = [];
    try {
      for (const [i, row] of wanted.entries()) {
        signal?.throwIfAborted();
        // Reports the share already done: with four slices 0, 0.25, 0.5 and 0.75.
        onProgress?.(i / wanted.length);
        const settings = settingsFor(row, defaults);
        const source = await renderRegion(still.doc, row.rect, {
          scale,
          antialias: antialias !== 'none',
          background: sliceGround(still.doc, row, settings),
          signal,
        });
        const workshop = { app, editor: still, encoder };
        const { blob, extension } = await optimizeSlice(workshop, source, row.rect, row, settings, scale);
        // One FileNames serves the whole loop, so two slices named Logo get different names in the
        // zip.
        if (blob) files.push({ name: names.free(sliceFileName(row, false, base), extension), blob });
      }
    } finally {
      // Runs after an abort or an error too, so the encoder does not outlive the export.
      encoder.end();
    }
    return files;
  };
  await deliverExport(app, editor, make, {
    dest: dest === 'cirrane' && canSaveToCirrane(app) ? 'cirrane' : 'device',
    zip: true,
    zipName: `${base}-slices.zip`,
  });
}
