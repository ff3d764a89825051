import type { TrapOptions } from '../../geometry/effects/trap-options';
import { buildElement } from '../../shell/ui/build-element';
import type { EffectDialog } from './custom-effect-dialog';
import { fxCheckbox, fxNumberField, fxSlider } from './fx-controls';

/** Dialogs of effects that color or trap the overlaps of objects in a group. */

export const softMixDialog: EffectDialog<{ rate: number }> = {
  build({ start, changed }) {
    const rate = fxSlider({
      label: 'Mixing rate',
      value: start.rate * 100,
      kind: 'percent',
      min: 0,
      max: 100,
      ends: ['Bottom color', 'Top color'],
      onInput: changed,
    });
    return {
      body: [
        rate.el,
        help('Where objects overlap, the colors below show through the ones above at this rate.'),
      ],
      read: () => ({ rate: rate.get() / 100 }),
      focus: () => rate.field,
    };
  },
};

export const trapDialog: EffectDialog<TrapOptions> = {
  build({ start, unit, changed }) {
    const thickness = fxNumberField({
      label: 'Thickness',
      value: start.thickness,
      kind: 'length',
      unit,
      min: 0.01,
      max: 5000,
      step: 0.05,
      digits: 5,
      onInput: changed,
    });
    const tint = fxSlider({
      label: 'Tint reduction',
      value: start.tint * 100,
      kind: 'percent',
      min: 0,
      max: 100,
      onInput: changed,
    });
    const reverse = fxCheckbox({
      label: 'Reverse traps (spread the darker color)',
      value: start.reverse,
      onChange: changed,
    });
    return {
      body: [
        thickness.el,
        tint.el,
        reverse.el,
        help(
          'Strips of the lighter color overlap the darker one where they meet, hiding gaps when printing plates shift.',
        ),
      ],
      read: () => ({ thickness: thickness.get(), tint: tint.get() / 100, reverse: reverse.get() }),
      focus: () => thickness.field,
    };
  },
};

function help(text: string): HTMLElement {
  return buildElement('p.form-description', text);
}
