import { clamp } from '../../base/numbers';
import type { GradientPaint } from '../../core/document/paint-types';
import { isGradientPaint } from '../../engines/paint/gradient';
import {
  gradientAngle,
  moveStop,
  removeStop,
  setGradientAngle,
  updateStop,
} from '../../engines/paint/gradient-edits';
import { withStopColor } from '../../engines/paint/swatch-link';
import { buildElement } from '../../shell/ui/build-element';
import { type NumberField, type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { iconButton } from '../../shell/ui/small-controls';
import { paintPopover } from '../focus/color-popover';
import { newCoalesceKey } from '../focus/focused-paint';
import { gradientStopState, selectedStop } from '../focus/gradient-stop-state';
import { colorButton } from './color-button';
import type { GradientPanel } from './gradient-panel';
import { gradientSlider } from './gradient-slider';

/** What the Gradient panel shows of linear and radial gradients: direction, shape and stops. */
export function stopControls(panel: GradientPanel): { el: HTMLElement; refresh(paint: GradientPaint): void } {
  const gradient = (): GradientPaint | null => (isGradientPaint(panel.paint) ? panel.paint : null);
  const numbers: { control: NumberField; read(paint: GradientPaint): number }[] = [];
  /** A number that is read from the gradient and changes it, given with the place of the selected stop. */
  const field = (
    options: NumberFieldOptions,
    undoText: string,
    read: (paint: GradientPaint) => number,
    edit: (paint: GradientPaint, value: number, stop: number) => GradientPaint,
  ): NumberField => {
    const change = (next: (paint: GradientPaint) => number): void =>
      panel.change(
        paint => (isGradientPaint(paint) ? edit(paint, next(paint), selectedStop(paint.stops)) : paint),
        undoText,
        { coalesce: panel.coalesce },
      );
    const { min, max } = options;
    const control = numberField({
      ...options,
      onCommit: (value, { live }) => {
        if (!live) panel.startEdit();
        change(() => value);
      },
      onStep: amount => change(paint => clamp(read(paint) + amount, min!, max!)),
    });
    numbers.push({ control, read });
    return control;
  };
  const percent = { kind: 'percent', min: 0, max: 100, width: 'var(--percent-width)' } as const;
  const stopOf = ({ stops }: GradientPaint) => stops[selectedStop(stops)];

  const angle = field(
    {
      label: 'Angle',
      kind: 'angle',
      min: -360,
      max: 360,
      width: 'calc(var(--percent-width) + 14px)',
      digits: 1,
    },
    'Gradient Angle',
    gradientAngle,
    setGradientAngle,
  );
  const aspect = field(
    {
      label: 'Aspect ratio',
      kind: 'percent',
      min: 0.5,
      max: 32767,
      width: 'calc(var(--percent-width) + 12px)',
    },
    'Gradient Aspect Ratio',
    paint => (paint.type === 'radial' ? (paint.aspect ?? 1) : 1) * 100,
    (paint, value) => ({ ...paint, aspect: value / 100 }) as GradientPaint,
  );
  const opacity = field(
    { ...percent, label: 'Opacity' },
    'Stop Opacity',
    paint => (stopOf(paint)?.opacity ?? 1) * 100,
    (paint, value, stop) => updateStop(paint, stop, { opacity: value / 100 }),
  );
  const location = field(
    { ...percent, label: 'Location' },
    'Stop Location',
    paint => (stopOf(paint)?.offset ?? 0) * 100,
    (paint, value, stop) => {
      const moved = moveStop(paint, stop, value / 100);
      gradientStopState.setStop(moved.index);
      return moved.paint;
    },
  );

  const editColor = (index: number, anchor: HTMLElement): void => {
    gradientStopState.setStop(index);
    const coalesce = newCoalesceKey('stop-color');
    paintPopover(panel.app, anchor, {
      title: `Stop ${index + 1} Color`,
      color() {
        panel.update();
        return gradient()?.stops[index]?.color;
      },
      onInput: (color, { swatchId }) => {
        const paint = gradient();
        if (paint) panel.commit(withStopColor(paint, index, color, swatchId), 'Stop Color', coalesce);
      },
    });
  };
  const slider = gradientSlider({
    onChange: paint => {
      gradientStopState.setStop(slider.selected);
      panel.commit(paint, 'Edit Gradient', panel.coalesce);
    },
    onSelect: index => gradientStopState.setStop(index),
    onEditStop: editColor,
    onGestureStart: () => panel.startEdit(),
  });

  const color = colorButton('Stop color', button => editColor(selectedStop(gradient()?.stops ?? []), button));
  const remove = iconButton('trash', 'Delete Stop', () => {
    const paint = gradient();
    if (!paint) return;
    const index = selectedStop(paint.stops);
    gradientStopState.setStop(Math.max(0, index - 1));
    panel.commit(removeStop(paint, index), 'Delete Stop');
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
      for (const { control, read } of numbers) control.set(panel.common(read));
      aspect.el.hidden = paint.type !== 'radial';
      slider.set(paint, index);
      color.show(paint.stops[index]?.color);
      remove.disabled = paint.stops.length <= 2;
    },
  };
}
