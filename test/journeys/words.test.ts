/*
 * Sets text by keyboard and clipboard and follows it through outlining, undo, saving and
 * reopening, then corrects a misspelling in the dialog. The first test works by pictures: each
 * step is compared with one taken earlier, so the moments at which they are taken matter.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('a headline and a paragraph are set, outlined, undone, saved and found again', async () => {
  const { page, press, picture } = person;
  // Without this grant the browser may refuse the page's clipboard call below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.getByRole('button', { name: /^Letter/ }).click();
  const empty = await picture();

  // All by keyboard: a headline in the middle of the page, large, bold and centered.
  await press('t', 'Enter');
  await page.keyboard.type('Spring "Sale"');
  // The size shortcut is pressed four times, on the text that Control+a has selected.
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
  // Taken after the frame is dragged out but before pasting, so that the poll below reacts to the
  // words.
  const headline = await picture();
  await press('Control+v');
  await expect.poll(picture).not.toBe(headline);
  await press('Control+Shift+j', 'Escape');
  await person.click(50, 50);
  // The reference for the rest of the test: undoing and reopening must both lead back to exactly
  // this picture.
  const typed = await picture();
  expect(typed).not.toBe(empty);

  await press('Control+a', 'Control+Shift+o');
  await expect.poll(picture).not.toBe(typed);
  await press('Control+z');
  await expect.poll(picture).toBe(typed);

  await person.save('Words');
  await person.reopen('Words');
  await expect.poll(picture).toBe(typed);
});

it('a typing error is found by the dictionary that comes with the program, and mended', async () => {
  const { page, press } = person;
  await page.getByRole('button', { name: /^Letter/ }).click();
  await press('t', 'Enter');
  await page.keyboard.type('Teh spring sale');
  await press('Control+i');
  const dialog = page.getByRole('dialog', { name: 'Check Spelling' });
  await dialog.getByText('Not in the dictionary: “Teh”').waitFor();
  // Exact, or a longer suggestion that contains "The" would do as well.
  await dialog.getByRole('option', { name: 'The', exact: true }).waitFor();
  // Enter accepts the suggestion, which the count of one change confirms; the second Enter closes
  // the dialog.
  await press('Enter');
  await dialog.getByText('Spelling check complete. 1 change made.').waitFor();
  await press('Enter');
  await dialog.waitFor({ state: 'hidden' });
});
