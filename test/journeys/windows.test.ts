/*
 * Checks what happens when one document is open twice: in two windows within a page, where edits
 * must appear in both, and in two browser windows, where a save must not overwrite the other's.
 * The first test compares the pixels of the canvases, the second reads the saved files. Both start
 * from the new square document made before each test.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';
import { contentOf, savedFile } from './pieces';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
  await person.page.getByRole('button', { name: /^Square/ }).click();
});
afterEach(() => person.leave());

it('two windows onto one document show the same edits', async () => {
  const { page, choose, press, drag } = person;
  /** What each window shows. */
  const pictures = () =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLCanvasElement>('.canvas-art')].map(canvas => canvas.toDataURL()),
    );
  await choose('Window', 'New Window');
  await choose('Window', 'Arrange', 'Tile');
  await expect.poll(async () => new Set(await pictures()).size).toBe(1);
  // The blank picture is the measure for both later checks: two canvases differ from it after
  // drawing, and exactly two equal it after undoing.
  const [empty] = await pictures();
  await press('m');
  await drag(150, 300, 350, 500);
  await expect.poll(async () => (await pictures()).filter(picture => picture !== empty).length).toBe(2);
  await press('Control+z');
  await expect.poll(pictures).toEqual([empty, empty]);
});

it('a file that another browser window has changed is not replaced unasked', async () => {
  const { press, drag, save, answer, page } = person;
  await save('Shared');
  const other = await person.openWindow();
  await other.reopen('Shared');
  await other.press('m');
  await other.drag(300, 300, 400, 400);
  await other.save('Shared');

  await page.bringToFront();
  // An ellipse here and a rectangle there, so each file tells whose work it holds.
  await press('l');
  await drag(300, 300, 400, 400);
  await press('Control+s');
  await page.getByText('was changed in another window or program').waitFor();
  await answer('Save As...');
  await page.getByLabel('File name').fill('Mine');
  await answer('Save');
  await person.shows('Mine.tessary');
  const shapes = async (name: string) => (await contentOf(savedFile(name))).children[0].children;
  // An array must match in length too, so this also rules out a second shape.
  expect(await shapes('Shared')).toMatchObject([{ shape: { kind: 'rect' } }]);
  expect(await shapes('Mine')).toMatchObject([{ shape: { kind: 'ellipse' } }]);
});
