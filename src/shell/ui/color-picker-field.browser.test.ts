/*
 * Operates the color picker in a browser the way a user does, by typing, arrow keys and dragging,
 * and checks the colors it reports. The parts are found by their accessible labels. All tests
 * share the two mocks, so these are cleared and the page is emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { colorPickerField } from './color-picker-field';

const [onInput, onCommit] = [vi.fn(), vi.fn()];
afterEach(() => {
  vi.clearAllMocks();
  document.body.replaceChildren();
});

function picker(value: string) {
  const made = colorPickerField({ value, onInput, onCommit });
  document.body.append(made.el);
  return made;
}
/**
 * The prefix "Color" is the picker's default label, since picker() passes none.
 */
const part = <E extends HTMLElement = HTMLInputElement>(label: string) =>
  document.querySelector<E>(`[aria-label="Color ${label}"]`)!;
async function enter(label: string, text: string): Promise<void> {
  await userEvent.fill(part(label), text);
  // Leaving the field fires the change event, on which the picker applies the text.
  part(label).blur();
}

test('typed colors are taken when they are colors, in any usual form', async () => {
  const { value } = picker('#000000');
  await enter('hex value', 'abc');
  expect([value(), part('hex value').value, onCommit.mock.calls]).toEqual([
    '#aabbcc',
    'AABBCC',
    [['#aabbcc']],
  ]);
  await enter('hex value', 'red?');
  await enter('G', '999');
  // "red?" is no color, so the field goes back without a commit. 999 is clamped to 255, which
  // turns #aabbcc into #aaffcc as the second commit.
  expect([value(), onCommit.mock.calls.length]).toEqual(['#aaffcc', 2]);
});

test('a color that turns gray keeps its hue', async () => {
  const { value, set } = picker('#3366cc');
  const hue = part('hue').value;
  part('saturation and brightness').focus();
  // Shift makes steps of 10, so ten presses take the brightness from 80 to 0 and the color to
  // black, which has no hue of its own.
  await userEvent.keyboard(`{Shift>}${'{ArrowDown}'.repeat(10)}{/Shift}`);
  expect([value(), part('hue').value]).toEqual(['#000000', hue]);
  set('#888888');
  expect(part('hue').value).toBe(hue);
  expect(part('saturation and brightness').ariaValueText).toBe('Saturation 0%, brightness 53%');
});

test('dragging shows every color and commits the last one', () => {
  picker('#ff0000');
  const square = document.querySelector<HTMLElement>('.color-square')!;
  // The browser refuses to capture a pointer that isn't active, as with these synthetic events, so
  // the call is replaced.
  square.setPointerCapture = () => {};
  const { left, top, width, height } = square.getBoundingClientRect();
  const point = (type: string, x: number, y: number) =>
    square.dispatchEvent(
      new PointerEvent(type, {
        clientX: left + x * width,
        clientY: top + y * height,
        pointerId: 1,
        bubbles: true,
      }),
    );
  point('pointerdown', 1, 0);
  point('pointermove', 2, 0.5);
  expect(onCommit).not.toHaveBeenCalled();
  point('pointerup', 2, 0.5);
  // The x of 2 lies outside the square and is clamped to full saturation; halfway down gives half
  // brightness, #800000. The release commits without another input call.
  expect([onInput.mock.calls, onCommit.mock.calls]).toEqual([[['#ff0000'], ['#800000']], [['#800000']]]);
});
