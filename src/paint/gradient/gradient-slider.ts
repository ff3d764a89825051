import { clamp } from '../../base/numbers';
import type { GradientPaint } from '../../core/document/paint-types';
import { onStepEnd } from '../../editing/operations/held-step';
import {
  addStop,
  DEFAULT_GRADIENT,
  moveStop,
  removeStop,
  type StopEdit,
  setStopMidpoint,
} from '../../engines/paint/gradient-edits';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { paintToCss } from '../../shell/ui/paint-swatch';
import { setTabStop } from '../../shell/ui/tab-stop';
import { gradientSpans } from './annotator';
import './gradient-slider.css';

export interface GradientSliderOptions {
  label?: string;
  /** `live` is true during a drag. */
  onChange(paint: GradientPaint, info: { live: boolean }): unknown;
  onSelect?(index: number): unknown;
  /** Called to edit the color of a stop. `element` is its button. */
  onEditStop?(index: number, element: HTMLElement): unknown;
  /** Called when a new edit begins. All changes until the next call belong to it. */
  onGestureStart?(): unknown;
}

export interface GradientSlider {
  readonly el: HTMLElement;
  readonly selected: number;
  set(paint: GradientPaint, selected?: number): void;
}

/** A stop is removed when it is dragged this many pixels above or below the bar. */
const STOP_REMOVE_DISTANCE = 36;
/** The shortest span between stops that shows a midpoint, as a fraction of the bar. */
const SHORTEST_SPAN = 0.02;
const HINT = 'Click to add a stop, drag a stop away to remove it';
const KEYS =
  'Left and Right move the stop, Up and Down choose another one, Plus adds one, Delete removes it, Enter edits its color.';

