/*
 * Shows a dialog in which one shared color object is edited through a field, number inputs, a hex
 * input or swatches. Edits from outside the field go through a single function that applies the
 * edit, repaints the field and refreshes the numbers. The field repaints itself, so its own edits
 * only need the numbers refreshed. The slider's channel is saved as a preference when the user
 * switches it.
 */
import { clamp } from '../../base/numbers';
import type { Swatch } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { ChosenColor } from '../../engines/paint/chosen-color';
import { type PickedColor, PickerColor } from '../../engines/paint/picker-color';
import type { PickerChannel } from '../../engines/paint/picker-field';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { arrowSteps, numericText } from '../../shell/ui/numeric-text';
import { swatchGrid } from '../../shell/ui/swatch-grid';
import { hexField } from '../color/hex-field';
import { type ColorField, colorField } from './color-field';
import '../color/color-sliders.css';
import './color-picker-dialog.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The color channel of the picker's slider. */
    colorPickerChannel: string;
  }
}
// Runs when the module loads, so the default is declared before the dialog reads it.
declarePreferences({ colorPickerChannel: 'h' });

/** A channel of the color as listed in the dialog. */
interface NumberRow {
  name: string;
  unit: string;
  /**
   * The upper limit for input. The lower limit is 0 in all rows.
   */
  max: number;
  /** Undefined for CMYK channels, which the slider doesn't support. */
  channel?: PickerChannel;
  get(color: PickerColor): number;
  set(color: PickerColor, value: number): void;
}

/**
 * B edits the channel 'v' here, while the B among the RGB rows is blue.
 */
const HSB_ROWS: readonly NumberRow[] = [
  { name: 'H', unit: '°', max: 360, ...hsvPart('h') },
  { name: 'S', unit: '%', max: 100, ...hsvPart('s') },
  { name: 'B', unit: '%', max: 100, ...hsvPart('v') },
];
const RGB_ROWS: readonly NumberRow[] = (['r', 'g', 'b'] as const).map(channel => ({
  name: channel.toUpperCase(),
  unit: '',
  max: 255,
  channel,
  get: color => color.rgb[channel],
  // Passes all three channels, with the other two as they are at that moment. The HSB and CMYK
  // rows pass only the changed one.
  set: (color, value) => color.setRgb({ ...color.rgb, [channel]: value }),
}));
const CMYK_ROWS: readonly NumberRow[] = (['c', 'm', 'y', 'k'] as const).map(ink => ({
  name: ink.toUpperCase(),
  unit: '%',
  max: 100,
  get: color => color.cmyk[ink],
  set: (color, value) => color.setCmyk({ [ink]: value }),
}));

/**
 * Opens the color picker, which also offers the solid colors of `swatches`. Returns the chosen color, with a
 * swatch id if a global swatch was chosen, or null if it was canceled.
 */
