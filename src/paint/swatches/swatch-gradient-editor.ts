/*
 * Builds a small form that edits a private copy of a gradient and hands out the current value on
 * request. An input makes a new gradient and passes it to `change`, which stores it together with
 * the index of the selected stop and then calls `show` to write both back into the picture, the
 * slider and the fields. The gradient and the index are the only state, shared by all the
 * handlers, so an edit has to go through `change` or the controls go stale.
 */
import { clamp } from '../../base/numbers';
import type { GradientPaint } from '../../core/document/paint-types';
import {
  convertGradientType,
  gradientAngle,
  moveStop,
  reverseGradient,
  setGradientAngle,
  updateStop,
} from '../../engines/paint/gradient-edits';
import { withStopColor } from '../../engines/paint/swatch-link';
import { buildElement } from '../../shell/ui/build-element';
import { paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';
import { selectField } from '../../shell/ui/small-controls';
import { gradientSlider } from '../gradient/gradient-slider';

/** Edits a gradient independently of any artwork. */
export function swatchGradientEditor(start: GradientPaint): { el: HTMLElement; paint(): GradientPaint } {
  // A deep copy, so that edits never reach the gradient of the caller, who may still cancel.
  let paint = structuredClone(start);
  let selected = 0;
  const change = (next: GradientPaint, index = selected): void => {
    paint = next;
    selected = index;
    show();
  };

  const preview = paintSwatch(paint, { className: 'swatch-picture' });
  const slider = gradientSlider({
    label: 'Swatch gradient',
    // The index comes from the slider, because `selected` still holds the value of the last
    // `change`.
    onChange: next => change(next, slider.selected),
    onSelect: index => change(paint, index),
    // The arrow function delays the read of `color`, which is declared only below.
    onEditStop: () => color.click(),
  });
  const color: HTMLInputElement = buildElement('input', {
    type: 'color',
    oninput: () => change(withStopColor(paint, selected, { color: color.value })),
  });
  const number = (min: number, max: number, edit: (value: number) => void): HTMLInputElement => {
    const field: HTMLInputElement = buildElement('input.channel-value', {
      type: 'number',
      min,
      max,
      step: 1,
      // An empty field gives NaN and is ignored. Other values are clamped but not rounded: 140 in
      // the opacity field becomes 100 and is stored as 1.
      onchange: () => Number.isFinite(field.valueAsNumber) && edit(clamp(field.valueAsNumber, min, max)),
    });
    return field;
  };
  const opacity = number(0, 100, value => change(updateStop(paint, selected, { opacity: value / 100 })));
  const location = number(0, 100, value => {
    // A move can give the stop another index, so the selection follows the returned one.
    const moved = moveStop(paint, selected, value / 100);
    change(moved.paint, moved.index);
  });
  const angle = number(-360, 360, value => change(setGradientAngle(paint, value)));
  const aspect = number(1, 32767, value => change({ ...paint, aspect: value / 100 } as GradientPaint));
  const types = selectField(
    'Type',
    [
      { value: 'linear', label: 'Linear' },
      { value: 'radial', label: 'Radial' },
    ],
    paint.type,
    type => change(convertGradientType(paint, type as GradientPaint['type']) as GradientPaint),
  );
  const field = (label: string, control: HTMLElement): HTMLElement =>
    buildElement('label.swatch-field', buildElement('span', label), control);
  const aspectField = field('Aspect Ratio (%)', aspect);

  const show = (): void => {
    const { color: hex, opacity: share = 1, offset } = paint.stops[selected];
    updatePaintSwatch(preview, paint);
    slider.set(paint, selected);
    color.value = hex;
    opacity.value = String(Math.round(share * 100));
    // Rounds to a tenth of a percent: an offset of 0.3333 shows as 33.3.
    location.value = String(Math.round(offset * 1000) / 10);
    angle.value = String(Math.round(gradientAngle(paint) * 100) / 100);
    // Linear gradients and radial ones without an aspect show 100.
    aspect.value = String(Math.round(((paint.type === 'radial' && paint.aspect) || 1) * 100));
    aspectField.hidden = paint.type !== 'radial';
  };
  show();
  return {
    el: buildElement(
      'div.swatch-gradient',
      preview,
      buildElement(
        'div.swatch-fields',
        types.el,
        buildElement(
          'button.btn.small',
          { type: 'button', onclick: () => change(reverseGradient(paint)) },
          'Reverse',
        ),
      ),
      slider.el,
      buildElement(
        'div.swatch-fields',
        field('Stop Color', color),
        field('Opacity (%)', opacity),
        field('Location (%)', location),
        field('Angle (°)', angle),
        aspectField,
      ),
    ),
    paint: () => paint,
  };
}
