import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';

/** A folder for one run, gone when the process ends. */
export function scratchFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'tessary-reliability-'));
  // The host's store of rooms stays outside of its script.
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** Builds a source file for Node and answers where the script lies. */
export async function bundleForNode(entry, folder) {
  const output = { entryFileNames: '[name].mjs' };
  await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    ssr: { noExternal: ['ws', 'opentype.js'] },
    build: {
      ssr: entry,
      ssrEmitAssets: true,
      outDir: folder,
      emptyOutDir: false,
      target: 'node20',
      rolldownOptions: { output },
    },
  });
  return resolve(folder, entry.replace(/^.*\//, '').replace(/\.ts$/, '.mjs'));
}

/** Builds the test's own script of the host, and that of the processes which keep its shared drawings. */
export async function bundleHost(folder) {
  process.env.TESSARY_ROOMS = await bundleForNode('host/rooms/keep-room.ts', folder);
  return bundleForNode('test/reliability/serve.ts', folder);
}

/** Builds the program's page with the test's own start, which the host or any server can serve. */
export async function bundlePage(folder) {
  const transformIndexHtml = {
    order: 'pre',
    handler: page => page.replace('./src/main.ts', './test/reliability/page.ts'),
  };
  await build({
    configFile: false,
    logLevel: 'error',
    base: './',
    publicDir: false,
    plugins: [{ name: 'other-start', transformIndexHtml }],
    build: { outDir: folder, emptyOutDir: true, target: 'es2023' },
  });
  return folder;
}

/** Kills the processes that keep shared drawings, and not the host that has started them. */
export function killRooms(host) {
  const { stdout } = spawnSync('pgrep', ['-P', String(host.pid)], { encoding: 'utf8' });
  for (const pid of stdout.split('\n').filter(Boolean))
    try {
      process.kill(Number(pid), 'SIGKILL');
    } catch {
      // It has just ended.
    }
}
