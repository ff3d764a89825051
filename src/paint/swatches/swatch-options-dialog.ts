/*
 * Opens a dialog on one swatch and resolves to the chosen values, leaving it to the caller to
 * store them. Solid colors get a type, a mode, sliders and a hex field, gradients get their own
 * editor, and other paints only a picture, for patterns with a way into pattern editing. The
 * controls write into local variables, from which `result` gathers a fresh set of values for the
 * preview, the check of the name and the OK button.
 */
import { deepEqual } from '../../base/equal';
import type { Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { type ChosenColor, chosenColor } from '../../engines/paint/chosen-color';
import { COLOR_MODE_ORDER, COLOR_MODES, type ColorModeId } from '../../engines/paint/color-modes';
import { isGradientPaint } from '../../engines/paint/gradient';
import { inkNameProblem } from '../../engines/paint/ink-names';
import { colorSwatchName } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';
import { selectField } from '../../shell/ui/small-controls';
import { colorSliders } from '../color/color-sliders';
import { hexField } from '../color/hex-field';
import { swatchGradientEditor } from './swatch-gradient-editor';
import './swatch-options-dialog.css';

/** The values chosen in the dialog. */
export interface SwatchOptionsResult {
  name: string;
  /**
   * Also true for spot colors, and false for paints that are not solid.
   */
  global: boolean;
  spot: boolean;
  mode: ColorModeId;
  paint: Paint;
  /** Set if the user chose to edit the pattern on the canvas. */
  action?: 'editPattern';
}

export interface SwatchOptionsOptions {
  title?: string;
  swatch: Swatch;
  /** Previews a color on linked artwork. Null restores the stored one. */
  onPreview?(result: SwatchOptionsResult | null): unknown;
}

type ColorType = 'process' | 'global' | 'spot';

const COLOR_TYPES = [
  { value: 'process', label: 'Process Color' },
  { value: 'global', label: 'Global Color' },
  { value: 'spot', label: 'Spot Color' },
];

/** Opens the options of a swatch. Returns undefined if it was canceled. */
export async function openSwatchOptions(
  app: App,
  { title = 'Swatch Options', swatch, onPreview }: SwatchOptionsOptions,
): Promise<SwatchOptionsResult | undefined> {
  const { paint } = swatch;
  // Spot is tested first, because a spot swatch made here is marked as global too.
  let type: ColorType = swatch.spot ? 'spot' : swatch.global ? 'global' : 'process';
  const isPlain = paint.type === 'solid';
  // The mode stored with the swatch wins over that of its paint, and RGB is the last resort.
  let mode: ColorModeId = swatch.mode ?? (isPlain ? paint.mode : undefined) ?? 'rgb';
  let color: ChosenColor = isPlain ? chosenColor(paint) : { color: '#000000' };
  // Null for paints that have no editor here. `result` then returns them unchanged.
  const gradient = isGradientPaint(paint) ? swatchGradientEditor(paint) : null;

  const name = buildElement('input.swatch-name', { type: 'text', value: swatch.name, autocomplete: 'off' });
  // Reads the state at the time of the call. An empty name becomes one derived from the color for
  // solid paints. Others fall back to the stored name and then to a word for their kind.
  const result = (action?: 'editPattern'): SwatchOptionsResult => ({
    name:
      name.value.trim() ||
      (isPlain ? colorSwatchName(color) : swatch.name || NAMELESS[paint.type] || 'Gradient'),
    global: isPlain && type !== 'process',
    spot: isPlain && type === 'spot',
    mode,
    paint: isPlain ? { type: 'solid', ...color } : (gradient?.paint() ?? paint),
    ...(action && { action }),
  });

  const previewed: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    checked: true,
    // Unchecking the box sends null, which brings the stored color back.
    onchange: () => onPreview?.(previewed.checked ? result() : null),
  });
  // The sliders and the hex field both report to `setColor`. It updates the hex field, while a
  // typed color has to be passed on to the sliders separately.
  const colorRows = (): ElementChild => {
    const chip = paintSwatch(paint, { className: 'swatch-chip' });
    const sliders = colorSliders({ mode, label: 'Swatch', onInput: chosen => setColor(chosen) });
    const typed = hexField(hex => {
      setColor({ color: hex });
      sliders.setColor(color);
    });
    const setColor = (chosen: ChosenColor): void => {
      // Stops here if nothing changed, which avoids needless previews.
      if (deepEqual(chosen, color)) return;
      // A name that was derived from the color follows the color.
      if (name.value === colorSwatchName(color)) name.value = colorSwatchName(chosen);
      // Has to follow the comparison of the name, which needs the old color. A name such as R=16
      // G=32 B=48 changes along with #102030, but one typed by the user stays.
      color = chosen;
      updatePaintSwatch(chip, { type: 'solid', ...chosen });
      typed.show(chosen.color);
      if (previewed.checked) onPreview?.(result());
    };
    sliders.setColor(color);
    typed.show(color.color);
    return [
      row(
        'Color Type',
        selectField('Color Type', COLOR_TYPES, type, value => {
          // Only the variable changes. The type reaches the caller with the next preview or with
          // OK.
          type = value as ColorType;
        }).el,
      ),
      row(
        'Color Mode',
        selectField(
          'Color Mode',
          COLOR_MODE_ORDER.map(id => ({ value: id, label: COLOR_MODES[id].label })),
          mode,
          id => {
            // Kept for `result`, so a new mode is returned even if no slider is moved.
            mode = id as ColorModeId;
            sliders.setMode(mode);
          },
        ).el,
      ),
      buildElement('div.swatch-mixer', chip, sliders.el),
      row('#', typed.el),
    ];
  };
  const otherRows = (): ElementChild => {
    if (gradient) return gradient.el;
    const preview = paintSwatch(paint, { className: 'swatch-picture' });
    if (paint.type !== 'pattern') return preview;
    // The button appears only if the app has the `pattern.edit` command. It closes the dialog with
    // the action set and leaves it to the caller to start the editing.
    return [
      preview,
      buildElement('p', 'The tile, its layout and its artwork are edited in pattern editing mode.'),
      app.commands.get('pattern.edit') &&
        buildElement(
          'button.btn.small',
          { type: 'button', onclick: () => close(result('editPattern')) },
          'Edit Pattern...',
        ),
    ];
  };

  // Does nothing until `onOpen` supplies the real function, because the body is built before the
  // dialog exists.
  let close: (value: SwatchOptionsResult) => void = () => {};
  const error = buildElement('p.form-error', { role: 'alert' });
  const body = buildElement(
    'div.swatch-options',
    row('Swatch Name', name),
    isPlain ? colorRows() : otherRows(),
    error,
  );
  // Returns whether OK may close the dialog. Only the names of spot colors are checked, and only
  // with a document open. Null as the problem clears an earlier message.
  const validate = (): boolean => {
    const { editor } = app;
    const given = result();
    const problem = given.spot && editor ? inkNameProblem(editor.doc, given.name, swatch.id) : null;
    error.textContent = problem;
    if (problem) name.focus();
    return !problem;
  };
  // The preview box starts out checked, so the first preview is sent before anything is changed.
  if (isPlain) onPreview?.(result());
  const answer = await app.dialogs.open({
    title,
    body,
    preview: onPreview && isPlain ? buildElement('label', previewed, 'Preview') : null,
    ...(onPreview && { hasPreview: true }),
    initialFocus: () => name,
    onOpen: opened => {
      close = opened.close;
    },
    buttons: [
      { label: 'Cancel', value: null },
      { label: 'OK', value: () => result(), primary: true, validate },
    ],
  });
  // Cancel answers with null, which becomes undefined for the caller.
  return (answer as SwatchOptionsResult | null | undefined) ?? undefined;
}

const NAMELESS: Partial<Record<Paint['type'], string>> = { pattern: 'Pattern' };

function row(label: string, control: HTMLElement): HTMLElement {
  return buildElement('label.swatch-row', buildElement('span', label), control);
}
