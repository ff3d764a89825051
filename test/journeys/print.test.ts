/*
 * Draws a rectangle in a dark window, prints it as separations and looks at the page as print
 * media see it. The PDF must then have one sheet for each of the four plates.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('what the Print dialog shows is on paper, and the paper is white also in a dark window', async () => {
  const { page, press, answer } = person;
  await page.emulateMedia({ colorScheme: 'dark' });
  await press('Control+n');
  // In a document for print, black lines are on the black plate alone.
  await page.getByText('Advanced Options').click();
  await page.getByLabel('Color Mode').selectOption('RGB');
  await answer('Create');
  // Until the dialog is gone, the next key could go to it instead of the canvas.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await press('m');
  await person.drag(300, 200, 450, 300);
  // No browser without a window has a dialog of its own.
  await page.evaluate(() => {
    window.print = () => document.body.classList.add('asked-to-print');
  });
  await press('Control+p');
  await page.getByLabel('Print preset').selectOption('Separations Proof');
  await page.getByText('1 of 4 · Cyan').waitFor();
  await answer('Print');
  // The class stands for the call of `window.print`; measuring earlier could miss the sheets.
  await page.locator('.asked-to-print').waitFor({ state: 'attached' });

  // The dark scheme stays emulated, so a light result comes from the page's own print styles.
  await page.emulateMedia({ media: 'print' });
  const paper = await page.evaluate(() => {
    const { colorScheme, backgroundColor } = getComputedStyle(document.documentElement);
    return { colorScheme, backgroundColor, window: document.getElementById('app')!.checkVisibility() };
  });
  expect(paper).toEqual({ colorScheme: 'light', backgroundColor: 'rgba(0, 0, 0, 0)', window: false });
  const pdf = await page.pdf({ preferCSSPageSize: true });
  // Latin-1 turns each byte into one character, so binary parts do no harm. 612 by 792 points are
  // 8.5 by 11 inches.
  const sizes = pdf.toString('latin1').match(/\/MediaBox \[[^\]]+/g);
  expect(sizes).toEqual(Array(4).fill('/MediaBox [0 0 612 792'));
});
