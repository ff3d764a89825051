import type { ColorCount } from '../../engines/color/palettes/recolor-maps';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';

/** The number of rows added at a time. Traced images can have thousands of colors. */
const PAGE = 60;

export interface ColorRowsOptions {
  colors: readonly ColorCount[];
  /** What the colors are, for screen readers: "spot ink ", for example. */
  kind?: string;
  /**
   * The new colors by the colors that they replace. Colors without an entry stay unchanged. The rows edit
   * this map.
   */
  chosen: Map<string, string>;
  isPreserved(color: string): boolean;
  /** Called when the user has chosen a color. */
  onChoose(): void;
}

export interface ColorRows {
  readonly el: HTMLElement;
  /** Updates the rows after `chosen` or the preserved colors changed. */
  refresh(): void;
}

interface Row {
  color: string;
  input: HTMLInputElement;
  reset: HTMLButtonElement;
}

/** A list of colors, each with a field for its replacement. Scrolling loads more rows. */
export function colorRows({ colors, kind = '', chosen, isPreserved, onChoose }: ColorRowsOptions): ColorRows {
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
      'aria-label': `New color for ${kind}${hex}`,
      oninput: () => choose(row, input.value),
    });
    const reset = iconButton('rotate-ccw', `Reset ${kind}${hex}`, () => choose(row, null), { size: 14 });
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
