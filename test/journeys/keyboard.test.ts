/*
 * Builds a flag with the keyboard alone and checks the saved file. A fresh person sits down before
 * the test and leaves after it; the helpers act through that shared variable. Tab leads to
 * controls by their visible name, tool keys open dialogs for exact sizes, and the saved content is
 * compared at the end.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';
import { contentOf, savedFile } from './pieces';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

/** Presses Tab until a control has the focus. */
async function tabTo(name: string): Promise<void> {
  const { page, press } = person;
  // Runs inside the browser, so the wanted name has to be handed over as an argument. An aria
  // label wins over the text content.
  const isThere = (label: string) => {
    const at = document.activeElement as HTMLElement;
    return (at.ariaLabel ?? at.textContent)?.trim() === label;
  };
  // Looks before pressing, so a control that already has the focus costs no Tab. A hundred presses
  // are the limit, which keeps a missing control from looping forever.
  for (let i = 0; i < 100 && !(await page.evaluate(isThere, name)); i++) await press('Tab');
  expect(await page.evaluate(isThere, name), `a way to ${name}`).toBe(true);
}

it('a flag is drawn, painted, copied and saved without a pointer', async () => {
  const { page, press } = person;
  const type = (text: string) => page.keyboard.type(text);
  const drawExactly = async (tool: string) => {
    await press(tool, 'Enter');
    await page.getByRole('dialog').waitFor();
  };
  const paint = async (color: string) => {
    await press('F6');
    await tabTo('Hexadecimal color');
    await type(color);
    await press('Enter', 'Escape', 'Escape');
  };
  await tabTo('New file');
  await press('Enter');
  await page.getByRole('dialog').waitFor();
  await tabTo('Width');
  await type('11');
  await press('Enter');
  await page.getByRole('application').waitFor();

  await drawExactly('m');
  await type('6');
  await press('Tab');
  await type('4');
  await press('Enter');
  await paint('2b6cb0');
  await drawExactly('l');
  await type('2');
  await press('Tab');
  await type('2');
  await press('Enter');
  await paint('ffd54a');
  await press('Control+a', 'Control+g', 'Alt+Shift+ArrowDown');
  await press('t', 'Enter');
  await type('Sunny side');
  await press('Escape');
  await person.save('Flag');
  // Sizes are typed in inches and saved in points: 6 by 4 becomes 432 by 288, and the page width
  // of 11 puts the center at 396. The copy made with the arrow key lies 10 lower, hence 406.
  const flag = (y: number) => ({
    type: 'group',
    children: [
      { fill: { color: '#2b6cb0' }, shape: { kind: 'rect', cx: 396, cy: y, w: 432, h: 288 } },
      { fill: { color: '#ffd54a' }, shape: { kind: 'ellipse', cx: 396, cy: y, w: 144, h: 144 } },
    ],
  });
  expect(await contentOf(savedFile('Flag'))).toMatchObject({
    children: [{ children: [flag(396), flag(406), { type: 'text', text: 'Sunny side' }] }],
  });
});