/** A slider for the stops and midpoints of a gradient. */
export function gradientSlider(options: GradientSliderOptions): GradientSlider {
  const { label = 'Gradient', onChange, onSelect, onEditStop, onGestureStart } = options;
  let paint: GradientPaint = DEFAULT_GRADIENT;
  let selected = 0;
  /** Whether releasing the dragged stop here removes it. */
  let removing = false;

  const bar = buildElement('div.gradient-bar');
  const midLayer = buildElement('div.gradient-midpoints', { 'data-keeps-keys': '' });
  const stopLayer = buildElement('div.gradient-stops', {
    'data-keeps-keys': '',
    role: 'group',
    'aria-label': `${label} stops`,
    'data-tip': HINT,
  });
  const stops: HTMLButtonElement[] = [];
  const mids: HTMLButtonElement[] = [];

  const fractionAt = ({ clientX }: PointerEvent): number => {
    const { left, width } = bar.getBoundingClientRect();
    return clamp((clientX - left) / Math.max(1, width), 0, 1);
  };
  const show = (edit: StopEdit, live: boolean): void => {
    paint = edit.paint;
    selected = clamp(edit.index, 0, paint.stops.length - 1);
    draw();
    onChange(paint, { live });
  };
  const select = (index: number): void => {
    selected = index;
    draw();
    onSelect?.(index);
  };
  /** Completes an edit and moves the focus to the selected stop. */
  const finish = (edit: StopEdit): void => {
    show(edit, false);
    onSelect?.(selected);
    stops[selected]?.focus({ preventScroll: true });
  };

  const pressLayer = (press: PointerEvent): void => {
    if (press.button !== 0) return;
    const index = stops.indexOf(press.target as HTMLButtonElement);
    press.preventDefault();
    onGestureStart?.();
    if (index < 0) finish(addStop(paint, fractionAt(press)));
    else dragStop(press, index);
  };

  const dragStop = (press: PointerEvent, index: number): void => {
    const start = press.altKey ? { ...paint, stops: [...paint.stops, { ...paint.stops[index] }] } : paint;
    const stop = press.altKey ? paint.stops.length : index;
    let edit: StopEdit = { paint: start, index: stop };
    paint = start;
    select(stop);
    stops[selected]?.focus({ preventScroll: true });
    followPointer(
      // Capture the pointer on the pressed button: the element with the capture also receives the double
      // click.
      stops[index],
      press,
      event => {
        removing = Math.abs(event.clientY - press.clientY) > STOP_REMOVE_DISTANCE && start.stops.length > 2;
        if (removing) {
          draw();
          return;
        }
        edit = moveStop(start, stop, fractionAt(event));
        show(edit, true);
      },
    );
    // Part of the drag's undo step, so that one Undo restores a stop that was moved and removed.
    onStepEnd(() => {
      const gone = removing;
      removing = false;
      finish(gone ? { paint: removeStop(edit.paint, edit.index), index: edit.index } : edit);
    });
  };

  const pressMidpoint = (press: PointerEvent): void => {
    if (press.button !== 0) return;
    const mid = press.currentTarget as HTMLButtonElement;
    const { a, b } = gradientSpans(paint)[mids.indexOf(mid)];
    press.preventDefault();
    mid.focus({ preventScroll: true });
    onGestureStart?.();
    const move = (event: PointerEvent): void => {
      const length = b.offset - a.offset;
      if (length > 1e-6) moveMidpoint(mids.indexOf(mid), (fractionAt(event) - a.offset) / length, true);
    };
    followPointer(mid, press, move, () => onChange(paint, { live: false }));
  };
  const moveMidpoint = (span: number, midpoint: number, live: boolean): void => {
    const { index } = gradientSpans(paint)[span];
    show({ paint: setStopMidpoint(paint, index, midpoint), index: selected }, live);
  };

  const pressKey = (event: KeyboardEvent, index: number): void => {
    const edit = keyEdit(event, paint, index);
    if (event.key === 'Enter') onEditStop?.(index, stops[index]);
    else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      const next = index + (event.key === 'ArrowUp' ? -1 : 1);
      stops[clamp(next, 0, stops.length - 1)].focus();
    } else if (edit) {
      if (!event.repeat) onGestureStart?.();
      finish(edit);
    } else if (!isDelete(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };

  const makeStop = (index: number): HTMLButtonElement =>
    buildElement('button.gradient-stop', {
      type: 'button',
      role: 'slider',
      'aria-label': `Stop ${index + 1}`,
      'aria-valuemin': '0',
      'aria-valuemax': '100',
      'aria-description': KEYS,
      onfocus: () => index !== selected && select(index),
      ondblclick: () => onEditStop?.(index, stops[index]),
      onkeydown: event => pressKey(event, index),
    });
  const makeMidpoint = (index: number): HTMLButtonElement =>
    buildElement('button.gradient-midpoint', {
      type: 'button',
      role: 'slider',
      'aria-label': `Midpoint ${index + 1}`,
      'aria-valuemin': '5',
      'aria-valuemax': '95',
      onpointerdown: pressMidpoint,
      onkeydown: event => {
        const step = stepOf(event);
        if (isDelete(event)) pressKey(event, selected);
        if (!step) return;
        event.preventDefault();
        event.stopPropagation();
        if (!event.repeat) onGestureStart?.();
        moveMidpoint(index, (gradientSpans(paint)[index].a.midpoint ?? 0.5) + step, false);
      },
    });

  const draw = (): void => {
    bar.style.setProperty('--gradient', gradientSliderBackground(paint));
    fitCount(stopLayer, stops, paint.stops.length, makeStop);
    fitCount(midLayer, mids, Math.max(0, paint.stops.length - 1), makeMidpoint);
    paint.stops.forEach(({ offset, color, opacity = 1 }, i) => {
      const place = Math.round(offset * 100);
      const clear = opacity < 1 ? `, opacity ${Math.round(opacity * 100)}%` : '';
      const stop = stops[i];
      stop.style.left = `${offset * 100}%`;
      stop.style.setProperty('--color', color);
      stop.style.setProperty('--opacity', String(0.35 + 0.65 * opacity));
      stop.classList.toggle('selected', i === selected);
      stop.classList.toggle('removing', removing && i === selected);
      stop.setAttribute('aria-valuenow', String(place));
      stop.setAttribute('aria-valuetext', `${place}%, ${color.toUpperCase()}${clear}`);
    });
    const chosen = paint.stops[selected];
    const spans = gradientSpans(paint);
    mids.forEach((mid, i) => {
      const { a, b, middle } = spans[i];
      mid.style.left = `${middle * 100}%`;
      mid.hidden = b.offset - a.offset < SHORTEST_SPAN;
      mid.classList.toggle('active', a === chosen || b === chosen);
      mid.setAttribute('aria-valuenow', String(Math.round((a.midpoint ?? 0.5) * 100)));
    });
    setTabStop(stops, stops[selected]);
    setTabStop(
      mids,
      mids[
        Math.max(
          0,
          spans.findIndex(({ a, b }) => a === chosen || b === chosen),
        )
      ],
    );
  };

  stopLayer.addEventListener('pointerdown', pressLayer);
  draw();
  return {
    el: buildElement('div.gradient-slider', midLayer, bar, stopLayer),
    get selected() {
      return selected;
    },
    set(next, index = selected) {
      paint = next;
      selected = clamp(index, 0, next.stops.length - 1);
      draw();
    },
  };
}

/** Returns the CSS background for the bar, with midpoints. */
function gradientSliderBackground({ stops }: GradientPaint): string {
  return paintToCss({ type: 'linear', angle: 0, stops }) ?? 'none';
}

/** Returns the edit for a key press, or null if the key does nothing. */
function keyEdit(event: KeyboardEvent, paint: GradientPaint, index: number): StopEdit | null {
  const step = stepOf(event);
  const { offset } = paint.stops[index];
  if (step) return moveStop(paint, index, offset + step);
  if (event.key === '+' || event.key === 'Insert') {
    const neighbor = paint.stops[index + 1] ?? paint.stops[index - 1];
    return addStop(paint, (offset + (neighbor?.offset ?? 0)) / 2);
  }
  return isDelete(event) && paint.stops.length > 2 ? { paint: removeStop(paint, index), index } : null;
}

/** These keys delete stops. If only two are left they do nothing, so that they never delete the object. */
const isDelete = ({ key }: KeyboardEvent): boolean => key === 'Delete' || key === 'Backspace';

function stepOf({ key, shiftKey }: KeyboardEvent): number {
  const direction = key === 'ArrowLeft' ? -1 : key === 'ArrowRight' ? 1 : 0;
  return (direction * (shiftKey ? 10 : 1)) / 100;
}

/** Adds or removes controls to match `count`. Existing ones are kept, so that they don't lose the focus. */
function fitCount(
  layer: HTMLElement,
  controls: HTMLButtonElement[],
  count: number,
  make: (index: number) => HTMLButtonElement,
): void {
  while (controls.length > count) controls.pop()!.remove();
  while (controls.length < count) {
    const control = make(controls.length);
    controls.push(control);
    layer.append(control);
  }
}
