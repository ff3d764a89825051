import { UserError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import { canSaveToCirrane, type DeliveryFile, deliverFiles } from '../../files/deliver-files';
import { renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { baseExportName } from '../export/deliver-export';
import { FileNames } from '../export/file-names';
import { indexedEncoder } from './encode-beside-page';
import { lastChoices, settingsFor } from './optimize-settings';
import { optimizeSlice, sliceGround } from './optimize-slice';
import { sliceFileName } from './slice-files';
import { sliceSelection } from './slices/slice-selection';
import { sliceTable } from './slices/slice-table';

/** Saves the selected slices as they were last set up, without asking. */
export async function saveSelectedSlices(app: App, editor: Editor): Promise<void> {
  const { doc } = editor;
  const selected = sliceSelection(editor);
  const rows = sliceTable(editor).filter(({ id }) => selected.has(id));
  if (!rows.length) throw new UserError('Select slices with the Slice Selection tool first.');
  const { settings: defaults, percent, antialias, dest } = lastChoices(app.prefs);
  const scale = percent / 100;
  const base = baseExportName(editor);
  app.notify('Saving slices...', { timeout: 1500 });
  const encoder = indexedEncoder();
  const names = new FileNames();
  const files: DeliveryFile[] = [];
  try {
    for (const row of rows) {
      if (row.slice && row.slice.type !== 'image') continue;
      const workshop = { app, editor, encoder };
      const settings = settingsFor(row, defaults);
      const source = await renderRegion(doc, row.rect, {
        ...{ scale, antialias: antialias !== 'none', background: sliceGround(doc, row, settings) },
      });
      const { blob, extension } = await optimizeSlice(workshop, source, row.rect, row, settings, scale);
      if (blob) files.push({ name: names.free(sliceFileName(doc, row, false, base), extension), blob });
    }
  } finally {
    encoder.end();
  }
  if (!files.length) throw new UserError('The selected slices have no images (No Image slices).');
  const message = await deliverFiles(app, files, {
    dest: dest === 'cirrane' && canSaveToCirrane(app) ? 'cirrane' : 'device',
    ...{ zip: true, zipName: `${base}-slices.zip` },
  });
  if (message) app.notify(message);
}
