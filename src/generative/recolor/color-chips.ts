import { buildElement } from '../../shell/ui/build-element';
import './color-chips.css';

/** Shows colors side by side. They are hidden from screen readers, so the caller must provide a label. */
export function colorChips(colors: readonly string[]): HTMLElement {
  return buildElement(
    'span.color-chips',
    { 'aria-hidden': 'true' },
    colors.map(color => buildElement('span', { style: { backgroundColor: color } })),
  );
}
