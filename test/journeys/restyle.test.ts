/*
 * Opens a large generated SVG map, replaces its missing font, removes leftovers, recolors the
 * houses and corrects the spelling, then exports it. The export is held against the same map with
 * the same changes made by plain text replacement, first by its texts and then by its looks. That
 * works only as long as `townMap` gives the same map at each call.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { exportAs, likeness } from './deliver';
import { home, type Person, sitDown } from './person';
import { townMap } from './town-map';

let person: Person;

beforeEach(async () => {
  const documents = join(home.folder, 'Documents/Tessary');
  // `leave` removes this folder, so it may have to be made again. The map is put there before the
  // program starts.
  await mkdir(documents, { recursive: true });
  await writeFile(join(documents, 'Town.svg'), townMap());
  person = await sitDown();
});
afterEach(() => person.leave());

it("somebody else's map of 10,000 paths is cleaned up, restyled, mended and sent back", async () => {
  const { page, choose, press, answer } = person;
  await press('Control+o');
  await page.getByRole('dialog').getByText('Town.svg').click();
  await press('Enter');
  await person.shows('Town.svg');

  await choose('Type', 'Resolve Missing Fonts...');
  await page.getByLabel('Replacement for Harbour Sans Regular').selectOption('Open Sans');
  await answer('Replace Fonts');
  await choose('Object', 'Path', 'Clean Up...');
  await answer('OK');
  await page.getByText('Deleted 300 objects.').waitFor();

  // One house, then all that look like it.
  await press('a');
  await person.click(153, 190);
  await choose('Select', 'Same', 'Appearance');
  await page.getByRole('button', { name: 'Fill color', exact: true }).first().click();
  const popover = page.locator('.popover');
  await popover.getByLabel(/hex value$/).fill('4a5a8c');
  await press('Enter', 'Escape');
  // The next shortcut is meant for the document, so the popover has to be closed first.
  await popover.waitFor({ state: 'detached' });

  await press('Control+i');
  const dialog = page.getByRole('dialog', { name: 'Check Spelling' });
  for (const [word, choice] of [
    ['Harbour', 'Ignore All'],
    ['Chruch', 'Change All'],
    ['Libary', 'Change All'],
    ['Wellcome', 'Change All'],
    ['avaliable', 'Change All'],
  ]) {
    // Waiting for each word keeps an answer from going to the word before it. The list therefore
    // has to follow the order in which the dialog asks.
    await dialog.getByText(`Not in the dictionary: “${word}”`).waitFor();
    await answer(choice);
  }
  await dialog.getByText('Spelling check complete. 22 changes made.').waitFor();
  await answer('Done');

  const sent = await exportAs(person, 'svg', 'Town');
  // A first letter stands in an element of its own, so “Chruch” is found as `>hruch ` without its
  // C. `replace` changes the first match alone, `replaceAll` each one.
  const meant = townMap()
    .replace('fill: #d8b18a', 'fill: #4a5a8c')
    .replaceAll("HarbourSans-Regular, 'Harbour Sans'", "'Open Sans', sans-serif")
    .replaceAll('>hruch ', '>hurch ')
    .replaceAll('>ibary ', '>ibrary ')
    .replace('Wellcome', 'Welcome')
    .replace('avaliable', 'available');
  // What was left behind is gone.
  expect(sent.toString().match(/<(path|rect|line|circle) /g)).toHaveLength(9502);
  // Compares the words line by line, whatever elements they are split into.
  expect(texts(sent.toString())).toEqual(texts(meant));
  const difference = await likeness(page, ['svg+xml', sent], ['svg+xml', Buffer.from(meant)]);
  // Two blank pictures would be alike as well, so enough has to be painted before the likeness
  // means anything.
  expect(difference.painted).toBeGreaterThan(0.1);
  // Neither picture has the fonts, and only what the program writes says how wide each line is.
  expect(difference.unlike).toBeLessThan(0.005);
});

/** Lines may be parted by a blank or by their places alone. */
const texts = (svg: string) =>
  svg.match(/<text.*<\/text>/g)!.map(text =>
    text
      .replace(/<\/tspan>\s*/g, ' ')
      .replace(/<\/?(text|tspan)[^>]*>/g, '')
      .trim(),
  );
