/*
 * Builds a two-sided name tag, fills it from a table of people and hands it on as a package.
 * Photos and table are first put where the client finds them, then the front gets a portrait and
 * two lines, the back a graph, and each is bound to a column. The export has to give one file per
 * person. At the end the package is unpacked, the original photos are removed, and the document
 * must still show the second person.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, takeSeat } from './artist';
import { photo, pick, receive } from './client-files';
import { archiveAfter, unpacked } from './deliver';
import { colorAt, savedFile } from './pieces';

/**
 * Semicolons part the columns. The last field is quoted because it holds a small table of its own,
 * with tabs and line breaks, so each person takes up three lines.
 */
const TABLE = `Name;Role;@Portrait;%Talks
Anna Müller;Press;anna.jpg;"	Talks
Mon	2
Tue	5"
Børge Dahl;Speaker;boerge.jpg;"	Talks
Mon	1
Tue	7"
`;
const FOLDER = dirname(savedFile('Tags'));

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it('name tags are filled from a table, front and back, and a colleague goes on with them', async () => {
  const { page, press, choose, answer, click, seen } = hand;
  const panel = (name: string) => page.getByRole('dialog', { name, exact: true });
  const colors = { 'anna.jpg': '#b03030', 'boerge.jpg': '#3050b0' };
  // Each photo is one plain color over its whole 60 by 80 area, which lets a single pixel tell at
  // the end whose portrait is shown.
  for (const [name, color] of Object.entries(colors))
    await receive(name, await photo(page, [60, 80], { [color]: '0,0 60,0 60,80 0,80' }));
  await receive('tags.csv', TABLE);

  await hand.startForWeb('Tags', { Width: '300', Height: '200', Artboards: '2' });
  await hand.look(100, '150,100');
  await choose('File', 'Place...');
  await pick(page, 'anna.jpg');
  await page.getByText('60 × 80 px').waitFor();
  await hand.set({ X: '50', Y: '100' });
  for (const [line, y] of [
    ['Name', 80],
    ['Role', 120],
  ] as const) {
    await press('Control+Shift+a', 't');
    await click(...seen([110, y]));
    await page.keyboard.type(line);
    await press('Escape');
  }

  // What is done to one line is done to the other by an action.
  await hand.panel('Actions');
  await panel('Actions').getByRole('button', { name: 'Create New Action' }).click();
  await answer('Record');
  // Recorded on the Role line, which was typed last and is still selected. The action is then
  // played on the Name line.
  await hand.fill('204080');
  await panel('Actions').getByRole('button', { name: 'Stop Recording' }).click();
  await press('v');
  await click(...seen([114, 76]));
  await panel('Actions').getByRole('button', { name: 'Play Selection' }).click();
  await expect
    .poll(() => page.getByRole('button', { name: 'Fill color' }).first().innerHTML())
    .toContain('rgb(32, 64, 128)');
  await hand.panel('Actions');
  await hand.save('Tags');

  await hand.panel('Variables');
  const run = async (entry: string) => {
    await panel('Variables').getByRole('button', { name: 'Variables panel menu' }).click();
    await page.getByRole('menuitem', { name: entry, exact: true }).click();
  };
  // Starts waiting before the menu entry is clicked, since the event could otherwise pass
  // unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await run('Import Data Sets (CSV)...');
  await (await chooser).setFiles(join(FOLDER, 'tags.csv'));
  const bind = async (variable: string, kind: string, at: readonly [number, number]) => {
    await panel('Variables').getByRole('option', { name: variable }).click();
    // Clicking the object comes after choosing the variable, because the button ties the two
    // selections together.
    await click(...seen(at));
    await panel('Variables')
      .getByRole('button', { name: `Make ${kind} Dynamic` })
      .click();
  };
  await bind('Name', 'Text', [114, 76]);
  await bind('Role', 'Text', [114, 116]);
  await bind('Portrait', 'Linked File', [50, 100]);
  await hand.panel('Variables');

  await page.getByRole('button', { name: 'Next artboard' }).click();
  // The second artboard begins at 320, after 300 of width and a gap of 20, so its middle is at
  // 470.
  await hand.look(100, '470,100');
  await hand.pull('j', '350,20 500,160');
  await page.getByRole('dialog').last().getByRole('button', { name: 'Close', exact: true }).click();
  await hand.panel('Variables');
  await panel('Variables').getByRole('option', { name: 'Talks' }).click();
  await run('Make Graph Data Dynamic');
  await hand.save('Tags');

  await run('Export Each Data Set...');
  await page.getByLabel('Format').selectOption('pdf');
  const tags = await archiveAfter(page, () => answer('OK'));
  expect([...tags.keys()]).toEqual(['Data Set 1.pdf', 'Data Set 2.pdf']);
  // Two pages per person, front and back. The word boundary keeps the page tree, which is of type
  // Pages, out of the count.
  for (const tag of tags.values()) expect(tag.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(2);

  await choose('File', 'Package...');
  await answer('Package');
  await answer('Save');
  await page.getByText('Saved Tags Folder.zip').waitFor();
  for (const [path, file] of unpacked(await readFile(join(FOLDER, 'Tags Folder.zip')))) {
    // Files of the package may lie in subfolders, which have to exist before writing.
    await mkdir(dirname(join(FOLDER, path)), { recursive: true });
    await writeFile(join(FOLDER, path), file);
  }
  // The colleague has nothing but the package.
  for (const name of Object.keys(colors)) await rm(join(FOLDER, name));
  await choose('File', 'Close All');
  await press('Control+o');
  await pick(page, 'Tags Folder');
  await pick(page, 'Tags.tessary');
  await hand.shows('Tags.tessary');
  await hand.look(100, '150,100');
  await panel('Variables').getByRole('button', { name: 'Next Data Set' }).click();
  await panel('Variables').getByText('Børge Dahl').waitFor();
  // The blue photo is 48, 80, 176. The pattern allows some drift, 40 to 49, 70 to 89 and 160 to
  // 179, but not the red of the other portrait.
  await expect.poll(() => colorAt(hand, [50, 100])).toMatch(/^4\d,(7|8)\d,1[67]\d$/);
});
