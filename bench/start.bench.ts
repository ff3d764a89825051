import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type Browser, chromium } from 'playwright';
import { build } from 'vite';
import { afterAll, beforeAll, test } from 'vitest';
import { launchOptions } from '../test/fixtures/launch';
import { report } from './measure';

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
};
const RUNS = 15;

const folder = mkdtempSync(join(tmpdir(), 'tessary-start-'));
/** A script as large as those of the program that does nothing, as the baseline. */
let idleScript = '';
const server = createServer((request, response) => {
  const path = new URL(request.url!, 'http://page').pathname;
  const type = TYPES[extname(path)] ?? 'text/html';
  response.setHeader('Content-Type', type);
  if (path === '/empty.html')
    response.end('<div id="app"></div><script type="module" src="/idle.js"></script>');
  else if (path === '/idle.js') response.end(idleScript);
  else {
    try {
      response.end(readFileSync(join(folder, path === '/' ? 'index.html' : path)));
    } catch {
      response.writeHead(404).end();
    }
  }
});

let browser: Browser;
let origin: string;
beforeAll(async () => {
  await build({ logLevel: 'error', build: { outDir: folder, emptyOutDir: true } });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as { port: number }).port}`;
  browser = await chromium.launch(launchOptions);
});
afterAll(async () => {
  await browser?.close();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Opens a page without a cache. Returns the time until `ready` was true and the scripts loaded by then. */
async function open(path: string, ready: () => boolean): Promise<{ ms: number; scripts: Buffer[] }> {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  const scripts: Promise<Buffer>[] = [];
  page.on('response', response => {
    if (response.url().endsWith('.js')) scripts.push(response.body());
  });
  // Excludes files that the page loads only when idle.
  await page.addInitScript(() => Object.assign(window, { requestIdleCallback: () => 0 }));
  await page.goto(origin + path);
  const ms = await page.waitForFunction(ready).then(() => page.evaluate(() => performance.now()));
  // Later scripts aren't counted, and the page may close before they can be read.
  page.removeAllListeners('response');
  const bodies = await Promise.all(scripts);
  await page.close();
  return { ms, scripts: bodies };
}

/** Chooses a page size as soon as possible, and returns whether the canvas is visible. */
function canvasIsUsable(): boolean {
  const canvas = document.querySelector('.view-host canvas');
  if (!canvas) document.querySelector<HTMLElement>('#home-presets button')?.click();
  return !!canvas;
}

test('the start', async () => {
  const first = await open('/', canvasIsUsable);
  const size = first.scripts.reduce((sum, script) => sum + script.length, 0);
  const packed = first.scripts.reduce((sum, script) => sum + gzipSync(script).length, 0);
  const step = '() => document.title.split("").map(letter => letter + 1),';
  idleScript = `const never = [${step.repeat(size / step.length)}]; window.ran = never;`;
  const times: number[] = [];
  const baselines: number[] = [];
  for (let i = 0; i < RUNS; i++) {
    times.push((await open('/', canvasIsUsable)).ms);
    baselines.push((await open('/empty.html', () => 'ran' in window)).ms);
  }
  const median = (list: number[]) => list.sort((a, b) => a - b)[list.length >> 1];
  console.log(
    `# The start script: ${first.scripts.length} files, ${Math.round(packed / 1000)} kB packed (bound 300 kB)`,
  );
  report('The start', [
    {
      name: 'A usable canvas, against an empty page with scripts of the same size',
      ms: median(times),
      baseline: median(baselines),
    },
  ]);
});
