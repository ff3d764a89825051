import { createHash } from 'node:crypto';
import {
  chmod,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { request as httpRequest, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { enterHost } from '../test/fixtures/enter-host';
import { startHost } from './server';

let root: string;
let folder: string;
let server: Server;
let address: string;
let token: string;
let cookie: string;
/** The addresses for other browsers, as they were told. */
const addresses: string[] = [];

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'tessary-host-'));
  folder = join(root, 'files');
  await mkdir(join(root, 'page'));
  await writeFile(join(root, 'page', 'index.html'), '<title>Tessary</title><script>start()</script>');
  await writeFile(join(root, 'secret.txt'), 'secret');
  const options = { page: join(root, 'page'), folder, username: 'ann', port: 0 };
  const host = await startHost({ ...options, onEntered: next => addresses.push(next) });
  server = host.server;
  addresses.push(host.address);
  ({ address, cookie, token } = await enterHost(host.address));
});

afterAll(async () => {
  server.close();
  await rm(root, { recursive: true });
});

const call = (operation: string, query: Record<string, string>, body?: BodyInit, key = token) =>
  fetch(`${address}host/${operation}?${new URLSearchParams(query)}`, {
    method: 'POST',
    headers: { 'X-Tessary-Token': key },
    body,
  });
const json = async (...args: Parameters<typeof call>) => (await call(...args)).json();

describe('files of the user', () => {
  it('are real files in the folder', async () => {
    const path = '/ann/Documents/Tessary/Plan.tessary';
    expect(await json('write', { path }, 'one')).toMatchObject({ path, name: 'Plan.tessary', size: 3 });
    await call('write', { path }, 'two');
    expect(await readFile(join(folder, 'Documents/Tessary/Plan.tessary'), 'utf8')).toBe('two');
    expect(await (await call('read', { path })).text()).toBe('two');
    const copy = await json('write', { path, dedupeName: '' }, 'three');
    expect(copy.name).toBe('Plan (1).tessary');
    const listed = await json('readdir', { path: '/ann/Documents/Tessary' });
    expect(listed.map((item: { name: string }) => item.name)).toEqual(['Plan (1).tessary', 'Plan.tessary']);
    expect(await readdir(join(folder, 'AppData/.unfinished'))).toEqual([]);
  });

  it('keep their rights, and are written after the user cleaned up', async () => {
    const path = '/ann/Documents/private';
    await call('write', { path }, 'one');
    await chmod(join(folder, 'Documents/private'), 0o600);
    await rm(join(folder, 'AppData'), { recursive: true });
    expect((await call('write', { path }, 'two')).status).toBe(200);
    expect((await stat(join(folder, 'Documents/private'))).mode & 0o777).toBe(0o600);
  });

  it('without a slash in front lie in the folder of the program', async () => {
    await call('write', { path: 'recovery/a' }, 'a');
    expect(await readFile(join(folder, 'AppData/Tessary/recovery/a'), 'utf8')).toBe('a');
    expect(await json('rename', { path: 'recovery/a', name: 'b' })).toMatchObject({ name: 'b' });
    expect((await call('delete', { path: 'recovery' })).status).toBe(409);
    expect((await call('delete', { path: 'recovery', recursive: '' })).status).toBe(200);
    expect((await call('stat', { path: 'recovery' })).status).toBe(204);
  });

  it('are replaced by one of two who know the same version', async () => {
    const path = '/ann/Documents/shared';
    const { modified } = await json('write', { path }, 'old');
    const since = { path, unchangedSince: String(modified * 1000) };
    const answers = await Promise.all(['one', 'two'].map(text => call('write', since, text)));
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
    const winner = answers[0].ok ? 'one' : 'two';
    expect(await (await call('read', { path })).text()).toBe(winner);
  });

  it('keep the old content when an upload breaks off', async () => {
    const path = '/ann/Documents/broken';
    await call('write', { path }, 'whole');
    const unfinished = () => readdir(join(folder, 'AppData/.unfinished'));
    const { port } = new URL(address);
    const upload = httpRequest({
      host: '127.0.0.1',
      port,
      method: 'POST',
      path: `/host/write?path=${path}`,
      headers: { 'X-Tessary-Token': token, 'Content-Length': 1000 },
    });
    upload.on('error', () => {});
    upload.write('half');
    await vi.waitFor(async () => expect(await unfinished()).toHaveLength(1));
    upload.destroy();
    await vi.waitFor(async () => expect(await unfinished()).toEqual([]));
    expect(await (await call('read', { path })).text()).toBe('whole');
  });
});

