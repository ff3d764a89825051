import type { Paint } from '../../core/document/paint-types';
import { buildElement } from './build-element';
import { paintSwatch } from './paint-swatch';
import { setTabStop, stepFocus } from './tab-stop';
import './swatch-grid.css';

export interface SwatchChoice {
  name: string;
  paint: Paint | null;
  choose(): unknown;
}

const COLUMNS = 10;
const STEPS = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -COLUMNS, ArrowDown: COLUMNS };

export interface SwatchGrid {
  el: HTMLElement;
  /** Selects the current paint. */
  refresh(): void;
}

/**
 * Creates a grid of paints with a single tab stop. The arrow keys move the focus. `current` returns the index
 * of the current paint, or −1.
 */
export function swatchGrid(
  label: string,
  choices: readonly SwatchChoice[],
  current: () => number = () => -1,
): SwatchGrid {
  const options = choices.map(({ name, paint, choose }) => {
    const onclick = () => {
      choose();
      refresh();
    };
    return buildElement(
      'button',
      { type: 'button', role: 'option', 'aria-label': name, 'data-tip': name, onclick },
      paintSwatch(paint),
    );
  });
  const refresh = (): void => {
    const chosen = current();
    for (const [i, option] of options.entries()) option.ariaSelected = String(i === chosen);
  };
  refresh();
  setTabStop(options, options[Math.max(0, current())]);
  const el = buildElement(
    'div.swatch-grid',
    {
      role: 'listbox',
      'aria-label': label,
      style: { '--columns': COLUMNS },
      onkeydown: event => stepFocus(event, options, STEPS),
    },
    options,
  );
  return { el, refresh };
}
