/*
 * Builds the form control for how artwork takes on the stroke color, and gathers the artwork
 * colors that it offers as key colors. `artOf` collects the artwork of a brush, which callers pass
 * to `colorizeControl`; `artColors` then ranks its colors for the chips. The select and the color
 * input hold the state, and `read` takes the values straight from them.
 */
import type { Paint } from '../../core/document/paint-types';
import type { Brush, BrushArt, Colorize, ColorizeMethod } from '../../engines/brushes/brush';
import { asBrushArt, COLORIZE_METHODS } from '../../engines/brushes/brush-types';
import { colorsOf } from '../../engines/paint/gradient';
import { buildElement } from '../../shell/ui/build-element';
import { selectField } from '../../shell/ui/small-controls';
import { type BrushControl, controlRow } from './brush-controls';

/**
 * The colors come sorted by frequency, so this limit drops the rarest ones.
 */
const MOST_CHIPS = 12;

const HELP: Readonly<Record<ColorizeMethod, string>> = {
  none: 'The artwork keeps its own colors.',
  tints: 'Dark parts take the stroke color; lighter parts become its tints.',
  tintsShades: 'Black and white stay; the tones between take the stroke color.',
  hueShift: 'The key color becomes the stroke color; other colors turn their hue alike.',
};

/** Builds the colorization controls. The key color can be picked from the artwork. */
export function colorizeControl({ method, key }: Colorize, art: readonly BrushArt[]): BrushControl<Colorize> {
  const methods = COLORIZE_METHODS.map(({ id, label }) => ({ value: id, label }));
  const { el: select } = selectField('Colorization method', methods, method);
  const color = buildElement('input', { type: 'color', value: key, 'aria-label': 'Key color' });
  const chips = artColors(art)
    .slice(0, MOST_CHIPS)
    .map(each =>
      buildElement('button.brush-chip', {
        type: 'button',
        'aria-label': `Use ${each.toUpperCase()} as the key color`,
        'data-tip': each.toUpperCase(),
        style: { background: each },
        // Setting `value` from code fires no event, so an `input` event is sent by hand. It
        // bubbles, so that listeners on surrounding elements learn of the new color as if the user
        // had picked it.
        onclick: () => {
          color.value = each;
          color.dispatchEvent(new Event('input', { bubbles: true }));
        },
      }),
    );
  const keyRow = controlRow(
    'Key color',
    color,
    chips.length > 0 &&
      buildElement('div.brush-chips', { role: 'group', 'aria-label': 'Artwork colors' }, chips),
  );
  const help = buildElement('p.form-help');
  const current = () => select.value as ColorizeMethod;
  // The key color matters to `hueShift` alone, so its row is hidden for the other methods. The
  // help text follows the selected method.
  const refresh = (): void => {
    keyRow.hidden = current() !== 'hueShift';
    help.textContent = HELP[current()];
  };
  select.addEventListener('change', refresh);
  refresh();
  const row = controlRow('Colorization', select);
  row.append(help);
  return {
    el: buildElement('div.form-group', row, keyRow),
    // The key is returned even while its row is hidden, so switching to another method and back
    // does not lose it.
    read: () => ({ method: current(), key: color.value }),
  };
}

/** Returns all artwork of a brush. */
export function artOf(brush: Brush): BrushArt[] {
  // Tiles without artwork give an empty array, which `flatMap` drops. Artwork used by two tiles is
  // listed twice and so weighs double in the color ranking.
  if (brush.type === 'pattern') return Object.values(brush.tiles).flatMap(tile => asBrushArt(tile) ?? []);
  // Types without an `art` field, and brushes whose `art` is null, give an empty list.
  return 'art' in brush && brush.art ? [brush.art] : [];
}

/** Returns the colors of artwork, most frequent first. */
function artColors(art: readonly BrushArt[]): string[] {
  const counts = new Map<string, number>();
  const add = (paint: Paint | null): void => {
    for (const { color } of paint ? colorsOf(paint) : []) {
      // Lower case makes `#FF0000` and `#ff0000` count as one color.
      const key = color.toLowerCase();
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
  };
  // A stroke with no width, or a width of zero, is invisible, so its color is not counted.
  for (const { fill, stroke, strokeWidth = 0 } of art.flatMap(({ items }) => items)) {
    add(fill);
    if (strokeWidth > 0) add(stroke);
  }
  // The sort is stable, so colors with equal counts stay in the order in which they were first
  // found: counts of red 3, blue 1 and green 3 give red, green, blue.
  return [...counts].sort(([, a], [, b]) => b - a).map(([color]) => color);
}
