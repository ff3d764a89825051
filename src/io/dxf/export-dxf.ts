/*
 * Turns a region or a selection of a document into a DXF file, and builds the form for the options
 * of that format. An export waits for fonts and artwork, takes a view of the document, obtains
 * letter outlines if asked to, and passes all of it to the writer. Warnings from both steps are
 * collected and reported together. The result is a plain drawing, or an archive as soon as the
 * drawing refers to images.
 */
import { dataUrlToBytes } from '../../base/image-bytes';
import { createZip, type ZipEntry } from '../../base/zip';
import type { Editor } from '../../core/editor/editor';
import { type ExportRegion, exportRegion } from '../../core/editor/export-region';
import { artworkSettled } from '../../core/live/settled-artwork';
import { safeFileName } from '../../files/format/file-names';
import type { App } from '../../shell/app/app';
import type { FormKit } from '../../shell/ui/form-kit';
import { inCommonFormat } from '../common-pictures';
import type { ExportedFile, FormatOptions, OptionsForm } from '../exporters';
import { reportWarnings } from '../report-warnings';
import { textOutlinesForIds } from '../text-outlines';
import { DXF_UNITS } from './units';
import { dxfView } from './write/dxf-view';
import { encodeDxf } from './write/line-writer';
import { type DxfWriting, writeDxf } from './write/write-dxf';

/**
 * Exports a region as a DXF file. If it contains images, returns an archive with the drawing and the image
 * files.
 */
export async function exportDxf(
  app: App,
  editor: Editor,
  region: ExportRegion,
  options: FormatOptions,
): Promise<ExportedFile> {
  const { doc } = editor;
  const { fileName, title, textOutlines, signal, ...others } = options;
  // The cast checks nothing: whatever remains of the options is handed on to the writer.
  const format = others as Pick<DxfWriting, 'version' | 'unit' | 'curves' | 'fills'>;
  const { rect, ids } = exportRegion(editor, region);
  // Selected objects are exported even outside the region.
  const areas = ids ? undefined : [rect];
  const needed = { areas, signal };
  // Fonts and artwork must be ready before the view and the outlines are made, since both are
  // derived from the document as it is then.
  await app.textFontsReady?.(doc, needed);
  await artworkSettled(doc, ids, needed);
  const warnings: string[] = [];
  const view = dxfView(doc, areas);
  // Without a selection, outlines are requested for the top-level objects. If this stays
  // undefined, the writer gets no outlines for text.
  const outlines = textOutlines
    ? await textOutlinesForIds(app, view, {
        ids: ids ?? doc.root.children,
        areas: [rect],
        signal,
        onFailure: sentence => void warnings.push(sentence),
      })
    : undefined;
  // Empty names are skipped too, down to the fallback. Images and the drawing in the archive share
  // this name.
  const name = safeFileName(String(fileName || title || doc.root.name || ''), 'Drawing');
  const written = await writeDxf(doc, {
    ...format,
    view,
    rect,
    ids,
    outlines,
    signal,
    imageName: (_, number, extension) => `${name}-image-${number}.${extension}`,
  });
  reportWarnings(app, [...warnings, ...written.warnings]);
  const drawing = new Blob([encodeDxf(written.text)], { type: 'application/dxf' });
  if (!written.images.length) return drawing;
  const pictures: ZipEntry[] = [];
  for (const { assetId, name } of written.images) {
    const data = dataUrlToBytes(await inCommonFormat(doc.assets.get(assetId)!.data));
    // Data that can't be decoded gives an empty entry, so the archive still has a file under each
    // name that the writer listed.
    pictures.push({ name, data: data?.bytes ?? new Uint8Array() });
  }
  const archive = await createZip([{ name: `${name}.dxf`, data: drawing }, ...pictures]);
  // The extension marks the result as an archive; a drawing without images is returned without
  // one.
  return Object.assign(archive, { fileExt: 'zip' });
}

/** Creates the options of DXF export. */
export function dxfOptions(app: App, values: FormatOptions, kit: FormKit): OptionsForm {
  const version = kit.select(
    [
      { value: 'R2000', label: 'AutoCAD 2000 and later (AC1015)' },
      { value: 'R12', label: 'Release 12 (AC1009)' },
    ],
    values.version,
  );
  const unit = kit.select(DXF_UNITS, values.unit);
  const curves = kit.select(
    [
      { value: 'splines', label: 'Splines (exact)' },
      { value: 'polylines', label: 'Polylines (flattened)' },
    ],
    values.curves,
  );
  // Fills are on unless they were explicitly turned off, so a missing value counts as on.
  const fills = kit.checkbox('Export fills as solid hatches', values.fills !== false);
  // An app that can't make outlines shows the box unchecked and disabled, even if the given values
  // ask for them.
  const outlines = kit.checkbox('Convert text to outlines', !!values.textOutlines && !!app.textOutlines, {
    disabled: !app.textOutlines,
  });
  const refresh = () => {
    // Release 12 has neither splines nor hatches. Disabled controls keep their values, which are
    // still read and return when the version is changed back.
    curves.disabled = fills.input.disabled = version.value === 'R12';
  };
  version.addEventListener('change', refresh);
  // No change event fires for the initial version, so the controls are brought in line with it
  // once here.
  refresh();
  const help = 'One drawing unit in the file. Release 12 files do not record units.';
  return {
    fields: [
      kit.row('Version', version),
      kit.row('Units', unit, { help }),
      kit.row('Curves', curves),
      fills.el,
      outlines.el,
    ],
    read: () => ({
      version: version.value,
      unit: unit.value,
      curves: curves.value,
      fills: fills.input.checked,
      textOutlines: outlines.input.checked,
    }),
  };
}
