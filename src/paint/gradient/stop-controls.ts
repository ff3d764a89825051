import { isFiniteNumber } from '../../base/numbers';
import type { GradientPaint, Mixed } from '../../core/document/paint-types';
import { commonValue } from '../../editing/operations/apply-paint';
import { chosenColor } from '../../engines/paint/chosen-color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { buildElement } from '../../shell/ui/build-element';
import { type NumberField, type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { iconButton } from '../../shell/ui/small-controls';
import { paintPopover } from '../focus/color-popover';
import { newCoalesceKey } from '../focus/focused-paint';
import { gradientStopState, selectedStop } from '../focus/gradient-stop-state';
import { colorButton } from './color-button';
import { GRADIENT_NUMBERS, type GradientNumberName, gradientNumber, placeAfter } from './each-gradient';
import type { GradientPanel } from './gradient-panel';
import { gradientSlider } from './gradient-slider';

/** The controls for linear and radial gradients in the Gradient panel: direction, shape and stops. */
export function stopControls(panel: GradientPanel): { el: HTMLElement; refresh(paint: GradientPaint): void } {
  const gradient = (): GradientPaint | null => (isGradientPaint(panel.paint) ? panel.paint : null);
  const numbers: { control: NumberField; name: GradientNumberName }[] = [];
  const stop = (): number => selectedStop(gradient()?.stops ?? []);
  const field = (name: GradientNumberName, undoText: string, options: NumberFieldOptions): NumberField => {
    const change = (how: { to: number } | { by: number }): void => {
      const edit = { edit: name, stop: stop(), ...how };
      const paint = gradient();
      // Moving a stop past its neighbors changes its index, and it has to stay selected.
      const place = paint && name === 'location' ? placeAfter(paint, edit) : edit.stop;
      panel.edit(edit, undoText, panel.coalesce);
      gradientStopState.setStop(place);
    };
    const { min, max } = GRADIENT_NUMBERS[name];
    const control = numberField({
      ...options,
      min,
      max,
      onCommit: (value, { live }) => {
        if (!live) panel.startEdit();
        change({ to: value });
      },
      onStep: by => change({ by }),
    });
    numbers.push({ control, name });
    return control;
  };
  const percent = { kind: 'percent', width: 'var(--percent-width)' } as const;

  const angle = field('angle', 'Gradient Angle', {
    label: 'Angle',
    kind: 'angle',
    width: 'calc(var(--percent-width) + 14px)',
    digits: 1,
  });
  const aspect = field('aspect', 'Gradient Aspect Ratio', {
    label: 'Aspect ratio',
    kind: 'percent',
    width: 'calc(var(--percent-width) + 12px)',
  });
  const opacity = field('opacity', 'Stop Opacity', { ...percent, label: 'Opacity' });
  const location = field('location', 'Stop Location', { ...percent, label: 'Location' });

  const editStopColor = (index: number, anchor: HTMLElement): void => {
    gradientStopState.setStop(index);
    const coalesce = newCoalesceKey('stop-color');
    paintPopover(panel.app, anchor, {
      title: `Stop ${index + 1} Color`,
      color() {
        panel.update();
        return gradient()?.stops[index]?.color;
      },
      onInput: (color, { swatchId }) => {
        const paint = { type: 'solid', ...chosenColor(color), ...(swatchId && { swatchId }) } as const;
        panel.edit({ edit: 'stopColor', stop: index, paint }, 'Stop Color', coalesce);
      },
    });
  };
  const slider = gradientSlider({
    onChange: paint => {
      gradientStopState.setStop(slider.selected);
      panel.commit(paint, 'Edit Gradient', panel.coalesce);
    },
    onSelect: index => gradientStopState.setStop(index),
    onEditStop: editStopColor,
    onGestureStart: () => panel.startEdit(),
  });

  const color = colorButton('Stop color', button => editStopColor(stop(), button));
  const remove = iconButton('trash', 'Delete Stop', () => {
    const index = stop();
    gradientStopState.setStop(Math.max(0, index - 1));
    panel.edit({ edit: 'removeStop', stop: index }, 'Delete Stop');
  });

  return {
    el: buildElement(
      'div.gradient-block',
      buildElement('div.gradient-row', angle.el, aspect.el),
      slider.el,
      buildElement('div.gradient-row', color.el, opacity.el, location.el, remove),
    ),
    refresh(paint) {
      const index = selectedStop(paint.stops);
      const edited = panel.edited();
      for (const { control, name } of numbers) {
        const values = edited.map(each => gradientNumber(each, name, index)).filter(isFiniteNumber);
        control.set(commonValue(values) as number | Mixed);
      }
      aspect.el.hidden = paint.type !== 'radial';
      slider.set(paint, index);
      color.show(paint.stops[index]?.color);
      remove.disabled = edited.every(({ stops }) => stops.length <= 2);
    },
  };
}
