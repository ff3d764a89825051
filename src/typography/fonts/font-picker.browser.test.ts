/*
 * Runs the font picker in a real browser, with a simulated list of system fonts that arrives late.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp } from '../../../test/fixtures/open-app';
import { fontFamilyButton } from './font-family-button';

afterEach(() => {
  vi.unstubAllGlobals();
});

it('takes what is typed while the system still lists its fonts', async () => {
  const app = await openApp(() => {});
  // Replaced by the promise's resolve function once the picker asks for fonts, so the test decides
  // when they arrive.
  let list = (_: object[]) => {};
  vi.stubGlobal('queryLocalFonts', () => new Promise<object[]>(resolve => (list = resolve)));
  document.body.append(fontFamilyButton(app, { onPick() {} }).el);
  await userEvent.click(page.getByRole('button', { name: 'Font family' }));
  await userEvent.click(page.getByRole('button', { name: 'Show Local Fonts' }));
  // Goes to the focused element, so the click on the button must have returned the focus to the
  // search field.
  await userEvent.keyboard('Own');
  list([{ family: 'Own Sans', style: 'Regular' }]);
  await expect.element(page.getByRole('option')).toHaveTextContent('Own Sans');
  app.destroy();
});
