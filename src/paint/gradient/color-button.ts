/*
 * Builds a labelled button around a swatch chip and returns it with a `show` function that
 * repaints the chip in place.
 */
import { buildElement } from '../../shell/ui/build-element';
import { paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';

/** A button that shows a color and calls `open` to edit it. */
export function colorButton(
  label: string,
  open: (button: HTMLElement) => unknown,
): { el: HTMLElement; show(color: string | undefined): void } {
  const chip = paintSwatch(null);
  const el: HTMLElement = buildElement(
    'button.color-button',
    {
      type: 'button',
      'aria-label': label,
      'aria-haspopup': 'dialog',
      'data-tip': label,
      onclick: () => open(el),
    },
    chip,
  );
  // An undefined color, as for a missing point, is shown as black.
  return { el, show: color => updatePaintSwatch(chip, { type: 'solid', color: color ?? '#000000' }) };
}
