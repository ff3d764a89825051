import { Preferences } from '../../src/core/document/preferences';
import { Editor } from '../../src/core/editor/editor';
import type { App } from '../../src/shell/app/app';
import { openPaintPopover } from '../../src/shell/panels/paint-popover';
import { buildElement, type ElementAttributes, type ElementChild } from '../../src/shell/ui/build-element';
import { colorPickerField } from '../../src/shell/ui/color-picker-field';
import { confirmDialog } from '../../src/shell/ui/dialogs';
import { formDialog, OPTIONS_HEADING } from '../../src/shell/ui/form-dialog';
import { installTooltips } from '../../src/shell/ui/notices/tooltips';
import { numberField } from '../../src/shell/ui/number-field';
import { paintSwatch } from '../../src/shell/ui/paint-swatch';
import { referencePointPicker } from '../../src/shell/ui/reference-point';
import { type SegmentedControl, segmentedControl } from '../../src/shell/ui/segmented-control';
import {
  emptyNote,
  iconButton,
  panelSection,
  propertyRow,
  selectField,
} from '../../src/shell/ui/small-controls';
import { transformSection } from '../../src/tools/properties/transform-section';
import { drawing, rectPath } from '../fixtures/drawing';

/**
 * Every control in its states, in all four themes; `?theme=dark` shows one of them. A look at this page tells what
 * a change of the theme does to the whole program.
 */
const THEMES = ['dark', 'medium-dark', 'medium-light', 'light'];
const wanted = new URLSearchParams(location.search).get('theme');
// The root element gets a theme only when a single one is asked for. With all four on the page,
// each sheet sets its own and the root is left as it was.
if (wanted) document.documentElement.dataset.brightness = wanted;

const editor = new Editor(drawing(rectPath('a', 40, 60, 120, 80)), new Preferences(null));
// The id has to be the one given to rectPath above, since it is what picks the rectangle out of
// the drawing.
editor.select(['a']);
// The few members of the application that these controls use.
const app = { editor } as unknown as App;

for (const theme of wanted ? [wanted] : THEMES) document.body.append(sheet(theme));
// Called once for the whole page, after the sheets are in it, and not once per sheet.
installTooltips();

/**
 * Builds one sheet. The theme serves three purposes here: as the data attribute of the sheet, as
 * the title of its first section and as the group name of its radio buttons.
 */
