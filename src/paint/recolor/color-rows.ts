import type { ColorCount } from '../../engines/color/palettes/recolor-maps';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';

/** How many rows are made at a time. Traced pictures can have thousands of colours. */
const PAGE = 60;

export interface ColorRowsOptions {
  colors: readonly ColorCount[];
  /** What has been chosen so far: colours without an entry stay. Changed by the rows. */
  chosen: Map<string, string>;
  isPreserved(color: string): boolean;
  /** A person has chosen a colour. */
  onChoose(): void;
}

export interface ColorRows {
  readonly el: HTMLElement;
  /** Follows a change of what is chosen or preserved. */
  refresh(): void;
}

interface Row {
  color: string;
  input: HTMLInputElement;
  reset: HTMLButtonElement;
}

/** Lists colours, each with a new one beside it that can be changed. More rows come as the list is scrolled. */
export function colorRows({ colors, chosen, isPreserved, onChoose }: ColorRowsOptions): ColorRows {
  const rows: Row[] = [];
  const show = ({ color, input, reset }: Row): void => {
    input.value = chosen.get(color) ?? color;
    input.disabled = isPreserved(color);
    reset.disabled = !chosen.has(color);
  };
  const choose = (row: Row, next: string | null): void => {
    if (next === null) chosen.delete(row.color);
    else chosen.set(row.color, next);
    show(row);
    onChoose();
  };

  const addRow = ({ color, count }: ColorCount): void => {
    const hex = color.toUpperCase();
    const input: HTMLInputElement = buildElement('input', {
      type: 'color',
      'aria-label': `New color for ${hex}`,
      oninput: () => choose(row, input.value),
    });
    const reset = iconButton('rotate-ccw', `Reset ${hex}`, () => choose(row, null), { size: 14 });
    reset.dataset.tip = 'Reset';
    const row = { color, input, reset };
    rows.push(row);
    show(row);
    el.append(
      buildElement(
        'li.recolor-row',
        buildElement('span.recolor-chip', { style: { background: color } }),
        buildElement('span', hex),
        buildElement('span.recolor-count', String(count)),
        buildElement('span', { 'aria-hidden': 'true' }, '→'),
        input,
        reset,
      ),
    );
  };
  const addPage = (): void => {
    for (const color of colors.slice(rows.length, rows.length + PAGE)) addRow(color);
  };
  const el: HTMLElement = buildElement('ul.recolor-rows', {
    onscroll: () => el.scrollTop + 2 * el.clientHeight > el.scrollHeight && addPage(),
  });
  addPage();
  return { el, refresh: () => rows.forEach(show) };
}
