/*
 * Turns the parameter definitions of a gallery filter into form controls, one per parameter, in
 * the order of the definitions. Each control starts from the value in the entry and reports edits
 * through the callback with the parameter's key; the entry itself is not modified here. The filter
 * of the entry must be a registered one.
 */
import { fxCheckbox, fxSelect, fxSlider } from '../../effects/dialogs/fx-controls';
import type { FilterParam } from '../../engines/filters/gallery/gallery-filter';
import { GALLERY_FILTERS } from '../../engines/filters/gallery/gallery-filters';
import type { GalleryEntry } from '../../engines/filters/gallery/gallery-stack';
import { fieldControl } from '../../shell/ui/form-fields';

const KINDS = { '': 'number', pt: 'length', '%': 'percent', '°': 'angle' } as const;

/**
 * Creates controls for all parameters of a filter. `scale` is the factor by which its lengths were scaled
 * with the object.
 */
export function filterControls(
  entry: GalleryEntry,
  { unit, scale }: { unit: string; scale: number },
  changed: (key: string, value: unknown) => void,
): HTMLElement[] {
  return Object.entries(GALLERY_FILTERS.get(entry.filter)!.params).map(([key, param]) =>
    controlFor(param, entry[key], { unit, scale }, value => changed(key, value)),
  );
}

function controlFor(
  param: FilterParam,
  value: unknown,
  { unit, scale }: { unit: string; scale: number },
  changed: (value: unknown) => void,
): HTMLElement {
  const { label } = param;
  switch (param.type) {
    case 'number': {
      const kind = KINDS[param.unit];
      // Lengths are stored unscaled but shown at the scale of the object. With scale 2, a stored 5
      // appears as 10, and entering 12 stores 6. Minimum and maximum scale along, and other kinds
      // use factor 1.
      const factor = kind === 'length' ? scale : 1;
      return fxSlider({
        label,
        kind,
        unit,
        value: (value as number) * factor,
        step: param.step,
        min: param.min * factor,
        max: param.max * factor,
        integer: kind !== 'length' && param.step >= 1,
        // Undoes the factor applied to the shown value, so the entry stays unscaled.
        onInput: next => changed(next / factor),
      }).el;
    }
    case 'select':
      return fxSelect({ label, value: value as string, options: param.options, onChange: changed }).el;
    case 'check':
      return fxCheckbox({ label, value: value as boolean, onChange: changed }).el;
    case 'color': {
      const { el, input, get } = fieldControl({ label, type: 'color', value }, unit);
      // Reads the value through get, so the callback receives what the field control makes of the
      // input rather than the raw event.
      input.addEventListener('input', () => changed(get()));
      return el;
    }
  }
}
