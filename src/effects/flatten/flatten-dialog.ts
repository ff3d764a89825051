/*
 * Asks for flattening settings in a dialog, starting from the stored preferences, and flattens
 * with the answer. The answer is stored before the work begins and becomes the starting point of
 * the next dialog. The command returns true only if flattening ran without an error.
 */
import { declarePreferences } from '../../core/document/preferences';
import { withGeometryBusy } from '../../geometry/geometry-busy';
import type { App } from '../../shell/app/app';
import { askInDialog } from '../dialogs/ask-in-dialog';
import { fxCheckbox, fxSelect, fxSlider } from '../dialogs/fx-controls';
import { RASTER_RESOLUTION_PRESETS } from '../raster/raster-options';
import { type FlattenOptions, flattenTransparency } from './flatten-transparency';

/**
 * `Required` makes each of the three settings mandatory, so a stored preference is always a
 * complete set.
 */
type FlattenSettings = Required<Pick<FlattenOptions, 'balance' | 'resolution' | 'antialias'>>;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    flattenTransparency: FlattenSettings;
  }
}
declarePreferences({ flattenTransparency: { balance: 75, resolution: 300, antialias: true } });

const NOTE =
  'Transparent artwork becomes opaque shapes that look the same on white. Where colors cannot be reproduced as shapes, an image of the artwork fills in.';

/** Asks how to flatten the selected artwork, and does it. */
export async function flattenTransparencyCommand(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const start = app.prefs.get('flattenTransparency');
  const balance = fxSlider({
    label: 'Raster/Vector balance',
    value: start.balance,
    min: 0,
    max: 100,
    integer: true,
    ends: ['Rasters', 'Vectors'],
  });
  // The select works with strings, so numeric resolutions are converted here and turned back into
  // numbers in `read`: 300 becomes "300" and then 300 again.
  const resolution = fxSelect({
    label: 'Raster resolution',
    value: String(start.resolution),
    options: [...RASTER_RESOLUTION_PRESETS, { value: 600, label: 'Very high (600 ppi)' }].map(preset => ({
      ...preset,
      value: String(preset.value),
    })),
  });
  const antialias = fxCheckbox({ label: 'Anti-alias rasters', value: start.antialias });
  const read = (): FlattenSettings => ({
    balance: balance.get(),
    resolution: Number(resolution.get()),
    antialias: antialias.get(),
  });
  const elements = [balance.el, resolution.el, antialias.el];
  const settings = await askInDialog(
    'Flatten Transparency',
    { elements, read, focus: () => balance.field },
    NOTE,
  );
  // Canceling leaves the preference and the artwork as they were.
  if (!settings) return false;
  // Stored before flattening, so the choice is kept even if the work fails.
  app.prefs.set('flattenTransparency', settings);
  const { error } = await withGeometryBusy(app, 'Flatten Transparency', () =>
    flattenTransparency(editor, settings),
  );
  // A failure is reported to the user and also makes the command return false.
  if (error) app.notify(error);
  return !error;
}
