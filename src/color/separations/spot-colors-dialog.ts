import { deepEqual } from '../../base/equal';
import { clamp, isFiniteNumber, roundTo } from '../../base/numbers';
import { randomToken } from '../../base/random';
import type { Document } from '../../core/document/document';
import type { Swatch } from '../../core/document/node';
import type { Cmyk } from '../../core/document/paint-types';
import { pressCmykOf } from '../../engines/color/icc/press-inks';
import {
  PRESS_MODELS,
  PROCESS_INK_NAMES,
  PROCESS_INKS,
  type ProcessInk,
} from '../../engines/color/icc/press-models';
import { hexToRgb } from '../../engines/paint/color';
import { isReservedInkName, isSameInkName } from '../../engines/paint/ink-names';
import { swatchById, updateSwatch } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { paintSwatch } from '../../shell/ui/paint-swatch';
import { answerFields, oneOf } from '../../shell/ui/recorded-answer';
import { documentCmykSetting } from '../management/document-profiles';
import { usedSpotInks } from './separation-plates';
import { type SpotSwatch, spotSwatches } from './spot-inks';
import './spot-colors-dialog.css';

export interface SpotInkSettings {
  /** The id of the ink's swatch. */
  id: string;
  name: string;
  printAsProcess: boolean;
  /** In percent. Absent if the ink is converted by the press profile. */
  cmyk?: Partial<Cmyk>;
}

export interface SpotColorSettings {
  definition: 'cmyk' | 'lab';
  inks: readonly SpotInkSettings[];
}

const DEFINITIONS = [
  ['lab', 'Match the on-screen color', 'Spot inks convert through the document’s press model.'],
  [
    'cmyk',
    'Use each ink’s CMYK equivalent',
    'The values below print when a spot ink is converted to process.',
  ],
] as const;

const NO_INKS =
  'This document has no spot colors. Set a swatch’s Color Type to Spot Color in Swatch Options to add one.';

/** Opens the Spot Colors dialog. Returns whether any changes were applied. */
export async function openSpotColorsDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  const swatches = spotSwatches(doc);
  const used = new Set(usedSpotInks(app, editor).map(({ id }) => id));
  const setting = documentCmykSetting(app, doc);
  const press = Object.hasOwn(PRESS_MODELS, setting) ? setting : 'coatedWeb';
  const rows = swatches.map(swatch => inkRow(swatch, press, used.has(swatch.id) || !!swatch.printAsProcess));

  const name = `spot-${randomToken()}`;
  const current = doc.root.spotColors?.definition === 'cmyk' ? 'cmyk' : 'lab';
  const choices = DEFINITIONS.map(([value, label, help]) => {
    const input = buildElement('input', { type: 'radio', name, value, checked: value === current });
    const text = buildElement('span', label, buildElement('small', help));
    return { input, el: buildElement('label', input, text) };
  });
  const read = (): SpotColorSettings => ({
    definition: choices.find(({ input }) => input.checked)?.input.value === 'cmyk' ? 'cmyk' : 'lab',
    inks: rows.map(row => row.read()),
  });
  const error = buildElement('p.form-error', { role: 'alert' });
  const validate = (): boolean => {
    const names = rows.map(row => row.read().name);
    // Opened files can contain inks whose names differ only in case.
    const isTyped = (i: number) => names[i] !== swatches[i].name;
    const wrong = names.findIndex(
      (name, i) =>
        isReservedInkName(name) ||
        names.indexOf(name) !== i ||
        (isTyped(i) && names.some((other, k) => k !== i && isSameInkName(other, name))),
    );
    error.textContent =
      wrong < 0 ? '' : `“${names[wrong]}” is the name of another ink. Each needs a name of its own.`;
    if (wrong >= 0) rows[wrong].title.focus();
    return wrong < 0;
  };
  const shown = read();
  const settings = (await app.dialogs.open({
    title: 'Spot Colors',
    className: 'spot-colors',
    fields: answerFields(shown, {
      definition: { label: 'Process builds of spot inks', ...oneOf('lab', 'cmyk') },
      inks: { label: 'Spot inks', accepts: Array.isArray },
    }),
    body: buildElement(
      'div.spot-colors-body',
      buildElement('h3', { id: `${name}-title` }, 'Process builds of spot inks'),
      buildElement(
        'div.spot-definitions',
        { role: 'radiogroup', 'aria-labelledby': `${name}-title` },
        choices.map(({ el }) => el),
      ),
      buildElement('h3', 'Spot inks'),
      rows.length
        ? buildElement(
            'div.spot-inks',
            { role: 'list', 'aria-label': 'Spot inks' },
            rows.map(({ el }) => el),
          )
        : buildElement('p.spot-none', NO_INKS),
      error,
    ),
    initialFocus: () => choices.find(({ input }) => input.checked)!.input,
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: read, validate }],
  })) as SpotColorSettings | undefined;
  if (!settings || app.editor !== editor) return false;
  const isChanged = (ink: SpotInkSettings) => !shown.inks.some(each => deepEqual(each, ink));
  const changed = {
    definition: settings.definition === shown.definition ? undefined : settings.definition,
    inks: settings.inks.filter(isChanged),
  };
  doc.transact('Spot Colors', () => applySpotColorSettings(doc, changed));
  return true;
}

