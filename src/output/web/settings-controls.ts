/*
 * Builds the form for the settings of a slice and keeps its controls, its visible rows and the
 * caller in step. Data goes in through show, which fills the controls without calling onChange,
 * and comes out through apply, which passes on either one slider's value or the full set from
 * read. The format decides which rows can be seen, but hidden controls keep their values and are
 * still read. The preset list is only a shortcut, and an edit sets it back to Custom.
 */
import { buildElement } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';
import { colorChoice } from './color-choice';
import { FORMATS, METHODS, type OptimizeSettings, PRESETS, type SliceFormat } from './optimize-settings';

const COLORS = [2, 4, 8, 16, 32, 64, 128, 216, 256];
const DIGITS = [0, 1, 2, 3, 4];

export interface SettingsControls {
  groups: HTMLElement[];
  firstField: HTMLElement;
  /** Shows the settings of a slice. */
  show(settings: OptimizeSettings): void;
}

/** Builds the controls for slice settings. `onChange` is called with the changed settings. */
export function settingsControls(onChange: (patch: Partial<OptimizeSettings>) => void): SettingsControls {
  const numbers = (values: readonly number[]) => values.map(value => ({ value, label: String(value) }));
  const preset = formKit.select(
    [{ value: '', label: 'Custom' }, ...PRESETS.map(({ label }, value) => ({ value, label }))],
    '',
  );
  const format = formKit.select(FORMATS, 'png24');
  const method = formKit.select(METHODS, 'adaptive');
  const colors = formKit.select(numbers(COLORS), 128);
  const dither = slider('Dither', 0, '%');
  const interlace = formKit.checkbox('Interlaced (GIF)', false);
  const quality = slider('Quality', 1, '');
  const digits = formKit.select(numbers(DIGITS), 2);
  const minify = formKit.checkbox('Minify', true);
  const responsive = formKit.checkbox('Responsive (no fixed size)', false);
  const transparency = formKit.checkbox('Transparency', true);
  const matte = colorChoice({ label: 'Matte', colorLabel: 'Matte color' });

  const all: readonly SliceFormat[] = FORMATS.map(({ value }) => value);
  const indexed: readonly SliceFormat[] = ['png8', 'gif'];
  // Pairs each row with the formats it applies to. Both refresh and the group of settings go by
  // this table, so a new control needs an entry here to appear at all.
  const rows: [row: HTMLElement, formats: readonly SliceFormat[]][] = [
    [formKit.row('Format', format), all],
    [formKit.row('Reduction', method), indexed],
    [formKit.row('Colors', colors), indexed],
    [dither.el, indexed],
    [interlace.el, ['gif']],
    [quality.el, ['jpeg']],
    [formKit.row('Decimal places', digits), ['svg']],
    [minify.el, ['svg']],
    [responsive.el, ['svg']],
    [transparency.el, ['png24', 'png8', 'gif']],
    [matte.el, ['png24', 'png8', 'gif', 'jpeg']],
  ];
  const refresh = () => {
    for (const [row, formats] of rows) row.hidden = !formats.includes(format.value as SliceFormat);
  };

  const read = (): OptimizeSettings => ({
    format: format.value as SliceFormat,
    method: method.value as OptimizeSettings['method'],
    colors: Number(colors.value),
    dither: dither.input.valueAsNumber,
    transparency: transparency.input.checked,
    matte: matte.get(),
    interlace: interlace.input.checked,
    quality: quality.input.valueAsNumber,
    svgDigits: Number(digits.value),
    svgMinify: minify.input.checked,
    svgResponsive: responsive.input.checked,
  });
  const show = (settings: OptimizeSettings) => {
    format.value = settings.format;
    method.value = settings.method;
    // A count outside the list, such as 100, is shown as 128, because the select has no option for
    // it. The next full read then reports 128 as well.
    colors.value = String(COLORS.includes(settings.colors) ? settings.colors : 128);
    dither.set(settings.dither);
    transparency.input.checked = settings.transparency;
    matte.set(settings.matte);
    interlace.input.checked = settings.interlace;
    quality.set(settings.quality);
    digits.value = String(settings.svgDigits);
    minify.input.checked = settings.svgMinify;
    responsive.input.checked = settings.svgResponsive;
    refresh();
  };
  // Clears the preset before reporting, since the settings may no longer match it. The preset
  // handler therefore has to put its own choice back afterwards.
  const apply = (patch: Partial<OptimizeSettings>) => {
    preset.value = '';
    refresh();
    onChange(patch);
  };

  // Sliders only change their own setting, and do so while they are dragged.
  dither.input.addEventListener('input', () => apply({ dither: dither.input.valueAsNumber }));
  quality.input.addEventListener('input', () => apply({ quality: quality.input.valueAsNumber }));
  const settings = group(
    'Format',
    rows.map(([row]) => row),
  );
  // Listens on the group, where change events from the controls inside arrive by bubbling. A
  // slider also fires change when it is let go, but its value was already reported by the input
  // listeners.
  settings.addEventListener('change', event => {
    if ((event.target as HTMLInputElement).type !== 'range') apply(read());
  });
  preset.addEventListener('change', () => {
    const chosen = PRESETS[Number(preset.value)];
    // Number('') is 0 and would pick the first preset, so the empty value of Custom is tested by
    // itself.
    if (!preset.value || !chosen) return;
    const { value } = preset;
    // Settings that the preset leaves out keep their present values, as the preset is spread over
    // them. Going through the controls and back means that onChange gets what the form now shows.
    show({ ...read(), ...chosen.settings });
    apply(read());
    preset.value = value;
  });
  return {
    groups: [formKit.row('Preset', preset), settings],
    firstField: preset,
    show(settings) {
      // Reset, so that the same preset can be chosen again for the next slice.
      preset.value = '';
      // Calls the function above, not this method, so there is no recursion.
      show(settings);
    },
  };
}

export function group(title: string, children: (HTMLElement | null | undefined)[]): HTMLElement {
  return buildElement(
    'div.form-group',
    { role: 'group', 'aria-label': title },
    buildElement('h3', title),
    children,
  );
}

function slider(label: string, min: number, unit: string) {
  const input = buildElement('input', { type: 'range', min, max: 100, step: 1 });
  const shown = buildElement('output.form-value');
  const refresh = () => {
    shown.textContent = input.value + unit;
  };
  input.addEventListener('input', refresh);
  // Setting a value from code fires no input event, so the number beside the slider has to be
  // refreshed here.
  const set = (value: number) => {
    input.valueAsNumber = value;
    refresh();
  };
  return { input, set, el: formKit.row(label, buildElement('div.web-slider', input, shown)) };
}