export async function openColorPickerDialog(
  app: App,
  value: ChosenColor,
  swatches: readonly Swatch[],
): Promise<PickedColor | null> {
  const color = new PickerColor(value);
  // Read before any edit, so that the original color can be shown and restored.
  const start = color.chosen;
  // The arrow function delays the lookup of showNumbers, which is declared further down. Passing
  // it directly would throw here.
  const field = colorField(color, storedChannel(app.prefs.get('colorPickerChannel')), () => showNumbers());
  // The edit must run first, because both updates read the color.
  const change = (edit: () => void): void => {
    edit();
    field.redraw();
    showNumbers();
  };

  const row = (spec: NumberRow) => numberRow(spec, color, change, channelChoice(app, field, spec));
  const columns = [[...HSB_ROWS, ...RGB_ROWS].map(row), CMYK_ROWS.map(row)];
  const hex = hexField(typed => change(() => color.take({ color: typed })));
  const chosen = buildElement('div.picker-new', { 'data-tip': 'New color' });
  const original = buildElement('button.picker-original', {
    type: 'button',
    'aria-label': 'Restore the original color',
    'data-tip': 'Original color: click to restore',
    style: { background: start.color },
    onclick: () => change(() => color.take(start)),
  });
  const showNumbers = (): void => {
    for (const each of columns.flat()) each.show();
    hex.show(color.hex);
    chosen.style.background = color.hex;
  };

  const webOnly: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () =>
      change(() => {
        color.webOnly = webOnly.checked;
      }),
  });
  // Swatches without a solid paint are dropped, so an index in the grid counts within these
  // choices, not within the swatches passed in.
  const choices = swatches.flatMap(({ id, name, paint, global }) => {
    if (paint?.type !== 'solid') return [];
    const picked = { ...paint, swatchId: global && id };
    return { name: name || paint.color, paint, choose: () => change(() => color.take(picked)) };
  });
  // Finds the first choice if several share the color, and gives -1 if none has it.
  const grid = swatchGrid('Color swatches', choices, () =>
    choices.findIndex(({ paint }) => paint.color === color.hex),
  );
  const list = buildElement('div.picker-swatches', { hidden: true }, grid.el);
  const view: HTMLElement = buildElement(
    'button.btn.small',
    {
      type: 'button',
      onclick: () => {
        // Everything below follows from this flag, so either the list or the field is visible. The
        // button names the view that the next click shows: after the first click the list is open
        // and it reads "Color Models".
        list.hidden = !list.hidden;
        grid.refresh();
        field.el.hidden = !list.hidden;
        view.textContent = list.hidden ? 'Color Swatches' : 'Color Models';
      },
    },
    'Color Swatches',
  );
  const body = buildElement(
    'div.picker',
    buildElement('div.picker-left', field.el, list),
    buildElement(
      'div.picker-right',
      buildElement('div.picker-previews', chosen, original),
      buildElement(
        'div.picker-numbers',
        columns.map(rows =>
          buildElement(
            'div.picker-column',
            rows.map(({ el }) => el),
          ),
        ),
      ),
      buildElement('label.picker-hex', '#', hex.el),
      buildElement('label.picker-web', webOnly, 'Only Web Colors'),
      view,
    ),
  );
  // Fills the canvases, knobs and inputs for the first time. Until then they show no color.
  field.redraw();
  showNumbers();
  const result = await app.dialogs.open({
    title: 'Color Picker',
    body,
    className: 'wide color-picker-dialog',
    // The arrow keys can move the color right after opening.
    initialFocus: () => field.knob,
    buttons: [
      { label: 'Cancel', value: null },
      { label: 'OK', value: () => color.chosen, primary: true },
    ],
  });
  return (result as PickedColor | null | undefined) ?? null;
}

function numberRow(
  { name, unit, max, get, set }: NumberRow,
  color: PickerColor,
  change: (edit: () => void) => void,
  choice: HTMLElement,
): { el: HTMLElement; show(): void } {
  // NaN becomes 0 before clamping. In the R row, 300 becomes 255.
  const commit = (value: number): void => change(() => set(color, clamp(value || 0, 0, max)));
  const input: HTMLInputElement = buildElement('input.channel-value', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    'aria-label': name,
    onfocus: () => input.select(),
    // Replaces whatever was typed with the color's actual value, for example after clamping.
    onblur: () => text.show(get(color)),
    // The change event may fire on Enter although the text is unchanged.
    onchange: () => text.edited() && commit(text.read()),
    onkeydown: event => {
      const steps = arrowSteps(event);
      if (!steps) return;
      event.preventDefault();
      // Starts from the text in the input, so a number that was typed but not committed yet counts
      // too.
      commit((text.read() || 0) + steps);
      // Shows the value after clamping: one step up from 255 in the R row stays at 255.
      text.show(get(color));
    },
  });
  // Rounding affects only the text: a saturation of 33.4 reads as 33, and committing that
  // unchanged text would lose the fraction. Typed units are removed, so "45°" is read as 45.
  const text = numericText(
    input,
    value => String(Math.round(value)),
    typed => Number(typed.replace(/[%°]/g, '')),
  );
  return {
    el: buildElement(
      'div.picker-number',
      choice,
      buildElement('span', { 'aria-hidden': 'true' }, name),
      input,
      unit,
    ),
    show: () => text.follow(get(color)),
  };
}

/** The radio button that assigns a channel to the slider. CMYK channels get an empty cell. */
function channelChoice(app: App, field: ColorField, { name, channel }: NumberRow): HTMLElement {
  if (!channel) return buildElement('span');
  return buildElement('input', {
    type: 'radio',
    name: 'picker-channel',
    checked: field.channel === channel,
    'aria-label': `Use ${name} for the color slider`,
    // A radio button fires this only when it becomes checked, so a switch saves and applies just
    // the new channel.
    onchange: () => {
      app.prefs.set('colorPickerChannel', channel);
      field.setChannel(channel);
    },
  });
}

function hsvPart(channel: 'h' | 's' | 'v'): Pick<NumberRow, 'channel' | 'get' | 'set'> {
  return {
    channel,
    get: color => color.hsv[channel],
    set: (color, value) => color.setHsv({ [channel]: value }),
  };
}

/**
 * The preference is typed as any string, so a value that isn't a known channel falls back to hue
 * instead of reaching the field.
 */
function storedChannel(channel: unknown): PickerChannel {
  return ['h', 's', 'v', 'r', 'g', 'b'].includes(channel as string) ? (channel as PickerChannel) : 'h';
}