/** Applies the changes made in the dialog. Must run inside a transaction. */
export function applySpotColorSettings(
  doc: Document,
  { definition, inks = [] }: Partial<SpotColorSettings>,
): void {
  if (definition) doc.updateRoot({ spotColors: { ...doc.root.spotColors, definition } });
  for (const { id, name, printAsProcess, cmyk } of inks) {
    const swatch = swatchById(doc, id);
    if (!swatch) continue;
    const percent = (ink: ProcessInk) => {
      const value = Number(cmyk?.[ink]);
      return isFiniteNumber(value) ? clamp(value, 0, 100) : 0;
    };
    const patch: Partial<Swatch> = {
      printAsProcess: printAsProcess || undefined,
      spotCmyk: cmyk && { c: percent('c'), m: percent('m'), y: percent('y'), k: percent('k') },
    };
    if (name && name !== swatch.name) patch.name = name;
    updateSwatch(doc, id, patch);
  }
}

interface InkRow {
  el: HTMLElement;
  title: HTMLElement;
  read(): SpotInkSettings;
}

function inkRow(swatch: SpotSwatch, press: string, isUsed: boolean): InkRow {
  const { id, paint, printAsProcess, spotCmyk } = swatch;
  const name = swatch.name || 'Spot';
  const title = buildElement('input', {
    type: 'text',
    value: name,
    'aria-label': 'Ink name',
    spellcheck: 'false',
    autocomplete: 'off',
    onkeydown: event => {
      // Enter and Escape are handled by the dialog.
      if (event.key !== 'Enter' && event.key !== 'Escape') event.stopPropagation();
    },
  });
  const printing = buildElement(
    'select.select',
    { 'aria-label': `How ${name} prints` },
    buildElement('option', { value: 'plate' }, 'Own plate'),
    buildElement('option', { value: 'process' }, 'Process'),
  );
  printing.value = printAsProcess ? 'process' : 'plate';
  const { r, g, b } = hexToRgb(paint.color);
  const build = pressCmykOf([r / 255, g / 255, b / 255], press);
  const fields = PROCESS_INKS.map(ink => ({
    ink,
    input: buildElement('input', {
      type: 'number',
      min: 0,
      max: 100,
      step: 0.1,
      'aria-label': `${PROCESS_INK_NAMES[ink]} percent`,
    }),
  }));
  const fill = (values: Partial<Cmyk>): void => {
    for (const { ink, input } of fields) input.value = String(roundTo(values[ink] ?? 0, 1));
  };
  fill(spotCmyk ?? paint.cmyk ?? build);
  const entered = () => fields.map(({ input }) => input.value).join();
  const shown = entered();
  const reset = buildElement(
    'button.btn.small',
    { type: 'button', 'data-tip': 'Use the press model build', onclick: () => fill(build) },
    'Reset',
  );
  const el = buildElement(
    'div.spot-ink',
    { role: 'listitem' },
    paintSwatch(paint),
    title,
    printing,
    buildElement('span.spot-unused', isUsed ? '' : 'Unused'),
    buildElement(
      'div.spot-build',
      { role: 'group', 'aria-label': `${name} CMYK equivalent` },
      fields.map(({ ink, input }) => buildElement('label', ink.toUpperCase(), input)),
      reset,
    ),
  );
  const isBuild = () =>
    fields.every(({ ink, input }) => (input.valueAsNumber || 0) === roundTo(build[ink] ?? 0, 1));
  const values = (): Partial<Cmyk> | undefined => {
    if (entered() === shown) return spotCmyk;
    // Default values aren't stored, since they depend on the color and the press.
    if (isBuild()) return undefined;
    return Object.fromEntries(fields.map(({ ink, input }) => [ink, input.valueAsNumber || 0]));
  };
  return {
    el,
    title,
    read: () => ({
      id,
      name: title.value.trim() || name,
      printAsProcess: printing.value === 'process',
      cmyk: values(),
    }),
  };
}
