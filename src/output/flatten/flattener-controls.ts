/*
 * Builds the form for editing a flattener preset. The fields sit in one object whose keys match
 * those of the preset, so layout, reading and setting loop over the same list. Values pass through
 * `normalizeFlattenerPreset` on the way in and out, so callers get a complete preset whatever they
 * supplied.
 */
import { fxCheckbox, fxNumberField, fxSlider } from '../../effects/dialogs/fx-controls';
import { buildElement } from '../../shell/ui/build-element';
import { FLATTENER_RANGES, type FlattenerPreset, normalizeFlattenerPreset } from './flattener-preset';

export interface FlattenerControls {
  el: HTMLElement;
  read(): FlattenerPreset;
  /** Sets the values without calling `onChange`. */
  set(values: object): void;
}

export function flattenerControls(
  values: object,
  onChange?: (values: FlattenerPreset) => void,
): FlattenerControls {
  const start = normalizeFlattenerPreset(values);
  // `read` is a constant declared further down, so this must not run before the function gets
  // there. A field that reported input while being created would throw.
  const changed = () => onChange?.(read());
  const whole = (key: keyof typeof FLATTENER_RANGES, label: string) => {
    const [min, max] = FLATTENER_RANGES[key];
    return { label, value: start[key], min, max, integer: true, onInput: changed };
  };
  const check = (key: 'textToOutlines' | 'strokesToOutlines' | 'clipComplex' | 'antialias', label: string) =>
    fxCheckbox({ label, value: start[key], onChange: changed });
  const controls = {
    balance: fxSlider({ ...whole('balance', 'Raster/Vector balance'), ends: ['Rasters', 'Vectors'] }),
    lineArtPpi: fxNumberField(whole('lineArtPpi', 'Line art and text resolution (ppi)')),
    gradientPpi: fxNumberField(whole('gradientPpi', 'Gradient and mesh resolution (ppi)')),
    textToOutlines: check('textToOutlines', 'Convert all text to outlines'),
    strokesToOutlines: check('strokesToOutlines', 'Convert all strokes to outlines'),
    clipComplex: check('clipComplex', 'Clip complex regions'),
    antialias: check('antialias', 'Anti-alias rasters'),
  };
  const keys = Object.keys(controls) as (keyof typeof controls)[];
  const read = () =>
    normalizeFlattenerPreset(Object.fromEntries(keys.map(key => [key, controls[key].get()])));
  return {
    el: buildElement(
      'div.form-rows.flattener-controls',
      keys.map(key => controls[key].el),
    ),
    read,
    // Missing keys fall back to the defaults instead of keeping what the fields show: `set({
    // balance: 30 })` also puts `lineArtPpi` back to 300.
    set(given) {
      const next = normalizeFlattenerPreset(given);
      for (const key of keys) controls[key].set(next[key] as never);
    },
  };
}
