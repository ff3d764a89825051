/*
 * Fills in forms in a real browser by typing, tabbing and clicking, and compares the resolved
 * object with what went in. Lengths are shown in the document's millimeters but given and returned
 * in points, so many expected numbers involve a conversion. Controls are found by their position
 * in the dialog, so the order of the fields matters.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { App } from '../app/app';
import type { FormDialogOptions, FormField } from './dialog-types';
import { closeOpenDialogs } from './dialogs';
import { formDialog } from './form-dialog';

afterEach(closeOpenDialogs);

/**
 * Points per millimeter, about 2.8346. A length of 100 is therefore shown as 100 / 2.8346 = 35.278
 * mm.
 */
const MM = 72 / 25.4;
/**
 * Holds just what these forms need of the app: the unit of the document and an empty map of views.
 */
const app = { editor: { doc: { root: { units: 'mm' } } }, views: new Map() } as unknown as App;
const open = (fields: FormField[], more: Partial<FormDialogOptions> = {}) =>
  formDialog(app, { title: 'Form', fields, ...more });
const inputs = () => [
  ...document.querySelectorAll<HTMLInputElement>('.dialog-body :is(input, select, textarea)'),
];
/**
 * A scripted click doesn't move the focus, so the edited field isn't left first, as it would be
 * with a real click.
 */
const press = (label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('.dialog-footer button')]
    .find(button => button.textContent === label)!
    .click();

describe('values', () => {
  test('come back by key, each in the form of its type', async () => {
    const answer = open([
      { key: 'w', label: 'W', type: 'length', value: 100 },
      { key: 'a', label: 'A', type: 'angle', value: 30 },
      { key: 'p', label: 'P', type: 'percent', value: 50 },
      { type: 'heading', label: 'More' },
      { key: 'c', label: 'C', type: 'checkbox', value: 1 },
      { key: 'r', label: 'R', type: 'radio', options: [{ value: 1, label: 'One' }] },
      {
        key: 's',
        label: 'S',
        type: 'select',
        value: 2,
        options: [
          { value: 1, label: 'One' },
          { value: 2, label: 'Two' },
        ],
      },
      { key: 'g', label: 'G', type: 'range', value: 7 },
      { key: 'ref', label: 'Ref', type: 'refpoint', value: { x: 0, y: 1 } },
      { key: 'col', label: 'Col', type: 'color' },
      { key: 't', label: 'T', value: 'text' },
    ]);
    expect(
      inputs()
        .slice(0, 3)
        .map(input => input.value),
    ).toEqual(['35.278 mm', '30°', '50%']);
    press('OK');
    // Options come back as strings even if their values are numbers, and the checkbox turns 1 into
    // true. R and Col have no initial value and answer with the first option and black.
    expect(await answer).toEqual({
      w: 100,
      a: 30,
      p: 50,
      c: true,
      r: '1',
      s: '2',
      g: 7,
      ref: { x: 0, y: 1 },
      col: '#000000',
      t: 'text',
    });
  });

  test('that only passed through the fields stay exact', async () => {
    const answer = open([
      { key: 'w', label: 'W', type: 'length', value: 100 },
      { key: 'h', label: 'H', type: 'length', value: 1 / 3 },
    ]);
    await userEvent.keyboard('{Tab}{Tab}');
    press('OK');
    // The shown text is rounded: reading 35.278 mm back would give 100.0006. An untouched field
    // must return its original value instead.
    expect(await answer).toEqual({ w: 100, h: 1 / 3 });
  });

  test('are typed as expressions, and Enter hands over what was typed last', async () => {
    const answer = open([
      { key: 'n', label: 'N', type: 'number', integer: true, value: 1 },
      { key: 'w', label: 'W', type: 'length', value: 0 },
    ]);
    await userEvent.keyboard('7/2{Tab}1in + 2{Enter}');
    // 7/2 is 3.5, which `integer` rounds to 4. In the length, 1in is 72 points and the bare 2
    // counts as millimeters, which gives about 77.67. No `change` has come from the second field
    // when Enter is pressed, so the dialog has to apply its text first.
    expect(await answer).toEqual({ n: 4, w: expect.closeTo(72 + 2 * MM, 8) });
  });

  test('step with the arrow keys in the document’s unit', async () => {
    const answer = open([
      { key: 'a', label: 'A', type: 'angle', value: 10 },
      { key: 'w', label: 'W', type: 'length', value: 0 },
    ]);
    // An arrow key steps by 1 and with Shift by 10, so 10° becomes 11° and then 21°. For the
    // length, one step is a whole millimeter and not a point.
    await userEvent.keyboard('{ArrowUp}{Shift>}{ArrowUp}{/Shift}');
    expect(inputs()[0].value).toBe('21°');
    await userEvent.keyboard('{Tab}{ArrowDown}');
    press('OK');
    expect((await answer)!.w).toBeCloseTo(-MM, 8);
  });
});

test('an invalid field holds back OK and every other button, unless it is disabled', async () => {
  const answer = open(
    [
      { key: 'on', label: 'On', type: 'checkbox', value: true },
      { key: 'n', label: 'Copies', type: 'number', value: 0, min: 1, disabled: values => !values.on },
    ],
    { extraButtons: [{ label: 'Copy', action: 'copy' }] },
  );
  const error = document.querySelector('[role="alert"]')!;
  press('Copy');
  expect([error.textContent, document.activeElement]).toEqual([
    'Enter a valid value for Copies.',
    inputs()[1],
  ]);
  // Clearing the box disables Copies, which is then no longer checked. Its 0 is still part of the
  // answer.
  await userEvent.click(inputs()[0]);
  expect(inputs()[1].disabled).toBe(true);
  press('Copy');
  expect(await answer).toEqual({ on: false, n: 0, __action: 'copy' });
});

test('a live preview hears every valid change, from the start when it asks to', async () => {
  const onChange = vi.fn();
  const onInput = vi.fn((value, form) => form.set('b', Number(value) * 2));
  void open(
    [
      { key: 'a', label: 'A', type: 'number', value: 1, max: 10, onInput },
      { key: 'b', label: 'B', type: 'number', value: 0, slider: [0, 50] },
    ],
    { onChange, previewToggle: true },
  );
  // The initial call passes the values as given: `b` is 0 and not 2, because `onInput` hasn't run
  // yet.
  expect(onChange.mock.calls).toEqual([[{ a: 1, b: 0 }]]);
  await userEvent.fill(inputs()[0], '4');
  // `onInput` has set `b` to 4 * 2 before `onChange` is called, so the preview never sees the new
  // `a` with the old `b`.
  expect(onChange).toHaveBeenLastCalledWith({ a: 4, b: 8 });
  expect(inputs()[1].valueAsNumber).toBe(8);
  onChange.mockClear();
  onInput.mockClear();
  await userEvent.fill(inputs()[0], '99');
  await userEvent.fill(inputs()[0], 'x');
  // 99 exceeds the maximum of 10 and x is no number, so neither reaches the preview. `onInput` is
  // less strict and still hears one of them.
  expect(onChange).not.toHaveBeenCalled();
  expect(onInput).toHaveBeenCalledTimes(1);
});

test('inline checkboxes share a line', () => {
  const box = (key: string, inline: boolean): FormField => ({ key, label: key, type: 'checkbox', inline });
  void open([box('a', false), box('b', true), box('c', true), box('d', false)]);
  // An inline checkbox joins the line of the one before it, so `b` and `c` follow `a`, while `d`
  // starts a new line.
  expect([...document.querySelectorAll('.form-checks')].map(line => line.textContent)).toEqual(['abc', 'd']);
});
