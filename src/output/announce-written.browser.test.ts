/*
 * Checks in a browser that rendering a PDF tells the user which letters it can't write as
 * outlines.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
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
  app.destroy();
});

test('letters become pictures with a word', async () => {
  app.addDocument(drawing(words('Shalom שלום 😀', 10, 40)));
  await renderPdf(app, app.editor!, { rects: [{ x: 0, y: 0, w: 200, h: 60 }] }, {});
  const notice = page.getByText('No font here has outlines for');
  // The four Hebrew letters are named, separated by spaces, while the Latin ones and the emoji
  // aren't part of the list.
  await expect.element(notice).toHaveTextContent(/for ש ל ו ם; these characters become pictures\./);
});
