import { clamp } from '../../base/numbers';
import { holdStep } from '../../editing/operations/held-step';
import { hexToHsv, hexToRgb, hsvToHex, isHexColor, normalizeHex, rgbToHex } from '../../engines/paint/color';
import { buildElement } from './build-element';
import { followPointer } from './follow-pointer';
import { iconButton } from './small-controls';
import './color-picker-field.css';

export interface ColorPickerOptions {
  value?: string;
  /**
   * True if `value` is only a suggestion because there is no single color yet. Enter in a field then accepts
   * it unchanged.
   */
  isSuggested?: boolean;
  label?: string;
  /** Called for every change, including those during a drag. */
  onInput?(hex: string): unknown;
  /** Called when a change is complete. */
  onCommit?(hex: string): unknown;
}

export interface ColorPickerField {
  el: HTMLElement;
  /** Sets the color without calling back. Null turns the current color into a suggestion. */
  set(hex: string | null): void;
  value(): string;
}

/** The browser's screen color picker, if supported. */
declare global {
  var EyeDropper: (new () => { open(): Promise<{ sRGBHex: string }> }) | undefined;
}

const STEPS: Record<string, [s: number, v: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
};

/**
 * Creates a color picker with saturation, brightness, hue, hex and RGB fields, and a screen color picker if
 * available.
 */
export function colorPickerField(options: ColorPickerOptions): ColorPickerField {
  const { label = 'Color', onInput, onCommit } = options;
  let { isSuggested = false } = options;
  // Store the hue separately, because black, white and grays have none.
  let state = hexToHsv(options.value ?? '#000000');
  const current = (): string => hsvToHex(state.h, state.s, state.v);

  const knob = buildElement('div.color-knob', {
    role: 'slider',
    tabindex: '0',
    'aria-label': `${label} saturation and brightness`,
    'aria-valuemin': '0',
    'aria-valuemax': '100',
  });
  const square = buildElement('div.color-square', knob);
  const hue = buildElement('input.color-hue', {
    type: 'range',
    min: 0,
    max: 360,
    step: 1,
    'aria-label': `${label} hue`,
  });
  const preview = buildElement('div.color-preview');
  const hex = buildElement('input', {
    type: 'text',
    maxLength: 7,
    spellcheck: 'false',
    autocomplete: 'off',
    'aria-label': `${label} hex value`,
  });
  const channels = ['R', 'G', 'B'].map(name =>
    buildElement('input', { type: 'number', min: 0, max: 255, 'aria-label': `${label} ${name}` }),
  );

  const fields = [hex, ...channels];
  const texts = (): string[] => {
    const { r, g, b } = hexToRgb(current());
    return [current().slice(1).toUpperCase(), ...[r, g, b].map(String)];
  };

  const show = (): void => {
    const color = current();
    texts().forEach((text, i) => {
      fields[i].value = text;
    });
    hue.value = String(Math.round(state.h));
    knob.style.left = `${state.s}%`;
    knob.style.top = `${100 - state.v}%`;
    knob.setAttribute('aria-valuenow', String(Math.round(state.s)));
    knob.setAttribute(
      'aria-valuetext',
      `Saturation ${Math.round(state.s)}%, brightness ${Math.round(state.v)}%`,
    );
    el.style.setProperty('--color', color);
    el.style.setProperty('--hue-color', hsvToHex(state.h, 100, 100));
  };
  const emit = (final: boolean): void => {
    isSuggested = false;
    onInput?.(current());
    if (final) onCommit?.(current());
  };
  const take = (color: string): void => {
    const next = hexToHsv(normalizeHex(color));
    state = next.s === 0 || next.v === 0 ? { ...next, h: state.h } : next;
    show();
  };
  /**
   * Applies an entered color. An unchanged color isn't applied again, since that would remove its link to a
   * swatch or inks.
   */
  const enter = (color: string): void => {
    const isNew = isSuggested || color !== current();
    take(color);
    if (isNew) emit(true);
  };
  const shade = (s: number, v: number, final: boolean): void => {
    state = { ...state, s: clamp(s, 0, 100), v: clamp(v, 0, 100) };
    show();
    emit(final);
  };

  square.addEventListener('pointerdown', press => {
    if (press.button !== 0) return;
    const pick = (event: PointerEvent): void => {
      const { left, top, width, height } = square.getBoundingClientRect();
      shade(((event.clientX - left) / width) * 100, 100 - ((event.clientY - top) / height) * 100, false);
    };
    press.preventDefault();
    knob.focus({ preventScroll: true });
    followPointer(square, press, pick, () => onCommit?.(current()));
    pick(press);
  });
  knob.addEventListener('keydown', event => {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    const size = event.shiftKey ? 10 : 1;
    shade(state.s + step[0] * size, state.v + step[1] * size, true);
  });
  hue.addEventListener('pointerdown', () => holdStep());
  hue.addEventListener('input', () => {
    const h = hue.valueAsNumber;
    state = { ...state, h };
    show();
    emit(false);
  });
  hue.addEventListener('change', () => onCommit?.(current()));
  hex.addEventListener('change', () => {
    if (isHexColor(hex.value)) enter(normalizeHex(hex.value));
    else show();
  });
  for (const channel of channels) {
    channel.addEventListener('change', () => {
      const [r, g, b] = channels.map(each => clamp(each.valueAsNumber || 0, 0, 255));
      enter(rgbToHex({ r, g, b }));
    });
  }
  fields.forEach((field, i) => {
    field.addEventListener('focus', () => field.select());
    field.addEventListener('keydown', event => {
      if (event.key !== 'Escape') event.stopPropagation();
      // A changed text is applied by the `change` event that follows.
      if (event.key === 'Enter' && isSuggested && field.value === texts()[i]) emit(true);
    });
  });

  const pickFromScreen = async (): Promise<void> => {
    // `open` rejects if the user cancels.
    const picked = await new EyeDropper!().open().catch(() => null);
    if (!picked) return;
    take(picked.sRGBHex);
    emit(true);
  };
  const el = buildElement(
    'div.color-picker',
    square,
    buildElement(
      'div.color-picker-row',
      preview,
      hue,
      globalThis.EyeDropper && iconButton('pipette', 'Pick a color from the screen', pickFromScreen),
    ),
    buildElement(
      'div.color-picker-row',
      captioned('#', hex),
      ['R', 'G', 'B'].map((name, i) => captioned(name, channels[i])),
    ),
  );
  show();

  return {
    el,
    set(color) {
      isSuggested = !color;
      if (!color || color.toLowerCase() === current()) return;
      take(color);
    },
    value: current,
  };
}

function captioned(caption: string, field: HTMLElement): HTMLElement {
  return buildElement('label.color-number', buildElement('span', { 'aria-hidden': 'true' }, caption), field);
}
