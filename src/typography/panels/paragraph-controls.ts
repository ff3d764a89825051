/*
 * Builds the controls for paragraph attributes: alignment, indents, spacing, East Asian rules,
 * lists and hyphenation. The outer `refresh` reads the attributes once and passes them to each
 * group, which shows `MIXED` in its own way. Changes are written through `setParaAttrs` or, for
 * steps relative to existing values, `changeParaAttrs`. The list and margin toggles are the
 * exception, as they run commands and read their state from them.
 */
import { clamp } from '../../base/numbers';
import type { ParaAttrs, TextAlign } from '../../core/document/text-types';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { type SegmentedOption, segmentedControl } from '../../shell/ui/segmented-control';
import { changeParaAttrs, getParaAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { BURASAGARI_OPTIONS, type Choice, KINSOKU_OPTIONS, MOJIKUMI_OPTIONS } from '../attribute-choices';
import { typeNumberField } from '../controls/type-number-field';
import { typeSelectRow } from '../controls/type-select';
import { commandToggles } from './command-toggles';
import type { ParagraphControl, TypeControls } from './type-control';
import './type-panels.css';
import '../panel-preferences';

const PARAGRAPH_ALIGNMENTS: readonly SegmentedOption<TextAlign>[] = [
  { value: 'left', icon: 'text-align-left', label: 'Align Left' },
  { value: 'center', icon: 'text-align-center', label: 'Align Center' },
  { value: 'right', icon: 'text-align-right', label: 'Align Right' },
  { value: 'justify', icon: 'justify-left', label: 'Justify with Last Line Aligned Left' },
  { value: 'justify-center', icon: 'justify-center', label: 'Justify with Last Line Aligned Center' },
  { value: 'justify-right', icon: 'justify-right', label: 'Justify with Last Line Aligned Right' },
  { value: 'justify-all', icon: 'justify-all', label: 'Justify All Lines' },
];

/**
 * The attributes that `lengthFields` can edit. It adds the step amount to them directly, so they
 * have to be plain numbers.
 */
type LengthKey = 'indentLeft' | 'indentRight' | 'indentFirst' | 'spaceBefore' | 'spaceAfter';

/**
 * Each entry holds the attribute, the icon name, the field label and the undo text, in the order
 * that `lengthFields` unpacks them.
 */
const INDENTS = [
  ['indentLeft', 'indent-left', 'Left indent', 'Left Indent'],
  ['indentRight', 'indent-right', 'Right indent', 'Right Indent'],
  ['indentFirst', 'indent-first', 'First-line left indent', 'First-Line Indent'],
] as const;
const SPACES = [
  ['spaceBefore', 'space-before', 'Space before paragraph', 'Space Before'],
  ['spaceAfter', 'space-after', 'Space after paragraph', 'Space After'],
] as const;

/**
 * The last entry is a command like the others and goes through the same toggle button.
 */
const LISTS_AND_MARGINS = [
  ['type.bullets', 'list-bullets', 'Bullets'],
  ['type.numbering', 'list-numbers', 'Numbers'],
  ['type.opticalMargin', 'optical-margin', 'Optical Margin Alignment'],
  ['type.listOptions', 'sliders-horizontal', 'Bullets and Numbering Options'],
] as const;

/** Builds the paragraph controls. With `compact`, only those for alignment and indents. */
export function buildParagraphControls(app: App, { compact = false } = {}): TypeControls {
  const controls = [
    alignmentControl(app),
    lengthFields(app, INDENTS, -5000),
    ...(compact ? [] : optionalControls(app)),
  ];
  return {
    el: buildElement(
      'div.type-controls',
      controls.map(({ el }) => el),
    ),
    refresh() {
      const attrs = getParaAttrs(app);
      // Without attributes the controls keep their last values.
      if (attrs) for (const control of controls) control.refresh(attrs);
    },
  };
}

function optionalControls(app: App): ParagraphControl[] {
  const all = [
    lengthFields(app, SPACES, 0),
    eastAsianControls(app),
    commandToggles(app, 'Lists and margins', LISTS_AND_MARGINS),
    hyphenateControl(app),
  ];
  for (const { el } of all) el.classList.add('type-optional');
  return all;
}

function alignmentControl(app: App): ParagraphControl {
  const control = segmentedControl<TextAlign>('Alignment', PARAGRAPH_ALIGNMENTS, null, align =>
    setParaAttrs(app, { align }, { label: 'Paragraph Alignment' }),
  );
  // The control has no button for mixed alignment, so `null` leaves all of them unselected.
  return { el: control.el, refresh: ({ align }) => control.set(align === MIXED ? null : align) };
}

function lengthFields(
  app: App,
  fields: readonly (readonly [key: LengthKey, iconName: string, label: string, undoText: string])[],
  min: number,
): ParagraphControl {
  const built = fields.map(([key, iconName, label, undoText]) => {
    // The undo step is tied to the attribute. Quick changes to one field merge, while a change to
    // the next field starts a new step.
    const options = { label: undoText, coalesce: `para-${key}` };
    const onCommit = (value: unknown) => setParaAttrs(app, { [key]: value }, options);
    const onStep = (amount: number) =>
      changeParaAttrs(app, attrs => ({ [key]: clamp(attrs[key] + amount, min, 5000) }), options);
    return { key, field: typeNumberField(app, { label, iconName, min, max: 5000, onCommit, onStep }) };
  });
  return {
    el: buildElement(
      'div.type-grid',
      built.map(({ field }) => field.el),
    ),
    refresh(attrs) {
      for (const { key, field } of built) field.set(attrs[key]);
    },
  };
}

function eastAsianControls(app: App): ParagraphControl {
  // The type parameter ties the options to the attribute, so a list made for another attribute
  // with different values does not compile.
  const choice = <Key extends 'kinsoku' | 'mojikumi' | 'burasagari'>(
    key: Key,
    iconName: string,
    [name, explained]: readonly [string, string],
    options: readonly Choice<ParaAttrs[Key]>[],
  ): ParagraphControl => {
    const row = typeSelectRow(iconName, `${name} (${explained})`, options, value =>
      setParaAttrs(app, { [key]: value }, { label: name }),
    );
    return { el: row.el, refresh: attrs => row.set(attrs[key]) };
  };
  const rows = [
    choice('kinsoku', 'kinsoku', ['Kinsoku', 'line-break rules'], KINSOKU_OPTIONS),
    choice('mojikumi', 'tsume', ['Mojikumi', 'punctuation spacing'], MOJIKUMI_OPTIONS),
    choice('burasagari', 'optical-margin', ['Burasagari', 'hang commas and stops'], BURASAGARI_OPTIONS),
  ];
  const el = buildElement(
    'div.type-rows',
    rows.map(row => row.el),
  );
  return {
    el,
    refresh(attrs) {
      // The preference is read on every refresh, so the rows appear or vanish without a rebuild.
      // They are refreshed even while hidden.
      el.hidden = !app.prefs.get('showEastAsianOptions');
      for (const row of rows) row.refresh(attrs);
    },
  };
}

function hyphenateControl(app: App): ParagraphControl {
  const box: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    // The browser has already flipped the box when this runs. From the mixed state, where
    // `checked` is false, a click therefore turns hyphenation on for all targeted paragraphs.
    onchange: () => setParaAttrs(app, { hyphenate: box.checked }, { label: 'Hyphenate' }),
  });
  return {
    el: buildElement('label.check-row', box, 'Hyphenate'),
    refresh({ hyphenate }) {
      box.checked = hyphenate === true;
      // `indeterminate` affects only the display, so it is set apart from `checked` and has to be
      // cleared again once the values agree.
      box.indeterminate = hyphenate === MIXED;
    },
  };
}
