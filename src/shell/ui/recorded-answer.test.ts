/*
 * Checks how recorded answers are completed and validated without a dialog. The first tests use
 * ordinary fields, where gaps are filled with the untouched values and an invalid value throws an
 * error that names the label. The last one derives its fields from an initial answer, so values
 * are compared by structure and number limits instead of by field type.
 */
import { expect, test } from 'vitest';
import type { AnswerField } from './dialog-types';
import { fieldsLike, recordedAnswer } from './recorded-answer';

const joins = [
  { value: 'miter', label: 'Miter' },
  { value: 'round', label: 'Round' },
];
const fields: AnswerField[] = [
  { key: 'offset', label: 'Offset', type: 'length', value: 10, max: 500 },
  { key: 'joins', label: 'Joins', type: 'select', value: 'round', options: joins },
  {
    key: 'miter',
    label: 'Miter limit',
    type: 'number',
    value: 4,
    min: 1,
    // This makes the validity of the miter limit depend on the joins in the same answer.
    disabled: form => form.joins !== 'miter',
  },
  { type: 'heading', label: 'Options' },
  { key: 'copies', label: 'Copies', type: 'checkbox' },
  { key: 'steps', label: 'Steps', type: 'number', integer: true, value: 3 },
];
const answer = (recorded: object) => recordedAnswer({ title: 'Offset Path', fields }, { ...recorded });

test('a recorded answer leaves the rest as the dialog has it, and what is out of reach, too', () => {
  // No field has the key preview, so it passes through unchecked.
  expect(answer({ offset: -3, preview: true })).toEqual({
    offset: -3,
    joins: 'round',
    miter: 4,
    copies: false,
    steps: 3,
    preview: true,
  });
  // The joins stay round, which disables this field, so the invalid text is replaced by 4 instead
  // of throwing.
  expect(answer({ miter: 'x' }).miter).toBe(4);
});

test.each<[object, string]>([
  [{ offset: 'x' }, 'Offset'],
  [{ offset: 501 }, 'Offset'],
  [{ offset: null }, 'Offset'],
  [{ joins: 'bevel' }, 'Joins'],
  [{ joins: 'miter', miter: 0 }, 'Miter limit'],
  [{ copies: 1 }, 'Copies'],
  [{ steps: 2.5 }, 'Steps'],
])('%j could not have been entered', (recorded, label) => {
  expect(() => answer(recorded)).toThrow(`Offset Path has no valid value for ${label}.`);
});

test('answers with members of their own have to be made like the first one', () => {
  const size = { mode: 'fixed', value: 3 };
  const given = (recorded: object) =>
    recordedAnswer(
      { title: 'Brush', fields: fieldsLike({ size, color: null }, { value: [0, 100] }) },
      { ...recorded },
    );
  expect(given({ size: { mode: 'random', value: 9 } })).toEqual({
    size: { mode: 'random', value: 9 },
    color: null,
  });
  // In turn: a missing member, a number above 100, text for a number, and two values that aren't
  // objects.
  for (const wrong of [{ value: 3 }, { mode: 'fixed', value: 101 }, { mode: 'fixed', value: '3' }, null, 3])
    expect(() => given({ size: wrong })).toThrow('Brush has no valid value');
});
