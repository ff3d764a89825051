import type { ScribbleOptions } from '../../engines/distortion/scribble';
import { SCRIBBLE_PRESETS, type ScribbleValues } from '../../engines/distortion/scribble-presets';
import type { EffectDialog } from './custom-effect-dialog';
import { type FxControl, type FxSliderOptions, fxGroup, fxSelect, fxSlider } from './fx-controls';
import { fxSeedButton } from './seed-button';

/** The option for values that match no preset. */
const CUSTOM = 'custom';

type Key = keyof ScribbleValues;

export const scribbleDialog: EffectDialog<ScribbleOptions & { preset: string }> = {
  title: 'Scribble Options',
  className: 'fx-scribble',
  build({ start, unit, changed }) {
    const edited = (): void => {
      preset.set(CUSTOM);
      changed();
    };
    const slider = (key: Key, slides: Omit<FxSliderOptions, 'value'>) =>
      fxSlider({ ...slides, unit, value: start[key] * factorOf(key), onInput: edited });
    const length = (label: string, min: number, max: number, step: number, typed: [number, number]) =>
      ({ label, kind: 'length', min, max, step, fieldMin: typed[0], fieldMax: typed[1] }) as const;
    const percent = (label: string) => ({ label, kind: 'percent', min: 0, max: 100 }) as const;

    const sliders: Record<Key, FxControl<number>> = {
      angle: slider('angle', {
        label: 'Angle',
        kind: 'angle',
        min: -180,
        max: 180,
        fieldMin: -360,
        fieldMax: 360,
      }),
      overlap: slider('overlap', {
        ...length('Path overlap', -20, 20, 0.5, [-1000, 1000]),
        ends: ['Inside', 'Outside'],
      }),
      overlapVar: slider('overlapVar', length('Variation', 0, 20, 0.5, [0, 1000])),
      lineWidth: slider('lineWidth', length('Stroke width', 0.1, 20, 0.1, [0.01, 1000])),
      curviness: slider('curviness', { ...percent('Curviness'), ends: ['Angular', 'Loopy'] }),
      curvinessVar: slider('curvinessVar', percent('Variation')),
      spacing: slider('spacing', {
        ...length('Spacing', 0.5, 50, 0.5, [0.1, 1000]),
        ends: ['Tight', 'Loose'],
      }),
      spacingVar: slider('spacingVar', length('Variation', 0, 20, 0.5, [0, 1000])),
    };
    const preset = fxSelect({
      label: 'Preset',
      value: start.preset,
      options: [
        { value: CUSTOM, label: 'Custom' },
        ...SCRIBBLE_PRESETS.map(({ id, label }) => ({ value: id, label })),
      ],
      onChange(id) {
        const chosen = SCRIBBLE_PRESETS.find(each => each.id === id);
        if (chosen) for (const key of keysOf(sliders)) sliders[key].set(chosen[key] * factorOf(key));
        changed();
      },
    });
    const seed = fxSeedButton(start.seed, changed);
    const { angle, overlap, overlapVar, ...lines } = sliders;
    return {
      body: [
        preset.el,
        angle.el,
        fxGroup('Path Overlap', overlap, overlapVar).el,
        fxGroup('Line Options', ...Object.values(lines)).el,
        seed.el,
      ],
      read: () => ({
        ...(Object.fromEntries(
          keysOf(sliders).map(key => [key, sliders[key].get() / factorOf(key)]),
        ) as unknown as ScribbleValues),
        preset: preset.get(),
        seed: seed.get(),
      }),
      focus: () => preset.field,
    };
  },
};

/** Curviness is stored as a fraction and shown in percent. */
function factorOf(key: Key): number {
  return key.startsWith('curviness') ? 100 : 1;
}

function keysOf(sliders: Record<Key, unknown>): Key[] {
  return Object.keys(sliders) as Key[];
}
