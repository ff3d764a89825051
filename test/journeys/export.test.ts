/*
 * Exports one drawing as PNG and as SVG and compares the two as the browser renders them, then
 * saves a selection in three sizes into the user's folder and looks for the files on the disk.
 */
import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { exportAs, likeness } from './deliver';
import { home, type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('a drawing leaves the program as files that look the same elsewhere', async () => {
  const { page, choose, press, answer } = person;
  // A locator is looked up anew at each use, so it can be made before any dialog is open.
  const dialog = page.getByRole('dialog').last();
  await page.getByRole('button', { name: /^Letter/ }).click();
  // Fill and stroke change places: the ellipse is black.
  await press('Shift+X', 'l');
  await person.drag(420, 150, 620, 300);
  await press('t');
  await person.click(450, 450);
  await page.keyboard.type('Low tide');
  await press('Escape');

  const png = await exportAs(person, 'png', 'Tide', ['Background', '#ffffff']);
  // As outlines the words need no font, so both pictures must match wherever they are shown.
  const svg = await exportAs(person, 'svg', 'Tide', ['Font', 'outlines']);
  expect(svg.toString()).not.toContain('<text');
  const difference = await likeness(page, ['png', png], ['svg+xml', svg]);
  expect(difference.unlike).toBeLessThan(0.001);
  // Two blank pictures would be alike as well, so some part must be dark.
  expect(difference.painted).toBeGreaterThan(0.05);

  // Into the folder of the user's files, where one can be picked.
  await press('Control+a');
  await choose('File', 'Export Selection...');
  await dialog.getByRole('button', { name: 'iOS' }).click();
  await dialog.getByLabel('Save as one ZIP file').uncheck();
  await dialog.getByLabel('Your files').check();
  await answer('Export Asset');
  await answer('Choose');
  await page.getByText('Saved 3 files to').waitFor();
  const folders = await readdir(home.folder, { recursive: true });
  expect(folders.filter(name => name.endsWith('.png')).map(name => basename(name))).toEqual([
    'Asset 1.png',
    'Asset 1@2x.png',
    'Asset 1@3x.png',
  ]);
});
