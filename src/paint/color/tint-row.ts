import { clamp } from '../../base/numbers';
import type { Swatch } from '../../core/document/node';
import { holdStep } from '../../editing/operations/held-step';
import { buildElement } from '../../shell/ui/build-element';
import { numericText } from '../../shell/ui/numeric-text';
import { isSliderKey } from '../../shell/ui/slider-keys';
import { showRamp } from './color-sliders';

export interface TintRow {
  el: HTMLElement;
  /** Shows the tint of a linked swatch, 0 to 1. Without a swatch the row is hidden. */
  show(swatch: Swatch | null, tint: number): void;
}

/** A slider for the tint of a color that is linked to a global swatch. */
export function tintRow(onStart: () => unknown, onTint: (percent: number) => unknown): TintRow {
  let shown = 100;
  const name = buildElement('span.tint-swatch');
  const slider: HTMLInputElement = buildElement('input.ramp-slider', {
    type: 'range',
    min: 0,
    max: 100,
    step: 1,
    'aria-label': 'Tint',
    onpointerdown: () => {
      holdStep();
      onStart();
    },
    onkeydown: event => isSliderKey(event) && !event.repeat && onStart(),
    oninput: () => onTint(slider.valueAsNumber),
  });
  const field: HTMLInputElement = buildElement('input.channel-value', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    'aria-label': 'Tint value',
    onfocus: () => field.select(),
    onkeydown: event => {
      if (event.key !== 'Escape') event.stopPropagation();
      if (event.key === 'Enter') commit();
    },
    onchange: () => commit(),
  });
  const text = numericText(
    field,
    percent => String(Math.round(percent)),
    typed => Number(typed.replace('%', '')),
  );
  const commit = (): void => {
    const typed = text.read();
    const percent = Number.isFinite(typed) ? clamp(typed, 0, 100) : shown;
    text.show(percent);
    if (percent === shown) return;
    onStart();
    onTint(percent);
  };
  const el = buildElement(
    'div.tint-row',
    { hidden: true },
    buildElement('div.tint-head', buildElement('span', 'Global swatch'), name),
    buildElement(
      'div.channel-row',
      buildElement('span.channel-label', { 'aria-hidden': 'true' }, 'T'),
      slider,
      field,
      buildElement('span.channel-unit', { 'aria-hidden': 'true' }, '%'),
    ),
  );
  return {
    el,
    show(swatch, tint) {
      el.hidden = !swatch;
      if (swatch?.paint.type !== 'solid') return;
      shown = tint * 100;
      name.textContent = swatch.name;
      slider.value = String(shown);
      text.follow(shown);
      showRamp(slider, [
        { color: '#ffffff', at: 0 },
        { color: swatch.paint.color, at: 100 },
      ]);
    },
  };
}
