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

/** Paints to choose from, side by side; one tab stop, and the arrow keys lead through them. */
export function swatchGrid(label: string, choices: readonly SwatchChoice[]): HTMLElement {
  const options = choices.map(({ name, paint, choose }) =>
    buildElement(
      'button',
      { type: 'button', role: 'option', 'aria-label': name, 'data-tip': name, onclick: choose },
      paintSwatch(paint),
    ),
  );
  setTabStop(options, options[0]);
  return buildElement(
    'div.swatch-grid',
    {
      role: 'listbox',
      'aria-label': label,
      style: { '--columns': COLUMNS },
      onkeydown: event => stepFocus(event, options, STEPS),
    },
    options,
  );
}
