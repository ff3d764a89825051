/*
 * Drives the preset manager in a real browser through its commands, clicks and keys. Every test
 * starts with a newly opened app that is destroyed afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp } from '../../../test/fixtures/open-app';
import type { App } from '../../shell/app/app';
import { installOutputPresets } from './install';

let app: App;

beforeEach(async () => {
  app = await openApp(installOutputPresets);
});
afterEach(() => app.destroy());

const option = (name: string) => page.getByRole('option', { name });

test('presets are deleted for good only with OK', async () => {
  app.prefs.set('printPresets', { Mine: { copies: 3 }, Other: {} } as never);
  // Cancel goes first because it must leave both presets stored, so that the OK round starts from
  // the same list.
  for (const [button, left] of [
    ['Cancel', ['Mine', 'Other']],
    ['OK', ['Other']],
  ] as const) {
    const closed = app.commands.run('edit.printPresets');
    await option('Mine').click();
    await expect.element(page.getByText('3, collated')).toBeVisible();
    // The click above also focused the option, so the key reaches the handler on the list.
    await userEvent.keyboard('{Delete}');
    await expect.element(option('Mine')).not.toBeInTheDocument();
    await page.getByRole('button', { name: button }).click();
    await closed;
    await vi.waitFor(() => expect(Object.keys(app.prefs.get('printPresets')!)).toEqual(left));
  }
});

test('built-in presets can be looked at and not changed', async () => {
  void app.commands.run('edit.pdfPresets');
  await option('PDF/X-4').click();
  await expect.element(page.getByText('Included (ICC-based colors)')).toBeVisible();
  // Export is disabled too, since this user has no presets to write.
  for (const name of ['Edit…', 'Delete', 'Export…'])
    await expect.element(page.getByRole('button', { name })).toBeDisabled();
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(option('PDF/X-1a:2001')).toHaveFocus();
});
