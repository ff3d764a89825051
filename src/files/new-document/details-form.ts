import { artboardGap } from '../../core/document/artboard-gap';
import type { Sides } from '../../core/document/node';
import { evaluateExpression, UNITS } from '../../core/document/units';
import { RASTER_RESOLUTION_PRESETS } from '../../engines/filters/raster-options';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, selectField } from '../../shell/ui/small-controls';
import { normalizeBleed } from '../format/bleed';
import { bleedFields } from './bleed-fields';
import { convertLengths, lengthInput, textInput } from './length-input';
import {
  ARTBOARD_LAYOUTS,
  type ArtboardLayout,
  DOCUMENT_COLOR_MODES,
  type DocumentInputField,
  type DocumentPreset,
  type DocumentSettings,
  orientationOf,
  PREVIEW_MODES,
  SIDES,
  UNIT_OPTIONS,
  validateNewDocument,
} from './new-document-settings';

export interface DetailsForm {
  el: HTMLElement;
  /** Shows a preset. Fields that it lacks keep their values. */
  apply(preset: DocumentPreset): void;
  /** Returns the settings. If some are invalid, shows the error and returns null. */
  validate(): DocumentSettings | null;
}

/** The form with the details of a new document. */
export function detailsForm(
  name: string,
  advanced: { open: boolean; onToggle(open: boolean): void },
): DetailsForm {
  let unit = 'pt';
  let layout: ArtboardLayout = 'gridRow';
  let isSpacingEntered = false;

  const lengthField = (label: string, onInput?: () => void) => lengthInput(label, () => unit, { onInput });
  const nameInput = buildElement('input', {
    type: 'text',
    value: name,
    'aria-label': 'Document name',
    spellcheck: false,
    autocomplete: 'off',
  });
  const width = lengthField('Width', () => showOrientation());
  const height = lengthField('Height', () => showOrientation());
  const artboards = textInput('Artboards', () => showLayoutBox());
  const spacing = lengthField('Spacing', () => {
    isSpacingEntered = true;
  });
  const columns = textInput('Columns');
  columns.placeholder = 'Auto';
  const bleed = bleedFields(() => unit);
  // A click on the button that links the sides also changes them.
  for (const change of ['input', 'click']) bleed.el.addEventListener(change, () => fitSpacing());
  const lengths = [width, height, spacing, ...Object.values(bleed.sides)];

  const units = selectField('Units', UNIT_OPTIONS, unit, next => {
    convertLengths(lengths, () => {
      unit = next;
    });
  });
  const orientation = segmentedControl(
    'Orientation',
    [
      { value: 'portrait', label: 'Portrait', icon: 'rectangle-vertical' },
      { value: 'landscape', label: 'Landscape', icon: 'rectangle-horizontal' },
    ],
    null,
    wanted => {
      const [w, h] = [width.text.read(), height.text.read()];
      if (!Number.isFinite(w + h) || w === h || orientationOf(w, h) === wanted) return;
      width.text.show(h);
      height.text.show(w);
      showOrientation();
    },
  );
  const layouts = segmentedControl(
    'Layout',
    ARTBOARD_LAYOUTS.map(({ value, label }) => ({ value, label, icon: `layout-${value}` })),
    layout,
    next => setLayout(next),
  );
  const rtl = iconButton('layout-rtl', 'Right to left', () => setPressed(rtl, !isPressed(rtl)), {
    pressed: false,
  });
  rtl.dataset.tip = 'Change to right-to-left layout';
  const colorMode = selectField('Color Mode', DOCUMENT_COLOR_MODES, 'RGB');
  const resolution = selectField('Raster Effects', RASTER_RESOLUTION_PRESETS, 72);
  const preview = selectField('Preview Mode', PREVIEW_MODES, 'default');
  const columnsLabel = buildElement('span.details-label', 'Columns');
  const error = buildElement('p.form-error', { role: 'alert' });

  function showOrientation(): void {
    const [w, h] = [width.text.read(), height.text.read()];
    orientation.set(Number.isFinite(w + h) ? orientationOf(w, h) : null);
  }
  /** Updates the default spacing to the bleeds, unless the user has entered one. */
  function fitSpacing(): void {
    if (isSpacingEntered) return;
    const [top, bottom, left, right] = SIDES.map(side => bleed.sides[side].text.read() || 0);
    spacing.text.show(artboardGap({ bleed: { top, bottom, left, right }, units: unit }));
  }
  function showLayoutBox(): void {
    const count = evaluateExpression(artboards.value);
    layoutBox.hidden = !(Number.isInteger(count) && count > 1);
  }
  function setLayout(next: ArtboardLayout): void {
    layout = next;
    layouts.set(next);
    columnsLabel.textContent = next === 'gridCol' ? 'Rows' : 'Columns';
    columns.setAttribute('aria-label', columnsLabel.textContent);
    columns.disabled = next === 'row' || next === 'col';
  }

  const layoutBox = buildElement(
    'div.details-box',
    row('Layout', layouts.el, rtl),
    buildElement(
      'div.details-pair',
      row('Spacing', spacing.input),
      buildElement('div.details-row', columnsLabel, columns),
    ),
  );
  const el = buildElement(
    'div.details-form',
    nameInput,
    buildElement('div.details-pair', row('Width', width.input), row('Units', units.el)),
    buildElement('div.details-pair', row('Height', height.input), row('Orientation', orientation.el)),
    buildElement('div.details-pair', row('Artboards', artboards)),
    layoutBox,
    bleed.el,
    buildElement(
      'details',
      {
        open: advanced.open,
        ontoggle: event => advanced.onToggle((event.currentTarget as HTMLDetailsElement).open),
      },
      buildElement('summary', 'Advanced Options'),
      row('Color Mode', colorMode.el),
      row('Raster Effects', resolution.el),
      row('Preview Mode', preview.el),
    ),
    error,
  );

  const fieldOf = (field: DocumentInputField): HTMLInputElement => {
    if (field.startsWith('bleed-')) return bleed.sides[field.slice(6) as keyof Sides].input;
    const inputs: Partial<Record<DocumentInputField, HTMLInputElement>> = {
      width: width.input,
      height: height.input,
      artboards,
      spacing: spacing.input,
      columns,
    };
    return inputs[field] ?? nameInput;
  };

  return {
    el,
    apply(preset) {
      unit = Object.hasOwn(UNITS, preset.units) ? preset.units : 'pt';
      units.set(unit);
      width.text.show(preset.width);
      height.text.show(preset.height);
      showOrientation();
      artboards.value = String(preset.artboards ?? 1);
      columns.value = preset.columns ? String(preset.columns) : '';
      setLayout(preset.layout ?? 'gridRow');
      setPressed(rtl, !!preset.rtl);
      showLayoutBox();
      bleed.show(normalizeBleed(preset.bleed));
      isSpacingEntered = preset.spacing !== undefined;
      spacing.text.show(preset.spacing ?? 0);
      fitSpacing();
      colorMode.set(preset.colorMode === 'CMYK' ? 'CMYK' : 'RGB');
      if (preset.rasterResolution) resolution.set(preset.rasterResolution);
      if (preset.previewMode) preview.set(preset.previewMode);
      error.textContent = '';
    },
    validate() {
      const result = validateNewDocument({
        name: nameInput.value,
        width: width.typed(),
        height: height.typed(),
        artboards: artboards.value,
        spacing: spacing.typed(),
        columns: columns.value,
        bleed: Object.fromEntries(SIDES.map(side => [side, bleed.sides[side].typed()])),
        units: unit,
        colorMode: colorMode.el.value,
        rasterResolution: resolution.el.value,
        previewMode: preview.el.value,
        layout,
        rtl: isPressed(rtl),
      });
      error.textContent = result.ok ? '' : result.message;
      // The default spacing isn't stored, because the next document may have other bleeds.
      if (result.ok) return { ...result.value, spacing: isSpacingEntered ? result.value.spacing : undefined };
      fieldOf(result.field).focus();
      fieldOf(result.field).select();
      return null;
    },
  };
}

function row(label: string, ...controls: ElementChild[]): HTMLElement {
  return buildElement('div.details-row', buildElement('span.details-label', label), controls);
}

const isPressed = (button: HTMLElement) => button.ariaPressed === 'true';

function setPressed(button: HTMLElement, pressed: boolean): void {
  button.ariaPressed = String(pressed);
}
