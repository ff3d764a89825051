/*
 * Checks the system clipboard in both directions, with the page's own clipboard API standing in
 * for other programs. A rectangle goes out as SVG text and is pasted back, then foreign words are
 * pasted as an object and, at last, into another text. Copying and pasting take effect late, so
 * most checks poll.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('objects and words go out to other programs and come back in', async () => {
  const { page, press, picture } = person;
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.getByRole('button', { name: /^Letter/ }).click();
  const copied = () => page.evaluate(() => navigator.clipboard.readText());

  await press('m');
  await person.drag(450, 200, 600, 300);
  await press('Control+c');
  // The numbered comment marks the SVG as the program's own clip.
  await expect.poll(copied).toMatch(/<!--tessary-clip:\d+-->\n<svg [\s\S]*<rect /);
  const one = await picture();
  await press('Control+v');
  await expect.poll(picture).not.toBe(one);

  // Words from elsewhere are newer than the rectangle.
  await page.evaluate(() => navigator.clipboard.writeText('From a letter'));
  await press('Control+v');
  await page.getByText('Point Type').waitFor();
  // Copied as an object, they are a drawing to programs that draw, and words to all others and in another text.
  await press('Control+c');
  const kinds = () =>
    page.evaluate(async () => (await navigator.clipboard.read()).flatMap(({ types }) => [...types]));
  await expect.poll(kinds).toContain('image/svg+xml');
  expect(await copied()).toBe('From a letter');
  const before = await picture();
  await press('t');
  await person.click(450, 600);
  await press('Control+v', 'Control+a', 'Control+c');
  // An exact match: copied from within a text, the words come without any SVG around them.
  await expect.poll(copied).toBe('From a letter');
  await press('Escape');
  await expect.poll(picture).not.toBe(before);
});
