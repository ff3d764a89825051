/*
 * Follows a drawing to the disk and back: saved, reopened and saved again, and in the second test
 * recovered after a crash. The window title tells the state, with a star for unsaved changes.
 */
import { readdir, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';
import { savedFile } from './pieces';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('a drawing is a file on the disk, and is found again after the program was closed', async () => {
  const { page, press, shows } = person;
  await press('Control+n');
  await page.getByRole('option', { name: /^A4/ }).click();
  await person.answer('Create');
  await shows('Untitled-1');
  await press('m');
  await person.drag(300, 200, 500, 400);
  await shows('Untitled-1*');

  await person.save('Sketch');
  const file = savedFile('Sketch');
  const { size } = await stat(file);
  await person.reopen('Sketch');
  await press('m');
  await person.drag(350, 450, 420, 520);
  await press('Control+s');
  await shows('Sketch.tessary');
  // The second rectangle must make the file larger than it was after the first save.
  await expect.poll(async () => (await stat(file)).size).toBeGreaterThan(size);
  // No half-written file may be left beside the drawing.
  expect((await readdir(dirname(file))).filter(name => name.includes('unfinished'))).toEqual([]);
});

it('closing asks about unsaved work, and a page that vanished gives it back', async () => {
  const { page } = person;
  await page.getByRole('button', { name: /^Letter/ }).click();
  await person.press('m');
  await person.drag(300, 200, 500, 400);
  await person.shows('Untitled-1*');
  await person.press('Control+w');
  await person.answer('Cancel');

  await person.crash();
  // `person` is replaced, so `afterEach` closes the new session and not the crashed one.
  person = await sitDown();
  await person.page.getByText('Tessary did not close normally.').waitFor();
  await person.answer('Recover');
  await person.shows('Untitled-1 [Recovered]*');
});
