/*
 * Turns the mark and bleed settings into two groups of controls bound to one form. Values live in
 * the form's record: an edit yields a partial record, which the form merges before it updates all
 * controls. This keeps the box for all marks in step with the single boxes, and lets the document
 * bleed box switch the side fields.
 */
import type { Sides } from '../../core/document/node';
import type { PrinterMarks, PrintPageSetup } from '../../io/print/print-settings';
import { buildElement } from '../../shell/ui/build-element';
import { type SettingsForm, settingsGroup } from './settings-form';

export type MarkSettings = Pick<
  PrintPageSetup,
  'marks' | 'markType' | 'markWeight' | 'markOffset' | 'bleed'
> & { useDocBleed: boolean };

const MARKS: readonly (readonly [keyof PrinterMarks, string])[] = [
  ['trim', 'Trim marks'],
  ['registration', 'Registration marks'],
  ['colorBars', 'Color bars'],
  ['pageInfo', 'Page information'],
];
const SIDES = ['top', 'bottom', 'left', 'right'] as const;
/**
 * In points, whatever unit is displayed: typed text is converted first and then clamped, so an
 * entry of 100 pt is stored as 72.
 */
const LENGTH = { min: 0, max: 72 };

/** Builds the controls for printer's marks and bleed in the Print and PDF Options dialogs. */
export function marksAndBleed(
  form: SettingsForm<MarkSettings>,
  { documentBleed, bleedTitle = 'Bleed' }: { documentBleed: Sides; bleedTitle?: string },
): HTMLElement[] {
  const all = (on: boolean): PrinterMarks => ({ trim: on, registration: on, colorBars: on, pageInfo: on });
  const mark = ([key, label]: (typeof MARKS)[number]) =>
    form.check(label, {
      get: ({ marks }) => marks[key],
      // The form merges only top-level keys, so the other marks must be copied along or they would
      // be lost.
      change: (on, { marks }) => ({ marks: { ...marks, [key]: on } }),
    });
  const side = (key: keyof Sides) =>
    form.row(
      key[0].toUpperCase() + key.slice(1),
      form.length(
        {
          // While the document's bleed is in use, the disabled fields show its values; the custom
          // bleed stays stored and reappears when the box is cleared.
          get: ({ useDocBleed, bleed }) => (useDocBleed ? documentBleed : bleed)[key],
          change: (length, { bleed }) => ({ bleed: { ...bleed, [key]: length } }),
        },
        { ...LENGTH, name: `Bleed ${key}`, disabled: ({ useDocBleed }) => useDocBleed },
      ),
    );
  const weights = ['0.125', '0.25', '0.5'].map(value => ({ value, label: `${value} pt` }));
  return [
    settingsGroup(
      'Marks',
      form.check("All printer's marks", {
        // Checked only if all four marks are on. With three on it is clear, so a click turns on
        // the fourth.
        get: ({ marks }) => MARKS.every(([key]) => marks[key]),
        change: on => ({ marks: all(on) }),
      }),
      buildElement('div.settings-columns', MARKS.map(mark)),
      form.row(
        "Printer's mark type",
        form.select(
          {
            get: ({ markType }) => markType,
            change: type => ({ markType: type as MarkSettings['markType'] }),
          },
          [
            { value: 'roman', label: 'Roman' },
            { value: 'japanese', label: 'Japanese' },
          ],
        ),
      ),
      form.row(
        'Trim mark weight',
        form.select(
          {
            get: ({ markWeight }) => String(markWeight),
            change: weight => ({ markWeight: Number(weight) }),
          },
          weights,
        ),
      ),
      form.row('Offset', form.length('markOffset', { ...LENGTH, name: 'Mark offset' })),
    ),
    settingsGroup(bleedTitle, form.check('Use document bleed settings', 'useDocBleed'), ...SIDES.map(side)),
  ];
}
