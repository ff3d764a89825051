import { declarePreferences } from '../../core/document/preferences';
import { withGeometryBusy } from '../../geometry/geometry-busy';
import type { App } from '../../shell/app/app';
import { askInDialog } from '../dialogs/ask-in-dialog';
import type { EffectDialog } from '../dialogs/custom-effect-dialog';
import { applyDocumentRasterSettings, documentRasterSettings } from './document-raster-settings';
import { type RasterFormValues, rasterOptionsForm } from './raster-options-form';
import type { RasterizeEffect } from './rasterize-effect';
import { rasterizeNodes } from './rasterize-nodes';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The last settings of Rasterize, or null before the first use. */
    rasterizeObject: RasterFormValues | null;
  }
}
declarePreferences({ rasterizeObject: null });

export const rasterizeEffectDialog: EffectDialog<RasterizeEffect> = {
  build({ start, doc, unit, changed }) {
    const settings = documentRasterSettings(doc);
    const form = rasterOptionsForm({ ...start, ...(start.useDocument && settings) }, unit, changed);
    const read = (): Partial<RasterizeEffect> => {
      const values = form.read();
      return { ...values, ...(values.useDocument && settings) };
    };
    return { body: form.elements, read, focus: form.focus };
  },
};

/** Opens the document's raster settings. Returns whether the user confirmed. */
export async function openDocumentRasterSettings(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  const title = 'Document Raster Effects Settings';
  const form = rasterOptionsForm(documentRasterSettings(doc), doc.root.units);
  const note = 'Used by raster effects that follow the document, and offered when rasterizing.';
  const values = await askInDialog(title, form, { note });
  if (!values) return false;
  doc.transact(title, () => applyDocumentRasterSettings(doc, values));
  return true;
}

/** Opens the Rasterize dialog and replaces the selected objects with an image. */
export async function rasterizeObjectCommand(app: App): Promise<boolean> {
  const { editor } = app;
  const ids = editor?.topSelection().filter(id => editor.doc.get(id)?.type !== 'layer');
  if (!editor || !ids?.length) return false;
  const { doc } = editor;
  const start = { ...documentRasterSettings(doc), clip: false, ...app.prefs.get('rasterizeObject') };
  const values = await askInDialog('Rasterize', rasterOptionsForm(start, doc.root.units), {
    remember: entered => app.prefs.set('rasterizeObject', entered),
  });
  if (!values) return false;
  const id = await withGeometryBusy(app, 'Rasterize', () => rasterizeNodes(editor, ids, values));
  if (!id) app.notify('Rasterize was canceled because the artwork changed.');
  return !!id;
}
