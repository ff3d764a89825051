/*
 * Serves `dist/page` over plain http from a small server of its own and opens it under a host name
 * that the browser doesn't count as secure. A rectangle is drawn and saved, its copy is caught in
 * a paste event, and the page is loaded anew to find the document again.
 */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';
import { chromium } from 'playwright';
import { expect, it } from 'vitest';
import { launchOptions } from '../fixtures/launch';

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
};

/** The built page alone, as a school's web server has it. */
async function servePage() {
  const server = createServer(async ({ url = '/' }, response) => {
    // Only the path counts, without its query, and a folder stands for its index: `/a/?b=1`
    // becomes `/a/index.html`. The host merely completes the relative address.
    const path = new URL(url, 'http://school').pathname.replace(/\/$/, '/index.html');
    // A file that can't be read becomes null, which gives a 404 with an empty body instead of a
    // rejected handler.
    const file = await readFile(join('dist/page', path)).catch(() => null);
    response.writeHead(file ? 200 : 404, {
      'Content-Type': TYPES[extname(path)] ?? 'application/octet-stream',
    });
    response.end(file);
  });
  // Port 0 lets the system pick a free one, so the port is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return { server, port: (server.address() as AddressInfo).port };
}

it('without https, drawings are kept and copies reach other programs', async () => {
  const { server, port } = await servePage();
  // Under a name of its own, browsers keep from such a page what they give to this machine's.
  const args = [...launchOptions.args, '--host-resolver-rules=MAP draw.school 127.0.0.1'];
  const browser = await chromium.launch({ ...launchOptions, args });
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    page.setDefaultTimeout(10_000);
    const open = async () => {
      await page.goto(`http://draw.school:${port}`);
      await page.locator('#app[aria-busy=false]').waitFor();
    };
    const shows = (name: string) =>
      page.waitForFunction(title => document.title === title, `${name} - Tessary`);
    await open();
    // In a secure context the rest could pass without showing anything about plain http.
    expect(await page.evaluate(() => isSecureContext)).toBe(false);
    await page.getByRole('button', { name: /^Letter/ }).click();
    await page.keyboard.press('m');
    const { x, y } = (await page.getByRole('application').boundingBox())!;
    await page.mouse.move(x + 400, y + 200);
    await page.mouse.down();
    await page.mouse.move(x + 500, y + 300, { steps: 4 });
    await page.mouse.up();
    await page.keyboard.press('Control+s');
    await page.getByLabel('File name').fill('Homework');
    await page.keyboard.press('Enter');
    await shows('Homework.tessary');

    /** What other programs would get. */
    const pasted: string[] = [];
    // The listener runs in the page but the array lives in the test, so this function carries each
    // text across.
    await page.exposeFunction('notePasted', (text: string) => pasted.push(text));
    await page.evaluate(() =>
      window.addEventListener(
        'paste',
        ({ clipboardData }) =>
          (globalThis as unknown as { notePasted(text: string): void }).notePasted(
            clipboardData!.getData('text/plain'),
          ),
        { capture: true },
      ),
    );
    await page.keyboard.press('Control+c');
    await expect
      .poll(async () => {
        // Each round pastes again and looks at the newest text, as the copy may not have arrived
        // at the first try.
        await page.keyboard.press('Control+v');
        return pasted.at(-1);
      })
      .toContain('<svg');

    // The server stores nothing, so what is listed after this load was kept by the browser.
    await open();
    await page
      .getByRole('listitem')
      .filter({ hasText: 'Homework.tessary' })
      .last()
      .getByRole('button')
      .first()
      .click();
    await shows('Homework.tessary');
  } finally {
    // The browser goes first because its open connections would keep the server from closing.
    await browser.close();
    server.close();
  }
});
