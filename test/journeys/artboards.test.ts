/*
 * Plays one session in the program's window: a template is opened, its artboards are renamed,
 * duplicated and rearranged, the units are changed, and the result is saved and reopened. The
 * final checks read the saved file, not the window.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';
import { contentOf, savedFile } from './pieces';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('a business card from a template becomes a stationery set', async () => {
  const { page, press, choose, answer } = person;
  await page.getByRole('button', { name: 'Templates' }).click();
  await page.getByRole('option', { name: /^Business Card/ }).dblclick();
  await person.shows('Untitled-1');

  await choose('Window', 'Artboards');
  const rows = page.getByRole('listbox', { name: 'Artboards' }).getByRole('option');
  await rows.first().click();
  await press('F2');
  await page.keyboard.type('Front');
  await press('Enter');
  // Shift keeps the first row selected, so both artboards are duplicated and two become four.
  await rows.nth(1).click({ modifiers: ['Shift'] });
  await page.getByRole('button', { name: 'Artboards panel menu' }).click();
  await page.getByRole('menuitem', { name: 'Duplicate Artboards' }).click();
  // Polls until the copies are listed, so that the rearranging covers all four.
  await expect.poll(() => rows.count()).toBe(4);

  await choose('Object', 'Artboards', 'Rearrange All Artboards...');
  await page.getByLabel('Arrange by Column').check();
  await answer('OK');
  await choose('File', 'Document Setup...');
  await page.getByRole('dialog').getByLabel('Units').selectOption('Millimeters');
  await answer('OK');
  await person.shows('Untitled-1*');
  await person.save('Stationery');
  await person.reopen('Stationery');

  const { artboards, units, children } = await contentOf(savedFile('Stationery'));
  // The order counts as well as the values: one column, each artboard 164 below the one before,
  // from 0 to 492.
  expect(artboards).toMatchObject([
    { name: 'Front', x: 0, y: 0 },
    { name: 'Artboard 2', x: 0, y: 164 },
    { name: 'Front copy', x: 0, y: 328 },
    { name: 'Artboard 2 copy', x: 0, y: 492 },
  ]);
  expect([units, children[0].children.length]).toEqual(['mm', 18]);
});
