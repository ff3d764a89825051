import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

/** What the canvas shows of the artwork, once it has come to rest. */
async function picture(): Promise<string> {
  const look = () =>
    person.page.evaluate(() => document.querySelector<HTMLCanvasElement>('.canvas-art')!.toDataURL());
  let last = '';
  await expect
    .poll(
      async () => {
        const before = last;
        last = await look();
        return last === before;
      },
      { interval: 300 },
    )
    .toBe(true);
  return last;
}

it('a headline and a paragraph are set, outlined, undone, saved and found again', async () => {
  const { page, press } = person;
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.getByRole('button', { name: /^Letter/ }).click();
  const empty = await picture();

  // All by keyboard: a headline in the middle of the page, large, bold and centred.
  await press('t', 'Enter');
  await page.keyboard.type('Spring "Sale"');
  await press(
    'Control+a',
    ...Array(4).fill('Alt+Control+Shift+Period'),
    'Control+Shift+b',
    'Control+Shift+c',
  );
  await press('Escape');

  // A paragraph whose words come from elsewhere.
  await page.evaluate(() =>
    navigator.clipboard.writeText(
      'The compositor stands before his case and sets one letter after the other.',
    ),
  );
  await press('t');
  await person.drag(420, 120, 600, 220);
  await press('Control+v', 'Control+Shift+j', 'Escape');
  await person.click(50, 50);
  const typed = await picture();
  expect(typed).not.toBe(empty);

  await press('Control+a', 'Control+Shift+o');
  await expect.poll(picture).not.toBe(typed);
  await press('Control+z');
  expect(await picture()).toBe(typed);

  await press('Control+s');
  await page.getByLabel('File name').fill('Words');
  await page.getByRole('dialog').last().getByRole('button', { name: 'Save', exact: true }).click();
  await page.waitForFunction(() => document.title === 'Words.tessary - Tessary');
  await page.reload();
  const file = page.getByRole('listitem').filter({ hasText: 'Words.tessary' }).last();
  await file.getByRole('button').first().click();
  await page.waitForFunction(() => document.title === 'Words.tessary - Tessary');
  expect(await picture()).toBe(typed);
});
