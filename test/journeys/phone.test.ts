/*
 * Plays one journey by touch on a phone: two shapes and a line of type are drawn and filled, then
 * undone, redone, saved and opened again. Canvas pictures taken along the way are compared with
 * the one of the finished drawing. `beforeEach` puts a fresh browser into `person`, which the
 * helpers read at each call, so they work only inside a test.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { points } from './artist';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown('phone');
});
afterEach(() => person.leave());

const tap = (name: string) => person.page.getByRole('button', { name, exact: true }).tap();

/** Paints what was drawn last with a swatch, from the sheet that holds the panels. */
async function fill(swatch: string): Promise<void> {
  const { page } = person;
  await tap('Panels');
  await tap('Fill color');
  await page.getByRole('option', { name: swatch, exact: true }).tap();
  // A tap beside the swatches closes them.
  await page.locator('.topbar').tap({ position: { x: 165, y: 26 } });
  await tap('Close panels');
}

it('a postcard is drawn by finger, undone and found again', async () => {
  const { page, choose, drag, click, picture } = person;
  await page.getByRole('button', { name: /^Letter/ }).tap();
  await tap('Rectangle Tool');
  await drag(48, 137, 324, 494);
  await fill('Sunset');
  await choose('Select', 'Deselect');

  await tap('Pen Tool');
  // The eighth point repeats the first, 48,494, so the last tap lands where the path began.
  for (const [x, y] of points('48,494 48,420 110,370 180,430 240,390 324,440 324,494 48,494'))
    await click(x, y);
  await fill('Navy');
  await tap('Type Tool');
  await click(66, 200);
  await page.keyboard.type('Wish you were here');
  await tap('Selection Tool');
  await choose('Type', 'Size', '48 pt');
  await fill('White');

  const drawn = await picture();
  await choose('Edit', 'Undo');
  // The picture is taken again until it differs, since one look could still catch the canvas
  // before the undo.
  await expect.poll(picture).not.toBe(drawn);
  await choose('Edit', 'Redo');
  await expect.poll(picture).toBe(drawn);
  await choose('File', 'Save');
  await page.getByLabel('File name').fill('Postcard');
  await person.answer('Save');
  await person.shows('Postcard.tessary');
  await person.reopen('Postcard');
  // Pictures are compared as whole strings, so the reopened document must also stand at the same
  // size and place.
  await expect.poll(picture).toBe(drawn);
});
