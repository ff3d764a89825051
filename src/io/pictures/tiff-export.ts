import { asDrawn } from '../../core/document/edited-in-place';
import type { Editor } from '../../core/editor/editor';
import type { ExportRegion } from '../../core/editor/export-region';
import { exportRegion, printedLayers, withoutUnprinted } from '../../core/editor/export-region';
import { type TiffOptions, writeTiff } from '../../engines/pictures/write-tiff';
import { renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import type { FormKit } from '../../shell/ui/form-kit';
import type { FormatOptions, OptionsForm } from '../exporters';
import { antialiasChoice, resolutionChoice } from '../raster-format';

/** Exports a region of a document as a TIFF file. */
export async function exportTiff(
  app: App,
  editor: Editor,
  region: ExportRegion,
  options: FormatOptions,
): Promise<Blob> {
  const { signal, onProgress, ...values } = options;
  const { ppi = 300, antialias, ...others } = values as TiffOptions & { antialias?: boolean };
  // Leaves out objects that aren't printed, as PDF export does.
  const doc = withoutUnprinted(asDrawn(editor.doc));
  const { rect, ids = printedLayers(doc) } = exportRegion(editor, region);
  const isPrinted = others.mode === 'cmyk' && antialias !== false;
  const printed = isPrinted && (await app.inkPixels?.(doc, rect, { scale: ppi / 72, ids }));
  if (printed) {
    const { width, height, inks, profile } = printed;
    const image = { width, height, data: new Uint8ClampedArray() };
    return new Blob([await writeTiff(image, { ...others, ppi, inks, profile })], { type: 'image/tiff' });
  }
  const isTransparent = (others.alpha && others.mode !== 'cmyk') || antialias === false;
  const canvas = await renderRegion(doc, rect, {
    scale: ppi / 72,
    fits: true,
    antialias,
    ids,
    signal,
    onProgress,
    // Hard edges need a transparent background. The writer then adds the white one.
    background: isTransparent ? null : '#ffffff',
  });
  const { width, height } = canvas;
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
  canvas.width = canvas.height = 0;
  const bytes = await writeTiff({ width, height, data }, { ...others, ppi });
  return new Blob([bytes], { type: 'image/tiff' });
}

/**
 * Creates the options of TIFF export. The color mode starts as that of the document; grayscale is never
 * remembered.
 */
export function tiffOptions(
  { editor }: Pick<App, 'editor'>,
  values: FormatOptions,
  kit: FormKit,
): OptionsForm {
  const own = editor?.doc.root.colorMode === 'CMYK' ? 'cmyk' : 'rgb';
  const mode = kit.select(
    [
      { value: 'rgb', label: 'RGB' },
      { value: 'cmyk', label: 'CMYK' },
      { value: 'gray', label: 'Grayscale' },
    ],
    values.mode === 'gray' ? 'gray' : own,
  );
  const ppi = resolutionChoice(kit, Number(values.ppi) || 300);
  const antialias = antialiasChoice(kit, values.antialias !== false);
  const compression = kit.select(
    [
      { value: 'lzw', label: 'LZW' },
      { value: 'deflate', label: 'ZIP' },
      { value: 'none', label: 'None' },
    ],
    values.compression,
  );
  const byteOrder = kit.select(
    [
      { value: 'II', label: 'Little-endian (most computers)' },
      { value: 'MM', label: 'Big-endian' },
    ],
    values.byteOrder,
  );
  const alpha = kit.checkbox('Keep transparency', !!values.alpha);
  const refresh = () => {
    alpha.input.disabled = mode.value === 'cmyk';
    if (alpha.input.disabled) alpha.input.checked = false;
  };
  mode.addEventListener('change', refresh);
  refresh();
  return {
    fields: [
      kit.row('Color model', mode),
      ...ppi.rows,
      kit.row('Anti-aliasing', antialias),
      kit.row('Compression', compression),
      kit.row('Byte order', byteOrder),
      alpha.el,
    ],
    read: () => ({
      mode: mode.value,
      ppi: ppi.get(),
      antialias: antialias.value === 'art',
      compression: compression.value,
      byteOrder: byteOrder.value,
      alpha: alpha.input.checked,
    }),
  };
}
