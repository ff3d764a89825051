/*
 * Types, steps and drags in number fields and compares the values handed to `onCommit` with the
 * text shown. `field` adds a field to the page and records its commits in the shared mock
 * `committed`, from which `values` takes the numbers. Those numbers are in points for lengths,
 * whatever unit the field displays. Mock and page are emptied after each test, so that neither old
 * calls nor old captions are found.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type NumberFieldOptions, numberField } from './number-field';

const committed = vi.fn();
afterEach(() => {
  committed.mockClear();
  document.body.replaceChildren();
});

/**
 * The options come last, so a test can replace the label or `onCommit`. Each call is recorded as a
 * pair of the value and its `live` flag.
 */
function field(options: NumberFieldOptions) {
  const made = numberField({ label: 'X', onCommit: (value, { live }) => committed(value, live), ...options });
  document.body.append(made.el);
  return made;
}
const values = () => committed.mock.calls.map(([value]) => value);

async function type(input: HTMLInputElement, text: string): Promise<void> {
  await userEvent.fill(input, text);
  await userEvent.keyboard('{Enter}');
}

describe('what was not changed keeps its exact value', () => {
  // 100 points are 35.2777… mm, shown as 35.278 mm.
  test('passing through, Enter and Escape hand nothing over', async () => {
    // Reading the rounded text back would give about 100.0006 points, so any commit here would
    // change the value.
    const { input } = field({ value: 100, unit: 'mm' });
    expect(input.value).toBe('35.278 mm');
    input.focus();
    await userEvent.keyboard('{Enter}');
    input.blur();
    input.focus();
    await userEvent.keyboard('{Escape}');
    expect(committed).not.toHaveBeenCalled();
    expect(document.activeElement).not.toBe(input);
  });

  test('a step starts from the exact value', async () => {
    const { input } = field({ value: 100, unit: 'mm' });
    input.focus();
    await userEvent.keyboard('{ArrowUp}');
    // A step of 1 mm is about 2.835 points. Ten decimals are precise enough to reveal a step that
    // started from the rounded 35.278 mm.
    expect(values()[0]).toBeCloseTo(100 + 72 / 25.4, 10);
  });

  test('a value set while someone types is stored, and the typing stays', async () => {
    const made = field({ value: 10 });
    await userEvent.fill(made.input, '1');
    made.set(50);
    expect(made.input.value).toBe('1');
    await userEvent.keyboard('{Escape}');
    // Escape drops the typed 1 and shows the 50 that was set meanwhile, without a commit.
    expect([made.input.value, values()]).toEqual(['50 pt', []]);
  });
});

// Each row has the options, the typed text, the values handed over and the text shown afterwards.
// A bare number counts in the field's unit, so "10mm + 2" is 12 mm. A percentage applies to the
// current value: 50% of 40 is 20, while a mixed field has nothing to apply it to. A 99 is limited
// to 20 and handed over only if the field didn't hold 20 already.
test.each([
  [{ value: 0 }, '2in', [144], '144 pt'],
  [{ value: 0, unit: 'mm' }, '10mm + 2', [12 * (72 / 25.4)], '12 mm'],
  [{ value: 40 }, '50%', [20], '20 pt'],
  [{ value: 'mixed' }, '50%', [], ''],
  [{ value: 7 }, 'abc', [], '7 pt'],
  [{ value: 7, min: 0, max: 20 }, '99', [20], '20 pt'],
  [{ value: 20, max: 20 }, '99', [], '20 pt'],
  [{ value: 30, kind: 'angle' }, '45', [45], '45°'],
  [{ value: 'mixed' }, '5', [5], '5 pt'],
] as [NumberFieldOptions, string, number[], string][])(
  '%j takes "%s" as %j',
  async (options, text, handed, shown) => {
    const { input } = field(options);
    await type(input, text);
    expect(values().map(value => value.toFixed(8))).toEqual(handed.map(value => value.toFixed(8)));
    expect(input.value).toBe(shown);
  },
);

test('the arrow keys step in the unit of the field, ten times as far with Shift, and always tell', async () => {
  // Ten inches are 720 points, so the first press with Shift reaches the maximum. The second can't
  // go further but still commits.
  const { input, set } = field({ value: 0, unit: 'in', max: 720 });
  input.focus();
  await userEvent.keyboard('{Shift>}{ArrowUp}{ArrowUp}{/Shift}');
  expect(values()).toEqual([720, 720]);
  input.blur();
  set('mixed');
  expect([input.value, input.placeholder]).toEqual(['', 'Mixed']);
  input.focus();
  await userEvent.keyboard('{ArrowDown}');
  // A mixed field steps from zero, so one inch down gives -72.
  expect(values().at(-1)).toBe(-72);
  const onStep = vi.fn();
  field({ value: 'mixed', unit: 'in', onStep }).input.focus();
  committed.mockClear();
  await userEvent.keyboard('{ArrowUp}');
  // With `onStep`, a mixed field hands over the change of 72 points instead of a value.
  expect([onStep.mock.calls, values()]).toEqual([[[72]], []]);
});

test('a count stays whole, also when it is stepped from a typed fraction', async () => {
  const { input } = field({ value: 3, kind: 'number', integer: true });
  await userEvent.fill(input, '5.4');
  await userEvent.keyboard('{ArrowUp}');
  // A step of 1 from 5.4 would give 6.4, but only the whole 6 is handed over.
  expect(values()).toEqual([6]);
});

test('keys stay in the field', async () => {
  const outside = vi.fn();
  // Listens in the bubbling phase, so it hears only the keys that the field lets through.
  document.addEventListener('keydown', outside);
  field({ value: 1 }).input.focus();
  await userEvent.keyboard('v{Enter}');
  document.removeEventListener('keydown', outside);
  expect(outside).not.toHaveBeenCalled();
});

describe('the caption', () => {
  const caption = () => document.querySelector<HTMLElement>('.number-caption')!;
  const point = (type: string, clientX: number, more = {}) =>
    caption().dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1, bubbles: true, ...more }));
  const drag = (...xs: number[]) => {
    // Synthetic pointers can't be captured.
    caption().setPointerCapture = () => {};
    point('pointerdown', 100);
    for (const x of xs) point('pointermove', x);
    point('pointerup', xs.at(-1) ?? 100);
    // Synthetic pointer events cause no click, so it is sent by hand, after drags too.
    caption().click();
  };

  test('drags the value by a step every two pixels', () => {
    // One pixel does nothing. At 110, ten pixels make five steps of 2, giving 20. At 90, the
    // distance counts from the press at 100 again, giving 0.
    const { input } = field({ value: 10, step: 2 });
    drag(101, 110, 90);
    expect(committed.mock.calls).toEqual([
      [20, true],
      [0, true],
    ]);
    expect(document.activeElement).not.toBe(input);
  });

  test('puts the focus into the text when it is only pressed', () => {
    const { input } = field({ value: 10 });
    // Two pixels still count as a press, not as a drag.
    drag(102);
    expect([values(), document.activeElement]).toEqual([[], input]);
  });

  test('has nothing to drag in a mixed or disabled field', () => {
    field({ value: 'mixed' });
    drag(150);
    // `caption` finds the first match on the page, so the mixed field has to go first.
    document.body.replaceChildren();
    field({ value: 1 }).input.disabled = true;
    drag(150);
    expect(committed).not.toHaveBeenCalled();
  });
});