describe('nobody else', () => {
  it.each(['../../secret.txt', '/ann/../secret.txt', '/ann/.', '/etc/passwd', '/anna/x', 'a\\b', 'file:x'])(
    'reaches %s',
    async path => {
      for (const operation of ['read', 'write', 'readdir', 'delete', 'mkdir'])
        expect((await call(operation, { path }, 'x')).status).toBeGreaterThanOrEqual(400);
    },
  );

  it('gets out of the folder through a link', async () => {
    await symlink(root, join(folder, 'Documents/out'));
    await symlink(join(root, 'secret.txt'), join(folder, 'Documents/link'));
    expect((await call('read', { path: '/ann/Documents/out/secret.txt' })).status).toBe(403);
    expect((await call('write', { path: '/ann/Documents/out/new.txt' }, 'x')).status).toBe(403);
    expect((await call('write', { path: '/ann/Documents/link' }, 'x')).status).toBe(403);
    expect((await call('delete', { path: '/ann/Documents/link' })).status).toBe(200);
    expect(await readFile(join(root, 'secret.txt'), 'utf8')).toBe('secret');
  });

  it('gets a file renamed through a link to it', async () => {
    await call('write', { path: '/ann/Documents/real' }, 'x');
    await symlink(join(folder, 'Documents/real'), join(folder, 'Documents/alias'));
    expect(await json('rename', { path: '/ann/Documents/alias', name: 'other' })).toMatchObject({
      name: 'other',
    });
    const names = await readdir(join(folder, 'Documents'));
    expect(names.filter(name => ['real', 'alias', 'other'].includes(name))).toEqual(['other', 'real']);
  });

  it('is answered without the token, under another name or for files beside the page', async () => {
    expect((await call('readdir', { path: '/ann' }, undefined, 'wrong')).status).toBe(403);
    const status = (path: string, host: string) =>
      new Promise(resolve => {
        const { port } = new URL(address);
        httpRequest({ port, path, headers: { host, cookie } }, ({ statusCode }) => resolve(statusCode)).end();
      });
    const { host } = new URL(address);
    expect(await status('/', host)).toBe(200);
    expect(await status('/', 'evil.example')).toBe(403);
    expect(await status('/..%2fsecret.txt', host)).toBe(404);
    expect(await status('/%2e%2e/secret.txt', host)).toBe(404);
  });
});

describe('the start page', () => {
  const open = async (page: string, headers?: HeadersInit) => {
    const response = await fetch(page, { redirect: 'manual', headers });
    return { status: response.status, to: response.headers.get('location'), text: await response.text() };
  };

  it('is for browsers that came with a key, which each opens the door once', async () => {
    const { length } = addresses;
    const next = addresses.at(-1)!;
    for (const page of ['', 'index.html', '%69ndex.html', 'x/..%2findex.html', '?key=', '?key=wrong'])
      expect(await open(address + page)).toMatchObject({
        status: 403,
        text: expect.not.stringContaining(token),
      });
    expect(await open(next)).toMatchObject({ status: 303, to: '/' });
    expect((await open(next)).status).toBe(403);
    expect((await open(next, { cookie })).status).toBe(303);
    expect(addresses).toHaveLength(length + 1);
    expect((await open(address, { cookie })).text).toContain(token);
  });

  it('still knows a browser after the host was started again', async () => {
    const options = { page: join(root, 'page'), folder: join(root, 'other'), username: 'ann', port: 0 };
    const first = await startHost(options);
    const known = await enterHost(first.address);
    first.server.close();
    const again = await startHost({ ...options, port: Number(new URL(first.address).port) });
    expect((await open(known.address, { cookie: known.cookie })).status).toBe(200);
    again.server.close();
    expect((await stat(join(root, 'other/AppData/.browsers'))).mode & 0o777).toBe(0o600);
  });

  it('has one name, and runs only its own scripts', async () => {
    const { port } = new URL(address);
    expect(await open(`http://localhost:${port}/?key=x`)).toMatchObject({
      status: 307,
      to: `${address}?key=x`,
    });
    const page = await fetch(address, { headers: { cookie } });
    const policy = page.headers.get('content-security-policy')!;
    const hash = createHash('sha256').update('start()').digest('base64');
    expect(policy).toContain(`script-src 'self' blob: 'wasm-unsafe-eval' 'sha256-${hash}';`);
  });
});

it('knows the pages that run, in any browser, until they are gone', async () => {
  const { port, origin } = new URL(address);
  const connect = (session: string, headers: Record<string, string>) =>
    new Promise<Duplex | null>(resolve => {
      const upgrade = {
        Connection: 'Upgrade',
        Upgrade: 'websocket',
        'Sec-WebSocket-Key': 'dGhlIHNhbXBsZSBub25jZQ==',
      };
      const path = `/host/live?session=${session}`;
      httpRequest({ host: '127.0.0.1', port, path, headers: { ...upgrade, ...headers } })
        .on('upgrade', ({ headers: answer }, line) => {
          expect(answer['sec-websocket-accept']).toBe('s3pPLMBiTxaQ9kYGzzhZRbK+xOo=');
          resolve(line);
        })
        .on('error', () => resolve(null))
        .end();
    });
  expect(await connect('stranger', { origin })).toBe(null);
  expect(await connect('stranger', { origin: 'https://example.org', cookie })).toBe(null);
  const page = await connect('s1', { origin, cookie });
  expect(await json('live', {})).toEqual(['s1']);
  page!.destroy();
  await vi.waitFor(async () => expect(await json('live', {})).toEqual([]));
});

it('files are not gone while the disk of the folder is', async () => {
  await rename(folder, `${folder}-unplugged`);
  expect((await call('stat', { path: '/ann/Documents/private' })).status).toBe(503);
  expect((await call('write', { path: '/ann/Documents/new' }, 'x')).status).toBe(503);
  await rename(`${folder}-unplugged`, folder);
  expect((await call('stat', { path: '/ann/Documents/private' })).status).toBe(200);
});

it('values outlast the page', async () => {
  expect(await json('get', { key: 'a/../b' })).toBe(null);
  await call('set', { key: 'a/../b' }, '{"x":1}');
  expect(await json('get', { key: 'a/../b' })).toEqual({ x: 1 });
  expect((await call('set', { key: 'a/../b' }, JSON.stringify('x'.repeat(7e6)))).status).toBe(413);
  await call('del', { key: 'a/../b' });
  expect(await json('get', { key: 'a/../b' })).toBe(null);
});
