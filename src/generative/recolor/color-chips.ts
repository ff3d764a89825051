import { buildElement } from '../../shell/ui/build-element';
import './color-chips.css';

/** Colours side by side, for looking at. Whoever shows them names them. */
export function colorChips(colors: readonly string[]): HTMLElement {
  return buildElement(
    'span.color-chips',
    { 'aria-hidden': 'true' },
    colors.map(color => buildElement('span', { style: { backgroundColor: color } })),
  );
}
