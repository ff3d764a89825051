/*
 * Checks color work by reading single canvas pixels: a global swatch on two rectangles, a gradient
 * on one of them, and an arrow. The places sampled at the start, while the canvas is empty, are
 * compared again after everything is undone.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
  await person.press('Control+n');
  await person.answer('Create');
  await person.page.getByRole('dialog').waitFor({ state: 'detached' });
});
afterEach(() => person.leave());

/** What the canvas shows at a place, as hex digits. */
const colorAt = (x: number, y: number) =>
  person.page.evaluate(
    ([left, top]) => {
      const canvas = document.querySelector<HTMLCanvasElement>('.canvas-art')!;
      const [r, g, b] = canvas.getContext('2d')!.getImageData(left, top, 1, 1).data;
      return [r, g, b].map(channel => channel.toString(16).padStart(2, '0')).join('');
    },
    [x, y],
  );

it('colors of a swatch follow it, gradients and arrows are drawn by hand, and all of it can be undone', async () => {
  const { page } = person;
  const empty = [await colorAt(380, 250), await colorAt(380, 400)];
  await person.press('m');
  await person.drag(300, 200, 450, 300);
  // Below the first one lies the task bar.
  await person.drag(450, 450, 300, 350);
  await person.press('v', 'Control+a');

  await person.panel('Swatches');
  await page.getByRole('button', { name: 'New Swatch', exact: true }).click();
  await page.getByRole('combobox', { name: 'Color Type' }).selectOption('global');
  await page.getByLabel('Swatch Name').fill('Brand');
  await person.answer('OK');
  await page.getByRole('option', { name: 'Brand (Global)' }).dblclick();
  await page.getByRole('dialog').last().getByLabel('Hexadecimal color').fill('0080ff');
  await person.answer('OK');
  // Only the swatch was edited, yet both rectangles have to change.
  await expect.poll(() => colorAt(380, 250)).toBe('0080ff');
  expect(await colorAt(380, 400)).toBe('0080ff');

  await person.press('Control+Shift+a', 'g');
  await person.drag(310, 250, 440, 250);
  // The gradient runs from x 310 to 440. At 305 it hasn't begun and is plain white, and at 446 it
  // is over and plain black. The other rectangle keeps the swatch.
  await expect.poll(() => colorAt(305, 290)).toBe('ffffff');
  expect([await colorAt(446, 290), await colorAt(380, 400)]).toEqual(['000000', '0080ff']);

  await person.press('\\');
  await person.drag(300, 520, 500, 520);
  await person.panel('Stroke');
  await page.getByLabel('Weight', { exact: true }).fill('10');
  await page.getByLabel('Dashed Line').check();
  await page.getByRole('button', { name: 'End arrowhead', exact: true }).click();
  await page.getByRole('option', { name: 'Wide Triangle' }).click();
  // The line ends at x 500, so black at 510 can only come from the arrowhead.
  await expect.poll(() => colorAt(510, 520)).toBe('000000');

  await person.press('Escape');
  // The disabled Undo entry below proves that these twelve presses leave nothing to take back.
  for (let step = 0; step < 12; step++) await person.press('Control+z');
  await expect.poll(() => colorAt(510, 520)).toBe('ffffff');
  expect([await colorAt(380, 250), await colorAt(380, 400)]).toEqual(empty);
  await page.getByRole('menubar').getByRole('menuitem', { name: 'Edit', exact: true }).click();
  expect(await page.getByRole('menuitem', { name: /^Undo/ }).isDisabled()).toBe(true);
});
