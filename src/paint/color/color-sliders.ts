import { deepEqual } from '../../base/equal';
import { clamp } from '../../base/numbers';
import { holdStep } from '../../editing/operations/held-step';
import type { ChosenColor } from '../../engines/paint/chosen-color';
import {
  COLOR_MODES,
  type ColorChannel,
  type ColorModeId,
  channelValues,
  colorOfValues,
  formatChannel,
  parseChannel,
  type RampColor,
  sliderRamp,
} from '../../engines/paint/color-modes';
import { buildElement } from '../../shell/ui/build-element';
import { arrowSteps, type NumericText, numericText } from '../../shell/ui/numeric-text';
import { isSliderKey } from '../../shell/ui/slider-keys';
import './color-sliders.css';

export interface ColorSlidersOptions {
  mode?: ColorModeId;
  label?: string;
  /** Called on every change, also during a drag. */
  onInput?(color: ChosenColor, values: number[]): unknown;
  /** Called when a change is complete. */
  onCommit?(color: ChosenColor, values: number[]): unknown;
  /**
   * Changes one channel in each of several colors. Without this callback, as with the sliders, all colors
   * become the same.
   */
  onEach?(channel: number, change: { to: number } | { by: number }): unknown;
  /** Called when a new edit begins. All changes until the next call belong to it. */
  onStart?(): unknown;
}

/** Sliders and fields for the channels of one color. */
export interface ColorSliders {
  readonly el: HTMLElement;
  readonly mode: ColorModeId;
  /** A copy of the unrounded channel values. */
  readonly values: number[];
  /** Switches the color model and keeps the color. */
  setMode(id: ColorModeId): void;
  /**
   * Shows a color. Values that the color doesn't determine, such as the hue of a gray, are kept. With
   * `isSuggested`, Enter applies the color unchanged. `several` holds the common channel values of several
   * colors, NaN where they differ.
   */
  setColor(color: ChosenColor, how?: { isSuggested?: boolean; several?: readonly number[] | null }): void;
  setDisabled(disabled: boolean): void;
}

interface ChannelRow {
  el: HTMLElement;
  slider: HTMLInputElement;
  field: HTMLInputElement;
  text: NumericText;
  dragged: boolean;
}

export function colorSliders(options: ColorSlidersOptions = {}): ColorSliders {
  const { label = 'Color', onInput, onCommit, onStart } = options;
  const el = buildElement('div.color-sliders');
  let mode = options.mode ?? 'rgb';
  let color: ChosenColor = { color: '#000000' };
  let values = channelValues(mode, color);
  let rows: ChannelRow[] = [];
  let disabled = false;
  let isSuggested = false;
  let several: readonly number[] | null = null;

  const shownValue = (i: number): number => (several ?? values)[i];
  const refresh = (): void => {
    rows.forEach(({ slider, text, dragged }, i) => {
      if (!dragged) slider.value = String(values[i]);
      text.follow(shownValue(i));
      showRamp(slider, sliderRamp(mode, values, i));
    });
  };
  const input = (i: number, value: number): void => {
    isSuggested = false;
    several = null;
    values = values.with(i, value);
    color = colorOfValues(mode, values);
    refresh();
    onInput?.(color, [...values]);
  };

  const buildRow = (channel: ColorChannel, i: number): ChannelRow => {
    const { min, max, unit, hex } = channel;
    const name = `${label} ${channel.label}`;
    const slider = buildElement('input.ramp-slider', {
      type: 'range',
      min,
      max,
      // CMYK values are stored as whole percentages.
      step: hex ? channel.step : max > 100 || mode === 'cmyk' ? 1 : 0.5,
      disabled,
      // Tab moves between the value fields, whose arrow keys do the same as the slider.
      tabindex: '-1',
      'aria-label': name,
    });
    const field = buildElement('input.channel-value', {
      type: 'text',
      inputmode: hex ? 'text' : 'decimal',
      autocomplete: 'off',
      spellcheck: 'false',
      disabled,
      'aria-label': `${name} value`,
    });
    const text = numericText(
      field,
      value => (Number.isFinite(value) ? formatChannel(channel, value) : ''),
      typed => parseChannel(channel, typed) ?? Number.NaN,
    );
    const el = buildElement(
      'div.channel-row',
      buildElement('span.channel-label', { 'aria-hidden': 'true' }, channel.label),
      slider,
      field,
      buildElement('span.channel-unit', { 'aria-hidden': 'true' }, unit),
    );
    const row: ChannelRow = { el, slider, field, text, dragged: false };

    slider.addEventListener('pointerdown', () => {
      row.dragged = true;
      holdStep();
      onStart?.();
    });
    for (const type of ['pointerup', 'pointercancel'] as const)
      slider.addEventListener(type, () => {
        row.dragged = false;
      });
    slider.addEventListener('keydown', event => {
      // Key repeats continue the edit that the first press began.
      if (isSliderKey(event) && !event.repeat) onStart?.();
    });
    slider.addEventListener('input', () => input(i, slider.valueAsNumber));
    slider.addEventListener('change', () => onCommit?.(color, [...values]));

    const commit = (value: number, isEntered = false): void => {
      // Ignore the blur of a field that a change of the color model has removed.
      if (rows[i] !== row) return;
      text.show(Number.isFinite(value) ? value : shownValue(i));
      if (!Number.isFinite(value) || (value === shownValue(i) && !(isEntered && isSuggested))) return;
      onStart?.();
      if (several && options.onEach) {
        options.onEach(i, { to: value });
        return;
      }
      input(i, value);
      onCommit?.(color, [...values]);
    };
    field.addEventListener('focus', () => field.select());
    field.addEventListener('blur', () => commit(text.read()));
    field.addEventListener('keydown', event => {
      if (event.key !== 'Escape') event.stopPropagation();
      const steps = arrowSteps(event);
      if (event.key === 'Enter') {
        commit(text.read(), true);
        field.select();
      } else if (steps) {
        event.preventDefault();
        const from = text.read();
        if (several && options.onEach && !Number.isFinite(from))
          options.onEach(i, { by: steps * channel.step });
        else commit(clamp((Number.isFinite(from) ? from : values[i]) + steps * channel.step, min, max));
      }
    });
    return row;
  };
  const build = (): void => {
    rows = COLOR_MODES[mode].channels.map(buildRow);
    el.replaceChildren(...rows.map(row => row.el));
    refresh();
  };
  build();

  return {
    el,
    get mode() {
      return mode;
    },
    get values() {
      return [...values];
    },
    setMode(id) {
      if (id === mode) return;
      mode = id;
      values = channelValues(id, color);
      build();
    },
    setColor(next, how = {}) {
      ({ isSuggested = false, several = null } = how);
      const stays =
        next.color.toLowerCase() === color.color.toLowerCase() && deepEqual(next.cmyk, color.cmyk);
      // CMYK values depend on the document's profile, so they may change while the color doesn't.
      const isConverted = mode === 'cmyk' && !next.cmyk;
      if (!stays || isConverted) values = channelValues(mode, next);
      color = next;
      refresh();
    },
    setDisabled(flag) {
      disabled = flag;
      for (const { slider, field } of rows) slider.disabled = field.disabled = flag;
    },
  };
}

/** Shows a color ramp on a slider's track. */
export function showRamp(slider: HTMLElement, ramp: readonly RampColor[]): void {
  const stops = ramp.map(({ color, at }) => `${color} ${at}%`).join(', ');
  slider.style.setProperty('--ramp', `linear-gradient(to right, ${stops})`);
}
