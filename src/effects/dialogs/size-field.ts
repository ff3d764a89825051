import type { Rect } from '../../core/geometry/types';
import type { EffectDialogContext } from './custom-effect-dialog';
import { type FxControl, fxRadioGroup, fxSlider } from './fx-controls';

const FARTHEST = 100_000;

export interface RelativeSliderOptions {
  label: string;
  /** In points, or as a share of `reference` if `relative` is set. */
  value: number;
  relative: boolean;
  /** The length that corresponds to 100%, in points. */
  reference: number;
  /** The maximum of the slider for absolute values. */
  most: number;
  unit: string;
  changed(): void;
}

/** A slider for a length, either in points or relative to another length. */
export class RelativeSlider {
  private readonly options: RelativeSliderOptions;
  private relative: boolean;
  private slider: FxControl<number>;

  constructor(options: RelativeSliderOptions) {
    this.options = options;
    this.relative = options.relative;
    this.slider = this.makeSlider(options.value);
  }

  get el(): HTMLElement {
    return this.slider.el;
  }

  get(): number {
    return this.relative ? this.slider.get() / 100 : this.slider.get();
  }

  /** Switches between relative and absolute values without changing the length. */
  setRelative(relative: boolean): void {
    if (relative === this.relative) return;
    const { reference } = this.options;
    const value = relative ? this.get() / reference : this.get() * reference;
    const { el } = this.slider;
    this.relative = relative;
    this.slider = this.makeSlider(value);
    el.replaceWith(this.slider.el);
  }

  private makeSlider(value: number): FxControl<number> {
    const { label, unit, most, changed } = this.options;
    const shown = this.relative
      ? ({ kind: 'percent', value: value * 100, max: 100 } as const)
      : ({ kind: 'length', value, max: most } as const);
    return fxSlider({ label, unit, min: 0, fieldMax: FARTHEST, onInput: changed, ...shown });
  }
}

/** Builds the choice between relative and absolute sizes. */
export function relativeChoice(
  label: string,
  relative: boolean,
  onChange: (relative: boolean) => void,
): FxControl<string> {
  return fxRadioGroup({
    label,
    value: relative ? 'relative' : 'absolute',
    options: [
      { value: 'relative', label: 'Relative' },
      { value: 'absolute', label: 'Absolute' },
    ],
    onChange: value => onChange(value === 'relative'),
  });
}

/** Builds the controls for the size of an effect, absolute or relative to the object. */
export function fxSizeField(
  { bounds, unit, changed }: EffectDialogContext<unknown>,
  { size, relative }: { size: number; relative: boolean },
): { controls: { el: HTMLElement }[]; read(): { size: number; relative: boolean } } {
  const slider = new RelativeSlider({
    label: 'Size',
    value: size,
    relative,
    reference: meanSize(bounds),
    most: 100,
    unit,
    changed,
  });
  const choice = relativeChoice('Size is', relative, isRelative => {
    slider.setRelative(isRelative);
    changed();
  });
  return {
    controls: [slider, choice],
    read: () => ({ size: slider.get(), relative: choice.get() === 'relative' }),
  };
}

function meanSize({ w, h }: Rect): number {
  return (w + h) / 2 || 100;
}
