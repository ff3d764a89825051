import { askInDialog } from '../../effects/dialogs/ask-in-dialog';
import { withGeometryBusy } from '../../geometry/geometry-busy';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';
import { smallButton } from '../../shell/ui/small-controls';
import { savePresetAs } from '../presets/name-preset';
import { presetSelect } from '../presets/preset-select';
import { flattenOptions } from './flatten-options';
import { flattenTransparency } from './flatten-transparency';
import { flattenerControls } from './flattener-controls';
import { type FlattenerPreset, normalizeFlattenerPreset } from './flattener-preset';
import { FLATTENER_PRESETS, USUAL_FLATTENER } from './flattener-presets';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The last confirmed settings. */
    flattenTransparency?: FlattenerPreset;
  }
}

const NOTE =
  'Transparent artwork becomes opaque shapes that look the same on white. Where colors cannot be reproduced as shapes, an image of the artwork fills in.';

/** Opens the Flatten Transparency dialog and flattens the selected artwork. */
export async function flattenDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const values = await askHowToFlatten(app);
  if (!values) return false;
  try {
    const { error } = await withGeometryBusy(app, 'Flatten Transparency', async () =>
      flattenTransparency(editor, await flattenOptions(app, editor.doc, editor.topSelection(), values)),
    );
    if (error) app.notify(error);
    return !error;
  } catch (error) {
    app.notify((error as Error).message || 'The artwork could not be flattened.', { error: true });
    return false;
  }
}

async function askHowToFlatten(app: App): Promise<FlattenerPreset | undefined> {
  const start = app.prefs.get('flattenTransparency') ?? FLATTENER_PRESETS[USUAL_FLATTENER];
  const controls = flattenerControls(start, values => presets.sync(values));
  const presets = presetSelect(app, 'flattener', {
    values: normalizeFlattenerPreset(start),
    onPick: values => controls.set(values),
  });
  const save = async () => {
    if (await savePresetAs(app, 'flattener', controls.read())) presets.sync(controls.read());
  };
  const beside = smallButton('Save Preset…', save);
  const form = {
    elements: [
      formKit.row('Preset', presets.el, { beside }),
      controls.el,
      buildElement('p.form-description', NOTE),
    ],
    read: controls.read,
    focus: () => presets.el,
  };
  const values = await askInDialog('Flatten Transparency', form, {
    remember: entered => app.prefs.set('flattenTransparency', entered),
  });
  return values && normalizeFlattenerPreset(values);
}
