import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { words } from '../../test/documents/parts';
import { drawing } from '../../test/fixtures/drawing';
import { openApp } from '../../test/fixtures/open-app';
import { installIO } from '../io/install';
import type { App } from '../shell/app/app';
import { renderPdf } from './pdf/render-pdf';

let app: App;

beforeEach(async () => {
  app = await openApp(installIO);
});
afterEach(() => {
  vi.unstubAllGlobals();
  app.destroy();
});

test('letters become pictures with a word, and with the way out', async () => {
  vi.stubGlobal('queryLocalFonts', async () => [{ family: 'Own Sans', style: 'Regular' }]);
  app.addDocument(drawing(words('Shalom שלום 😀', 10, 40)));
  const write = () => renderPdf(app, app.editor!, { rects: [{ x: 0, y: 0, w: 200, h: 60 }] }, {});
  await write();
  const notice = page.getByText('No font here has outlines for');
  await expect.element(notice).toHaveTextContent(/for ש ל ו ם; these characters become pictures\./);
  await userEvent.click(page.getByRole('button', { name: 'Show Local Fonts' }));
  await expect.element(page.getByText('Export again to have this text in them.')).toBeVisible();
  await write();
  await expect.element(page.getByText('choose a font for them that is made for their script')).toBeVisible();
});
