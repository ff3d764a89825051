/*
 * Combines a list of named choices with a color input that is visible only for a custom color. The
 * list decides what is read back: null, a fixed hex value or the input's color.
 */
import { parseCssColor } from '../../engines/paint/color';
import { buildElement } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';

const COLORS: Readonly<Record<string, string>> = { White: '#ffffff', Black: '#000000' };

/** A control for a background color: none, white, black or a custom color. */
export interface ColorChoice {
  el: HTMLElement;
  get(): string | null;
  set(color: string | null | undefined): void;
}

export function colorChoice(options: {
  label: string;
  colorLabel: string;
  value?: string | null;
}): ColorChoice {
  const { label, colorLabel, value } = options;
  const choice = formKit.select(
    ['None', ...Object.keys(COLORS), 'Other'].map(each => ({ value: each, label: each })),
    'None',
  );
  const color = buildElement('input', { type: 'color', value: '#ffffff', 'aria-label': colorLabel });
  const el = formKit.row(label, buildElement('div.color-choice', choice, color));
  const refresh = () => {
    color.hidden = choice.value !== 'Other';
  };
  const set = (next: string | null | undefined) => {
    const hex = parseCssColor(next)?.hex;
    // For example, '#000000' selects Black and '#ff0000' selects Other; a missing color selects
    // None.
    choice.value = hex ? (Object.keys(COLORS).find(name => COLORS[name] === hex) ?? 'Other') : 'None';
    color.value = (choice.value === 'Other' && hex) || '#ffffff';
    // Setting a value from code fires no change event, so the input's visibility is updated here.
    refresh();
  };
  choice.addEventListener('change', refresh);
  set(value);
  return {
    el,
    set,
    // Only Other has no entry in the table and falls through to the input.
    get: () => (choice.value === 'None' ? null : (COLORS[choice.value] ?? color.value)),
  };
}