function sheet(theme: string): HTMLElement {
  const row = (...children: ElementChild[]) => buildElement('div.row', children);
  // What is given in `more` is spread last, so it adds handlers or states and would also replace
  // the type or the class if it named them.
  const button = (label: string, kind = '', more = {}) =>
    buildElement('button', { type: 'button', class: `btn ${kind}`, ...more }, label);
  // The input sits inside its label, so a click on the text reaches it without an id.
  const check = (label: string, attributes: ElementAttributes) =>
    buildElement('label.row', buildElement('input', attributes), label);
  // The callback names the constant that is still being initialized. That works because it runs
  // only on a later choice, when the control exists. The written type is there because TypeScript
  // can't infer a constant's type from an initializer that refers to it. A callback that ran
  // during construction would fail.
  const choice: SegmentedControl<string> = segmentedControl(
    'Case',
    [
      { value: 'left', label: 'Align left', icon: 'text-align-left' },
      { value: 'center', label: 'Align center', icon: 'text-align-center' },
      { value: 'right', label: 'Align right', icon: 'text-align-right' },
    ],
    'center',
    value => choice.set(value),
  );
  // Built like the one above, but with numbers as values and words in place of icons, so both
  // kinds of segment can be seen side by side.
  const words: SegmentedControl<number> = segmentedControl(
    'Units',
    [
      { value: 1, label: 'One', text: 'One' },
      { value: 2, label: 'Two', text: 'Two' },
    ],
    2,
    value => words.set(value),
  );
  // The button passes itself to the popover. The constant is read on the click, not while the
  // button is being made, so it is already assigned by then.
  const fill = button('Fill…', 'small paint', { onclick: () => openPaintPopover(app, fill, 'fill') });
  const disabled = numberField({ label: 'H', value: 50 });
  // The state is set on the finished input, whereas the plain buttons and checkboxes get theirs as
  // attributes when they are built.
  disabled.input.disabled = true;

  // The radio buttons are named after the theme because equal names on a page form one group. With
  // four sheets there are four groups, each with its "A" checked; under one shared name only a
  // single button on the whole page could stay checked. The fields outside the transform sections
  // hold fixed sample values and aren't tied to the rectangle.
  return buildElement(
    'main.sheet',
    { 'data-brightness': theme },
    panelSection(
      theme,
      row(
        button('Cancel'),
        button('Save', 'primary'),
        button('Delete', 'danger'),
        button('Off', '', { disabled: true }),
      ),
      row(
        button('Form', 'small form', { onclick: openForm }),
        button('Confirm', 'small confirm', { onclick: openConfirm }),
        fill,
      ),
      row(
        iconButton('eye', 'Show', null, { shortcut: 'Ctrl+3' }),
        iconButton('lock', 'Lock', null, { pressed: true }),
        iconButton('tool-pen', 'Pen Tool', null, { size: 18 }),
        iconButton('trash', 'Delete', null, { disabled: true }),
        choice.el,
        words.el,
      ),
    ),
    panelSection(
      'Fields',
      buildElement(
        'div',
        {
          style: {
            display: 'grid',
            gridTemplateColumns: 'auto 1fr 1fr',
            gap: '6px 10px',
            alignItems: 'center',
          },
        },
        buildElement('div', { style: { gridRow: 'span 2' } }, referencePointPicker(4, () => {}).el),
        numberField({ label: 'X', value: 120.5 }).el,
        numberField({ label: 'W', value: 'mixed' }).el,
        numberField({ label: 'Angle', icon: 'rotate-ccw', kind: 'angle', value: 45 }).el,
        disabled.el,
      ),
      propertyRow('Blend mode', selectField('Blend mode', [{ value: 'a', label: 'Color Burn' }], 'a').el),
      propertyRow('Name', buildElement('input', { type: 'text', placeholder: 'Untitled' })),
      propertyRow('Opacity', buildElement('input', { type: 'range', value: 40 })),
      propertyRow('Color', buildElement('input', { type: 'color', value: '#e86a2b' })),
      row(
        check('On', { type: 'checkbox', checked: true }),
        check('Off', { type: 'checkbox' }),
        check('Some', { type: 'checkbox', indeterminate: true }),
        check('Disabled', { type: 'checkbox', checked: true, disabled: true }),
        check('A', { type: 'radio', name: theme, checked: true }),
        check('B', { type: 'radio', name: theme }),
      ),
      row(
        paintSwatch({ type: 'solid', color: '#2e86de' }),
        paintSwatch({ type: 'solid', color: '#ffffff' }),
        paintSwatch({ type: 'solid', color: '#000000' }),
        paintSwatch(null),
        paintSwatch(null, { mixed: true }),
        buildElement('a', { href: '#' }, 'A link'),
        buildElement('span', { style: { color: 'var(--text-muted)' } }, 'Muted text'),
      ),
    ),
    panelSection('Transform', transformSection(app).el),
    panelSection('Transform in a bar', transformSection(app, { compact: true }).el),
    panelSection('Color', colorPickerField({ value: '#3da35d' }).el),
    panelSection('Empty', emptyNote('Select an object to see its color.')),
  );
}

/**
 * Shows the kinds of form field together in one dialog. "Miter limit" follows the checkbox with
 * the key `b`: as long as that value is unset or false, `!values.b` is true and the field is
 * disabled, and checking "Scale corners" frees it. The promise is discarded with `void`, so
 * neither OK nor the extra button changes the drawing from here. A new field needs a key of its
 * own, because the values are looked up by key.
 */
function openForm(): void {
  void formDialog(app, {
    title: 'Offset Path',
    description: 'Makes a copy at an even distance.',
    fields: [
      { key: 'offset', label: 'Offset', type: 'length', value: 10, slider: [0, 100] },
      { key: 'join', label: 'Join', type: 'select', options: [{ value: 'miter', label: 'Miter' }] },
      { key: 'angle', label: 'Angle', type: 'angle', value: 30, dial: true, help: 'Counter-clockwise.' },
      { key: 'count', label: 'Copies', type: 'range', value: 30 },
      {
        key: 'side',
        label: 'Side',
        type: 'radio',
        value: 'out',
        options: [
          { value: 'in', label: 'Inside' },
          { value: 'out', label: 'Outside' },
        ],
      },
      { key: 'ref', label: 'Origin', type: 'refpoint' },
      { key: 'color', label: 'Color', type: 'color', value: '#e86a2b' },
      { key: 'note', label: 'Note', type: 'textarea', rows: 2 },
      OPTIONS_HEADING,
      { key: 'a', label: 'Scale strokes', type: 'checkbox', value: true },
      { key: 'b', label: 'Scale corners', type: 'checkbox', inline: true },
      { key: 'off', label: 'Miter limit', type: 'number', value: 4, disabled: values => !values.b },
      { key: 'preview', label: 'Preview', type: 'checkbox' },
    ],
    extraButtons: [{ label: 'Copy', action: 'copy', left: true }],
  });
}

/**
 * The layer and the count in the message are sample text. The answer is discarded, so confirming
 * deletes nothing here.
 */
function openConfirm(): void {
  void confirmDialog({
    title: 'Delete Layer',
    message: 'The layer "Sky" and the 24 objects on it will be deleted.',
    okLabel: 'Delete',
    danger: true,
  });
}
