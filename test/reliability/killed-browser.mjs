import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, existsSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { findBrowser } from '../../scripts/browser.mjs';
import { bundleHost, bundlePage, scratchFolder } from './bundle.mjs';

/**
 * Kills the browser again and again while a document of 3,000 paths is edited, saved and autosaved, once with the
 * local host and once with the browser's own store. After each kill the file must be whole, and file and recovery
 * copy together hold at least the last step that was saved or autosaved. Then draws damaged documents and opens damaged SVG
 * files. Usage: node test/reliability/killed-browser.mjs [saves] [drawings] [SVG files].
 */
const wanted = Number(process.argv[2] || 200);
const drawings = Number(process.argv[3] || 2000);
const svgFiles = Number(process.argv[4] || 2000);
const folder = scratchFolder();
const page = await bundlePage(join(folder, 'page'));
const { startHost } = await import(pathToFileURL(await bundleHost(folder)));
const onEntered = next => {
  host.address = next;
};
const host = await startHost({ page, folder: join(folder, 'files'), username: 'ann', port: 0, onEntered });
const plain = await servePlainly(page);

let failures = 0;
for (const [name, server] of [
  ['local host', host],
  ['device store', plain],
])
  failures += await killWhileSaving(name, server, join(folder, name));
failures += await feed('damaged documents drawn', drawings, seed => globalThis.page.drawDamaged(seed));
failures += await feed('damaged SVG files read', svgFiles, seed => globalThis.page.readDamagedSvg(seed));
host.server.close();
plain.server.close();
process.exit(failures ? 1 : 0);

async function killWhileSaving(name, server, profile) {
  let [saves, autosaves, kills, damaged, lost, step] = [0, 0, 0, 0, 0, 0];
  while (saves + autosaves < wanted) {
    let safe = 0;
    const browser = await openPage(server.address, profile);
    await browser.run(() => globalThis.page.open());
    const end = setTimeout(browser.kill, 300 + Math.random() * 6000);
    try {
      for (;;) {
        step++;
        await browser.run(now => globalThis.page.edit(now), step);
        if (Math.random() < 0.5) {
          saves++;
          if (await browser.run(() => globalThis.page.save())) safe = step;
        } else {
          autosaves++;
          if (await browser.run(() => globalThis.page.autosave())) safe = step;
        }
      }
    } catch {
      kills++;
    }
    clearTimeout(end);
    await browser.kill();

    const after = await openPage(server.address, profile);
    try {
      const { saved, recovered } = await after.run(() => globalThis.page.read());
      if (Math.max(saved ?? 0, recovered ?? 0) < safe) lost++;
    } catch (error) {
      console.error(error.message);
      damaged++;
    }
    await after.kill();
  }
  console.log(
    `${name}: ${saves} saves and ${autosaves} autosaves, browser killed ${kills} times: ` +
      `${damaged} damaged files, ${lost} times work was lost`,
  );
  return damaged + lost;
}

/** Has the page do something with what each seed makes. Whatever takes longer than a minute counts as hanging. */
async function feed(what, count, work) {
  let browser;
  let [slowest, failed] = [0, 0];
  const told = new Set();
  for (let seed = 1; seed <= count; seed++) {
    browser ??= await openPage(plain.address, join(folder, 'feeding'));
    let patience;
    const hangs = new Promise((_, reject) => {
      patience = setTimeout(() => reject(new Error('hangs')), 60_000);
    });
    try {
      slowest = Math.max(slowest, await Promise.race([browser.run(work, seed), hangs]));
    } catch (error) {
      failed++;
      if (!told.has(error.message)) console.error(`seed ${seed}: ${error.message}`);
      told.add(error.message);
      if (error.message === 'hangs') {
        await browser.kill();
        browser = undefined;
      }
    }
    clearTimeout(patience);
  }
  await browser?.kill();
  console.log(`${count} ${what}: ${failed} failures, slowest ${Math.round(slowest)} ms`);
  return failed;
}

/** A browser as a process group of its own, so that all of it dies at once, as in a power cut. */
async function openPage(address, profile) {
  const flags = ['--headless=new', '--remote-debugging-port=0', '--no-first-run', '--disable-gpu'];
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  const child = spawn(findBrowser(), [...flags, `--user-data-dir=${profile}`, 'about:blank'], {
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const exited = once(child, 'exit');
  let log = '';
  let endpoint;
  while (!(endpoint = /ws:\/\/\S+/.exec(log)?.[0])) log += String((await once(child.stderr, 'data'))[0]);
  child.stderr.resume();
  const browser = await chromium.connectOverCDP(endpoint);
  const tab = await browser.contexts()[0].newPage();
  await tab.goto(address);
  await tab.waitForFunction(() => 'page' in globalThis);
  return {
    run: (work, argument) => tab.evaluate(work, argument),
    async kill() {
      try {
        process.kill(-child.pid, 'SIGKILL');
      } catch {
        // It is gone already.
      }
      await exited;
    },
  };
}

/** Any web server: it knows nothing of the program. */
async function servePlainly(root) {
  const server = createServer((request, response) => {
    const file = join(root, request.url === '/' ? 'index.html' : request.url);
    if (!existsSync(file)) return response.writeHead(404).end();
    const type = { html: 'text/html', js: 'text/javascript', css: 'text/css' }[file.split('.').pop()];
    response.writeHead(200, type && { 'Content-Type': type });
    createReadStream(file).pipe(response);
  });
  await new Promise(resolve => server.listen(0, '127.0.0.1', resolve));
  return { server, address: `http://127.0.0.1:${server.address().port}/` };
}
