import {
  MOST_PADDING,
  PPI_RANGE,
  RASTER_COLOR_MODELS,
  RASTER_RESOLUTION_PRESETS,
  type RasterOptions,
} from '../../engines/filters/raster-options';
import { setDisabled } from '../../shell/ui/form-fields';
import type { DialogForm } from '../dialogs/ask-in-dialog';
import { fxCheckbox, fxChecks, fxGroup, fxNumberField, fxRadioGroup, fxSelect } from '../dialogs/fx-controls';

/** The values of the form. Some are only available in certain dialogs. */
export interface RasterFormValues extends RasterOptions {
  /** Whether the document's settings are used. */
  useDocument?: boolean;
  /** Whether the image is clipped to the outline of the artwork. */
  clip?: boolean;
}

/**
 * Builds the controls for rasterizing. `useDocument` and `clip` are only offered if `start` contains them.
 */
export function rasterOptionsForm(
  start: RasterFormValues,
  unit: string,
  changed: () => void = () => {},
): DialogForm<RasterFormValues> {
  const offersDocument = start.useDocument !== undefined;
  const preset = RASTER_RESOLUTION_PRESETS.find(({ value }) => value === start.resolution);
  const onChange = (): void => {
    showUsed();
    changed();
  };

  const colorModel = fxSelect({
    label: 'Color Model',
    value: start.colorModel,
    options: RASTER_COLOR_MODELS,
    onChange,
  });
  const resolution = fxSelect<string>({
    label: 'Resolution',
    value: start.useDocument ? 'document' : String(preset?.value ?? 'other'),
    options: [
      ...(offersDocument ? [{ value: 'document', label: 'Use Document Settings' }] : []),
      ...RASTER_RESOLUTION_PRESETS.map(({ value, label }) => ({ value: String(value), label })),
      { value: 'other', label: 'Other' },
    ],
    onChange,
  });
  const ppi = fxNumberField({
    label: 'Pixels per inch',
    value: start.resolution,
    min: PPI_RANGE[0],
    max: PPI_RANGE[1],
    integer: true,
    onInput: changed,
  });
  const background = fxRadioGroup<RasterOptions['background']>({
    label: 'Background',
    value: start.background,
    options: [
      { value: 'white', label: 'White' },
      { value: 'transparent', label: 'Transparent' },
    ],
    onChange,
  });
  const antialias = fxCheckbox({ label: 'Anti-aliasing', value: start.antialias, onChange });
  const clip = fxCheckbox({ label: 'Create clipping mask', value: !!start.clip, onChange });
  const padding = fxNumberField({
    label: 'Add around object',
    value: start.padding,
    kind: 'length',
    unit,
    min: 0,
    max: MOST_PADDING,
    onInput: changed,
  });

  const showUsed = (): void => {
    ppi.el.hidden = resolution.get() !== 'other';
    for (const control of [colorModel, background, antialias, padding])
      setDisabled(control, resolution.get() === 'document');
  };
  showUsed();
  const checks = start.clip === undefined ? [antialias] : [antialias, clip];
  return {
    elements: [
      colorModel.el,
      resolution.el,
      ppi.el,
      fxGroup('Background', background).el,
      fxGroup('Options', fxChecks(...checks), padding).el,
    ],
    read: () => ({
      colorModel: colorModel.get(),
      resolution: Number(resolution.get()) || ppi.get(),
      background: background.get(),
      antialias: antialias.get(),
      padding: padding.get(),
      ...(offersDocument && { useDocument: resolution.get() === 'document' }),
      ...(start.clip !== undefined && { clip: clip.get() }),
    }),
    bounds: { resolution: PPI_RANGE, padding: [0, MOST_PADDING] },
    focus: () => (start.useDocument ? resolution : colorModel).field,
  };
}
