import { loadOnce } from '../base/load-once';
import { RASTER_RESOLUTION_PRESETS } from '../engines/filters/raster-options';
import { buildElement } from '../shell/ui/build-element';
import { EntryError, type FormKit } from '../shell/ui/form-kit';
import type { ExportFormat, FormatOptions, OptionsForm } from './exporters';
import '../output/export/export-form.css';

const BACKGROUNDS = [
  { value: 'transparent', label: 'Transparent' },
  { value: '#ffffff', label: 'White' },
  { value: '#000000', label: 'Black' },
] as const;

const OTHER = 'other';

const writing = loadOnce(() => import('../raster/raster-export'));

interface Raster {
  title: string;
  ext: string;
  mime: string;
  /** From 0 to 1; absent for lossless formats. */
  quality?: number;
  /** The format supports transparency. */
  isTransparent?: boolean;
}

/** Returns the export format for an image format that browsers can write. */
export function rasterFormat(raster: Raster): ExportFormat {
  const { title, ext, mime, quality, isTransparent } = raster;
  return {
    label: `${title} (${ext})`,
    title,
    ext,
    mime,
    defaults: {
      ppi: 72,
      antialias: true,
      ...(quality && { quality }),
      ...(isTransparent && { background: 'transparent' }),
    },
    options: (_, values, kit) => rasterOptions(raster, values, kit),
    render: async (_, editor, region, { ppi, scale, ...options }) => {
      const pixelsPerPoint = Number(scale) || Number(ppi) / 72 || 1;
      const format = mime.slice('image/'.length);
      return (await writing()).rasterExport(editor, { ...options, ...region, format, scale: pixelsPerPoint });
    },
  };
}

function rasterOptions({ quality, isTransparent }: Raster, values: FormatOptions, kit: FormKit): OptionsForm {
  const ppi = resolutionChoice(kit, Number(values.ppi) || 72);
  const colorModel = kit.select(
    [
      { value: 'rgb', label: 'RGB' },
      { value: 'grayscale', label: 'Grayscale' },
    ],
    values.colorModel,
  );
  const background = isTransparent ? backgroundChoice(kit, String(values.background)) : null;
  const antialias = antialiasChoice(kit, values.antialias !== false);
  const slider = quality ? qualitySlider(Number(values.quality ?? 0.8)) : null;
  return {
    fields: [
      ...ppi.rows,
      kit.row('Color Model', colorModel),
      kit.row('Background', background?.el ?? buildElement('span', 'White')),
      kit.row('Anti-aliasing', antialias),
      ...(slider ? [kit.row('Quality', slider.el)] : []),
    ],
    read: () => ({
      ppi: ppi.get(),
      scale: ppi.get() / 72,
      background: background?.get() ?? '#ffffff',
      antialias: antialias.value === 'art',
      ...(slider && { quality: slider.get() }),
      colorModel: colorModel.value,
    }),
  };
}

/** Creates the field for the resolution: a list of presets, or any other number. */
export function resolutionChoice(kit: FormKit, ppi: number) {
  const isNamed = RASTER_RESOLUTION_PRESETS.some(({ value }) => value === ppi);
  const choice = kit.select(
    [...RASTER_RESOLUTION_PRESETS, { value: OTHER, label: 'Other' }],
    isNamed ? ppi : OTHER,
  );
  const field = buildElement('input.form-number', {
    type: 'number',
    min: 10,
    max: 2400,
    step: 1,
    value: ppi,
    'aria-label': 'Resolution in pixels per inch',
  });
  const fieldRow = kit.row('Resolution (ppi)', field);
  fieldRow.hidden = isNamed;
  choice.addEventListener('change', () => {
    fieldRow.hidden = choice.value !== OTHER;
    if (fieldRow.hidden) field.value = choice.value;
  });
  const get = (): number => {
    const value = Number(choice.value === OTHER ? field.value : choice.value);
    if (value >= 10 && value <= 2400) return value;
    throw new EntryError('Enter a resolution between 10 and 2400 ppi.', field);
  };
  return { rows: [kit.row('Resolution', choice), fieldRow], get };
}

/** Creates the list of antialiasing modes, whose values are `art` and `none`. */
export function antialiasChoice(kit: FormKit, isSmooth: boolean): HTMLSelectElement {
  return kit.select(
    [
      { value: 'art', label: 'Art Optimized (Supersampling)' },
      { value: 'none', label: 'None' },
    ],
    isSmooth ? 'art' : 'none',
  );
}

function backgroundChoice(kit: FormKit, value: string) {
  const isNamed = BACKGROUNDS.some(each => each.value === value);
  const choice = kit.select([...BACKGROUNDS, { value: OTHER, label: 'Other...' }], isNamed ? value : OTHER);
  const color = buildElement('input', {
    type: 'color',
    value: isNamed ? '#808080' : value,
    hidden: isNamed,
    'aria-label': 'Background color',
  });
  choice.addEventListener('change', () => {
    color.hidden = choice.value !== OTHER;
  });
  return {
    el: buildElement('div.export-background', choice, color),
    get: () => (choice.value === OTHER ? color.value : choice.value),
  };
}

function qualitySlider(quality: number) {
  const input = buildElement('input', {
    type: 'range',
    min: 0,
    max: 10,
    step: 1,
    value: Math.round(quality * 10),
  });
  const shown = buildElement('output.form-value', input.value);
  input.addEventListener('input', () => {
    shown.textContent = input.value;
  });
  const el = buildElement('div.export-quality', input, shown);
  return { el, get: () => Math.max(0.05, input.valueAsNumber / 10) };
}
