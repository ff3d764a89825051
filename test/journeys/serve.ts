import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { enterHost } from '../fixtures/enter-host';

declare module 'vitest' {
  interface ProvidedContext {
    /** One for each journey that is under way at the same time. */
    homes: Home[];
  }
}

export interface Home {
  /** Where the built program runs. */
  address: string;
  /** By which the program knows a browser. */
  secret: string;
  /** The folder of the disk that holds the user's files. */
  folder: string;
}

/** Builds the program and runs it as users would, each with an empty folder for the files. */
export default async function serve(project: TestProject): Promise<() => void> {
  execFileSync('npm', ['run', 'build'], { stdio: 'ignore' });
  const hosts = await Promise.all(Array.from({ length: project.config.maxWorkers }, startHost));
  project.provide(
    'homes',
    hosts.map(({ address, secret, folder }) => ({ address, secret, folder })),
  );
  return () => {
    for (const { stop } of hosts) stop();
  };
}

async function startHost(): Promise<Home & { stop(): void }> {
  const folder = mkdtempSync(join(tmpdir(), 'tessary-journeys-'));
  const port = await freePort();
  const host = spawn('node', ['dist/host/start.js'], {
    env: { ...process.env, TESSARY_FOLDER: folder, TESSARY_PORT: String(port) },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const printed = await new Promise<string>((resolve, reject) => {
    host.stdout.on('data', (text: Buffer) => {
      const found = /https?:\S+/.exec(text.toString());
      if (found) resolve(found[0]);
    });
    host.on('exit', code => reject(new Error(`The host ended with ${code}`)));
  });
  const stop = () => {
    host.removeAllListeners('exit');
    host.kill();
    rmSync(folder, { recursive: true, force: true });
  };
  const { address, secret } = await enterHost(printed);
  return { address, secret, folder, stop };
}

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.on('error', reject);
    server.listen(0, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0));
    });
  });
}
