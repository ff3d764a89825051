import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, inject, it } from 'vitest';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

const press = (name: string) =>
  person.page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click();
const title = (text: string | RegExp) =>
  person.page.waitForFunction(
    pattern => new RegExp(pattern).test(document.title),
    typeof text === 'string' ? `^${text}$` : text.source,
  );

it('a drawing is a file on the disk, and is found again after the program was closed', async () => {
  const { page } = person;
  await person.press('Control+n');
  await page.getByRole('option', { name: /^A4/ }).click();
  await press('Create');
  await title('Untitled-1 - Tessary');
  await person.press('m');
  await person.drag(300, 200, 500, 400);
  await title(/^Untitled-1\* - /);

  await person.press('Control+s');
  await page.getByLabel('File name').fill('Poster');
  await press('Save');
  await title('Poster.tessary - Tessary');
  const file = join(inject('folder'), 'Documents/Tessary/Poster.tessary');
  const { size } = await stat(file);

  await page.reload();
  await page
    .getByRole('listitem')
    .filter({ hasText: 'Poster.tessary' })
    .last()
    .getByRole('button')
    .first()
    .click();
  await title('Poster.tessary - Tessary');
  await person.press('v', 'Control+a', 'Control+d', 'Control+s');
  await title('Poster.tessary - Tessary');
  await expect.poll(async () => (await stat(file)).size).toBeGreaterThan(size);
  expect(await readdir(join(inject('folder'), 'AppData/.unfinished'))).toEqual([]);
});

it('closing asks about unsaved work, and a page that vanished gives it back', async () => {
  const { page } = person;
  await page.getByRole('button', { name: /^Letter/ }).click();
  await title(/ - Tessary$/);
  await person.press('m');
  await person.drag(300, 200, 500, 400);
  await title(/\* - Tessary$/);
  await person.press('Control+w');
  await press('Cancel');

  await person.crash();
  person = await sitDown();
  await person.page.getByText('Tessary did not close normally.').waitFor();
  await press('Recover');
  await title(/\[Recovered\]\* - Tessary$/);
});
