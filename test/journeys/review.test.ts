/*
 * Drives the program in real browser pages to check that a drawing can be shared, once for review
 * and once for editing. The owner's page comes from sitDown before each test, and the other person
 * gets a browser context of their own, joined by nothing but the link read from the dialog. Steps
 * alternate between the two pages, and each waits for text that the other side's action brings
 * about, so their order can't be changed freely.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Person, sitDown } from './person';

/**
 * hasTouch is required: without it Playwright refuses tap() and touchscreen.tap().
 */
const PHONE = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };

let owner: Person;

beforeEach(async () => {
  owner = await sitDown();
});
afterEach(() => owner.leave());

it('a client opens a link on a phone, pins a comment, is answered and sees it leave the list', async () => {
  const { page, choose, answer, press, drag } = owner;
  await page.getByRole('button', { name: /^Letter/ }).click();
  await press('m');
  await drag(300, 200, 500, 400);
  await choose('File', 'Share for Review');
  await answer('Share');
  const link = await page.getByLabel('Review link').inputValue();
  await answer('Done');

  // A new context shares no cookies or storage with the owner's, so the phone arrives as a
  // stranger who has to give a name.
  const phone = await (await page.context().browser()!.newContext(PHONE)).newPage();
  await phone.goto(link);
  await phone.getByLabel('Your name').fill('Maria Client');
  await phone.getByRole('button', { name: 'Open Drawing' }).tap();
  await phone.getByText('Reviewing').waitFor();
  expect(phone.url()).not.toContain('invite');
  await phone.getByRole('button', { name: 'Comment', exact: true }).tap();
  const canvas = (await phone.getByRole('application').boundingBox())!;
  // touchscreen.tap counts from the corner of the viewport, so the canvas's own offset is added to
  // half its size.
  await phone.touchscreen.tap(canvas.x + canvas.width / 2, canvas.y + canvas.height / 2);
  await phone.getByLabel('New comment').last().fill('Can this be green?');
  // Looked up inside the composer, because the button that started the comment has the same name.
  await phone.locator('.comment-composer').getByRole('button', { name: 'Comment', exact: true }).tap();

  await choose('Window', 'Comments');
  await page.getByRole('button', { name: /^Comment 1/ }).click();
  await page.getByLabel('Reply to comment 1').fill('It is now.');
  await page.getByRole('button', { name: 'Reply', exact: true }).click();
  await phone.getByText('It is now.').waitFor();
  await page.getByRole('button', { name: 'Resolve', exact: true }).click();
  // Detached means gone from the page, not merely hidden.
  await phone.getByRole('button', { name: /^Comment 1/ }).waitFor({ state: 'detached' });

  // A version for somebody else is a copy, and doesn't replace what she sees.
  await owner.save('Leaflet');
  await choose('File', 'Save As');
  await answer('Save');
  await page.getByText('Saved a copy as').waitFor();

  // Known by now, she comes in without a name, until the link is withdrawn.
  await phone.reload();
  await phone.getByText('Reviewing').waitFor();
  await choose('File', 'Invite to Edit');
  await page.getByText('Maria Client').last().waitFor();
  await page.getByRole('button', { name: 'Withdraw' }).click();
  await phone.getByText('This tab is now your own unsaved copy.').waitFor();
  await answer('Done');
});

it('two people draw on one document, one of them without a line for a while', async () => {
  const { page, choose, answer, press, drag } = owner;
  await page.getByRole('button', { name: /^Letter/ }).click();
  await press('m');
  await drag(250, 200, 350, 300);
  await choose('File', 'Invite to Edit');
  await answer('Share');
  await page.getByRole('button', { name: 'Copy Invitation Link' }).click();
  const field = page.getByLabel('Invitation link');
  // The link is polled for and read afterwards, since the field may not hold it as soon as the
  // button is clicked.
  await expect.poll(() => field.inputValue()).toContain('invite');
  const link = await field.inputValue();
  await answer('Done');

  const there = await page
    .context()
    .browser()!
    .newContext({ viewport: { width: 1440, height: 900 } });
  const colleague = await there.newPage();
  await colleague.goto(link);
  await colleague.getByLabel('Your name').fill('Ben');
  await colleague.getByRole('button', { name: 'Open Drawing' }).click();
  const canvas = (await colleague.getByRole('application').boundingBox())!;
  // Cuts off the colleague's whole context, while the owner stays connected.
  await there.setOffline(true);
  await colleague.keyboard.press('l');
  await colleague.mouse.move(canvas.x + 400, canvas.y + 400);
  await colleague.mouse.down();
  await colleague.mouse.move(canvas.x + 500, canvas.y + 500, { steps: 4 });
  await colleague.mouse.up();
  await colleague.getByText('Offline: changes kept on this device').waitFor();
  // Drawn while the colleague is offline, so each side now has a shape that the other lacks: one
  // from before the invitation, one of the colleague's and this one make three.
  await drag(450, 200, 550, 300);
  await there.setOffline(false);

  // Both end with all three, whoever drew them.
  for (const window of [page, colleague]) {
    await window.getByRole('menubar').getByRole('menuitem', { name: 'Window', exact: true }).click();
    await window.getByRole('menuitemcheckbox', { name: 'Document Info' }).click();
    const report = window.locator('.document-info-report');
    await expect.poll(() => report.innerText(), { timeout: 30_000 }).toMatch(/Paths\s+3\b/);
  }
});
