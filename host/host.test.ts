/*
 * Starts a real host on a temporary folder and drives it over HTTP, raw sockets and WebSockets,
 * then compares its replies with what lies on the disk. Most tests share that one host and its
 * files, and some use what earlier ones left behind, so their order matters. Tests that restart a
 * host, or need other options, start their own on a sibling folder under `root` and close it
 * again. Operations go through `call`, which sends the owner's token unless told otherwise, and
 * `statusOf` sends what `fetch` would refuse or tidy up.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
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
import { request as httpRequest, type IncomingMessage, type Server } from 'node:http';
import { type AddressInfo, connect as connectTo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { type Entered, enterHost } from '../test/fixtures/enter-host';
import { asHostError } from './host-error';
import { startHost } from './server';

/**
 * Holds the page, the user's folder and `secret.txt` side by side. The last lies just outside the
 * folder, as the target for paths that try to leave it.
 */
let root: string;
let folder: string;
let server: Server;
let address: string;
let token: string;
let secret: string;
/** The addresses for other browsers, as they were told. */
const addresses: string[] = [];

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'tessary-host-'));
  // The folder is not created here: the host gets a path where nothing exists yet.
  folder = join(root, 'files');
  await mkdir(join(root, 'page'));
  // The inline script is part of a later check: the content policy has to carry the hash of
  // exactly `start()`.
  await writeFile(join(root, 'page', 'index.html'), '<title>Tessary</title><script>start()</script>');
  await writeFile(join(root, 'secret.txt'), 'secret');
  const options = { page: join(root, 'page'), folder, username: 'ann', port: 0 };
  const host = await startHost({ ...options, onEntered: next => addresses.push(next) });
  server = host.server;
  // Has to come before entering. Opening this address makes the host tell the next one through
  // `onEntered`, so the last entry of the list is then one that nobody has opened.
  addresses.push(host.address);
  ({ address, secret, token } = await enterHost(host.address));
});

afterAll(async () => {
  server.close();
  await rm(root, { recursive: true });
});

/**
 * Every operation is a POST, even reading. Arguments travel in the query, where an option such as
 * `isNew` counts by being there with an empty value, and the body is left for content.
 */
const call = (operation: string, query: Record<string, string>, body?: BodyInit, key = token) =>
  fetch(`${address}host/${operation}?${new URLSearchParams(query)}`, {
    method: 'POST',
    headers: { 'X-Tessary-Token': key },
    body,
  });
const json = async (...args: Parameters<typeof call>) => (await call(...args)).json();

describe('files of the user', () => {
  it('are real files in the folder', async () => {
    // The first part of a path is the user's name and stands for the folder itself:
    // `/ann/Documents` is `Documents` in `folder`.
    const path = '/ann/Documents/Tessary/Plan.tessary';
    expect(await json('write', { path }, 'one')).toMatchObject({ path, name: 'Plan.tessary', size: 3 });
    await call('write', { path }, 'two');
    expect(await readFile(join(folder, 'Documents/Tessary/Plan.tessary'), 'utf8')).toBe('two');
    expect(await (await call('read', { path })).text()).toBe('two');
    // With `dedupeName` a taken name is no conflict and nothing is replaced: the content goes to a
    // new file with a number, and the reply tells its name.
    const copy = await json('write', { path, dedupeName: '' }, 'three');
    expect(copy.name).toBe('Plan (1).tessary');
    const listed = await json('readdir', { path: '/ann/Documents/Tessary' });
    // A space sorts before a dot, so the copy comes first.
    expect(listed.map((item: { name: string }) => item.name)).toEqual(['Plan (1).tessary', 'Plan.tessary']);
    expect(await readdir(join(folder, 'Documents/Tessary'))).toEqual(['Plan (1).tessary', 'Plan.tessary']);
  });

  it('are found by names in another Unicode form, and keep their own', async () => {
    // The file name is stored decomposed, with letters and accents as separate characters, while
    // the path below decomposes the folder name instead. Compared byte by byte, neither would
    // match.
    const [place, name] = ['Büro', 'Grüße.png'.normalize('NFD')];
    await mkdir(join(folder, 'Documents', place));
    await writeFile(join(folder, 'Documents', place, name), 'old');
    const path = `/ann/Documents/${place.normalize('NFD')}/Grüße.png`;
    expect(await (await call('read', { path })).text()).toBe('old');
    await call('write', { path }, 'new');
    // The name counts as taken although its bytes differ. Otherwise two files would appear that
    // look the same in a listing.
    expect((await call('write', { path, isNew: '' }, 'other')).status).toBe(409);
    expect(await readdir(join(folder, 'Documents', place))).toEqual([name]);
    await call('rename', { path, name: 'Ä.png' });
    // The rename was given `Ä` in one form, and the deletion spells it as A with a combining mark.
    await call('delete', { path: path.replace('Grüße', 'A\u0308') });
    expect(await readdir(join(folder, 'Documents', place))).toEqual([]);
  });

  it('keep their rights', async () => {
    const path = '/ann/Documents/private';
    await call('write', { path }, 'one');
    // Only the owner may read this file now. Replacing the content must not bring back the default
    // mode, and the mask 0o777 leaves out the bits for the file type.
    await chmod(join(folder, 'Documents/private'), 0o600);
    expect((await call('write', { path }, 'two')).status).toBe(200);
    expect((await stat(join(folder, 'Documents/private'))).mode & 0o777).toBe(0o600);
  });

  it('without a slash in front lie in the folder of the program', async () => {
    await call('write', { path: 'recovery/a' }, 'a');
    expect(await readFile(join(folder, 'AppData/Tessary/recovery/a'), 'utf8')).toBe('a');
    expect(await json('rename', { path: 'recovery/a', name: 'b' })).toMatchObject({ name: 'b' });
    // A folder that still holds something is deleted only with `recursive`.
    expect((await call('delete', { path: 'recovery' })).status).toBe(409);
    expect((await call('delete', { path: 'recovery', recursive: '' })).status).toBe(200);
    // Asking about a file that is not there is no error: the reply is 204, without content.
    expect((await call('stat', { path: 'recovery' })).status).toBe(204);
  });

  it('are replaced by one of two who know the same version', async () => {
    const path = '/ann/Documents/shared';
    const { modified } = await json('write', { path }, 'old');
    // `unchangedSince` counts in thousandths of the unit of `modified`, hence the factor.
    const since = { path, unchangedSince: String(modified * 1000) };
    // Both writers name the same version and are under way together. If the check and the
    // replacement could interleave, both would get 200 and one text would be lost unnoticed.
    const answers = await Promise.all(['one', 'two'].map(text => call('write', since, text)));
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
    const winner = answers[0].ok ? 'one' : 'two';
    expect(await (await call('read', { path })).text()).toBe(winner);
  });

  it('are made by one of two who found the same name free', async () => {
    const path = '/ann/Documents/new';
    // The same race for a name that is still free: checking that nothing is there and creating the
    // file have to be one step.
    const answers = await Promise.all(['one', 'two'].map(text => call('write', { path, isNew: '' }, text)));
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
    expect(await (await call('read', { path })).text()).toBe(answers[0].ok ? 'one' : 'two');
  });

  it('keep the old content when an upload breaks off', async () => {
    const path = '/ann/Documents/broken';
    await call('write', { path }, 'whole');
    const unfinished = async () =>
      (await readdir(join(folder, 'Documents'))).filter(name => name.endsWith('.unfinished'));
    const { port } = new URL(address);
    // The request announces 1000 bytes and sends 4, so the host keeps waiting for the rest with
    // its upload unfinished.
    const upload = httpRequest({
      host: '127.0.0.1',
      port,
      method: 'POST',
      path: `/host/write?path=${path}`,
      headers: { 'X-Tessary-Token': token, 'Content-Length': 1000 },
    });
    // Destroying a request before its response raises an error event, which would be thrown if
    // nobody listened.
    upload.on('error', () => {});
    upload.write('half');
    // The break must come after the host has begun to write, otherwise there would be nothing to
    // clean up and the test would prove little.
    await vi.waitFor(async () => expect(await unfinished()).toHaveLength(1));
    upload.destroy();
    await vi.waitFor(async () => expect(await unfinished()).toEqual([]));
    expect(await (await call('read', { path })).text()).toBe('whole');
  });
});

describe('nobody else', () => {
  // The titles continue the group's name. `/anna/x` begins with the letters of `/ann` but is not
  // below it, so the name has to be compared as a whole part, and `/ann//.host/x` reaches for the
  // host's own folder past an empty part.
  it.each([
    '../../secret.txt',
    '/ann/../secret.txt',
    '/ann/.',
    '/etc/passwd',
    '/anna/x',
    'a\\b',
    'file:x',
    '/ann/.host',
    '/ann/.host/people.json',
    '/ann//.host/x',
    'a\0b',
  ])('reaches %s', async path => {
    for (const operation of ['read', 'write', 'readdir', 'delete', 'mkdir'])
      expect((await call(operation, { path }, 'x')).status).toBeGreaterThanOrEqual(400);
  });

  it('gets out of the folder through a link', async () => {
    // Both links lie inside the folder and lead outside, so their paths look harmless until the
    // links are followed.
    await symlink(root, join(folder, 'Documents/out'));
    await symlink(join(root, 'secret.txt'), join(folder, 'Documents/link'));
    expect((await call('read', { path: '/ann/Documents/out/secret.txt' })).status).toBe(403);
    expect((await call('write', { path: '/ann/Documents/out/new.txt' }, 'x')).status).toBe(403);
    expect((await call('write', { path: '/ann/Documents/link' }, 'x')).status).toBe(403);
    // Deleting concerns the link itself and is allowed, and the file it points to has to survive.
    expect((await call('delete', { path: '/ann/Documents/link' })).status).toBe(200);
    expect(await readFile(join(root, 'secret.txt'), 'utf8')).toBe('secret');
  });

  it('gets a file renamed through a link to it', async () => {
    await call('write', { path: '/ann/Documents/real' }, 'x');
    await symlink(join(folder, 'Documents/real'), join(folder, 'Documents/alias'));
    // The link gets the new name, and `real` keeps its own.
    expect(await json('rename', { path: '/ann/Documents/alias', name: 'other' })).toMatchObject({
      name: 'other',
    });
    const names = await readdir(join(folder, 'Documents'));
    expect(names.filter(name => ['real', 'alias', 'other'].includes(name))).toEqual(['other', 'real']);
  });

  it('is answered without the token, under another name, for another page or for files beside the page', async () => {
    expect((await call('readdir', { path: '/ann' }, undefined, 'wrong')).status).toBe(403);
    expect((await call('readdir', { path: '/ann' }, undefined, '')).status).toBe(403);
    const { host, origin } = new URL(address);
    // `fetch` sets these headers itself, so the requests go through `statusOf`, which sends them
    // as given. It is defined further down, but exists by the time a test runs.
    const headers = { host, 'x-tessary-token': token };
    const list = 'POST /host/readdir?path=/ann';
    expect(await statusOf(list, headers)).toBe(200);
    // An origin may be absent, as from a program that is no browser, but if there is one it has to
    // be the host's own.
    expect(await statusOf(list, { ...headers, origin })).toBe(200);
    expect(await statusOf(list, { ...headers, host: 'evil.example' })).toBe(403);
    expect(await statusOf(list, { ...headers, origin: 'https://evil.example' })).toBe(403);
    // Browsers send the word `null` as the origin of sandboxed frames, so it must not pass for an
    // absent one.
    expect(await statusOf(list, { ...headers, origin: 'null' })).toBe(403);
    expect(await statusOf('GET /host/readdir?path=/ann', headers)).toBe(404);
    // Whatever status GET gives, found or not, HEAD has to give the same.
    for (const page of ['/', '/health', '/none'])
      expect(await statusOf(`HEAD ${page}`, headers)).toBe(await statusOf(`GET ${page}`, headers));
    // Dots and slashes come both plain and percent-encoded. A plain request leaves such paths as
    // they are, whereas `fetch` would resolve the dots before sending.
    for (const path of ['/..%2fsecret.txt', '/%2e%2e/secret.txt', '/../secret.txt', '//../secret.txt'])
      expect(await statusOf(`GET ${path}`, headers)).toBe(404);
  });

  it('ends the host, whatever a request says', async () => {
    const { host, origin, port } = new URL(address);
    // A handshake without its key. The third variant adds a malformed key and a protocol list with
    // empty entries, so that both the plain and the upgrade route meet each broken path.
    const upgrade = [
      'Connection: Upgrade',
      'Upgrade: websocket',
      'Sec-WebSocket-Version: 13',
      `Origin: ${origin}`,
    ];
    for (const path of ['//[', '/%', '/%00', '*', 'http://[', '/host/live?%', '//x:99999999/', '\\\\['])
      for (const headers of [
        [],
        upgrade,
        [...upgrade, 'Sec-WebSocket-Key: x', 'Sec-WebSocket-Protocol: ,,tessary'],
      ]) {
        // The request is written by hand on a socket, as a client library might reject or repair
        // such a target.
        const line = connectTo(Number(port), '127.0.0.1');
        line.write(
          [`GET ${path} HTTP/1.1`, `Host: ${host}`, ...headers, 'Connection: close', '', ''].join('\r\n'),
        );
        // The first data holds the status line. If the host closed without a word, this would wait
        // until the test times out.
        const answer = await new Promise<string>(resolve => line.once('data', data => resolve(String(data))));
        // A status of 500 would not do: the host has to recognize bad input. The path is passed
        // along to appear in the message of a failure.
        expect(answer, path).toMatch(/^HTTP\/1.1 (?:4\d\d|200)/);
        line.resetAndDestroy();
      }
    // An exception that ended the host would show here at the latest.
    expect((await call('stat', { path: '/ann' })).status).toBe(200);
  });
});

/** What a plain request gets: a browser would neither send such headers nor such paths. */
const statusOf = (
  route: string,
  headers: Record<string, string>,
  port: string | number = new URL(address).port,
) =>
  new Promise(resolve => {
    // The body is drained unread so that the connection is released, and only the status is handed
    // on.
    const [method, path] = route.split(' ');
    httpRequest({ port, method, path, headers }, response => resolve(response.resume().statusCode)).end();
  });

describe('a browser', () => {
  const enter = (headers: Record<string, string>) =>
    fetch(`${address}host/enter`, { method: 'POST', headers });

  it('is known by an address, which each opens the door once, and then by its secret', async () => {
    const { length } = addresses;
    // The newest address has not been opened, as each opening adds the next one to the list.
    const key = addresses.at(-1)!.split('#key=')[1];
    // The token is for operations and does not open the door in place of the secret. Nor does the
    // right secret when it comes as a cookie.
    const strangers: Record<string, string>[] = [
      {},
      { 'X-Tessary-Key': '' },
      { 'X-Tessary-Key': 'wrong' },
      { 'X-Tessary-Secret': token },
    ];
    for (const headers of [...strangers, { Cookie: `tessary=${secret}` }])
      expect((await enter(headers)).status).toBe(403);
    const known = { 'X-Tessary-Secret': secret };
    // Whoever sends a valid secret does not use up the key that comes with it: no new address is
    // told, and the key still works on the next line.
    expect(await (await enter({ ...known, 'X-Tessary-Key': key })).json()).toMatchObject({ token, folder });
    expect(addresses).toHaveLength(length);
    expect(await (await enter({ 'X-Tessary-Key': key })).json()).toMatchObject({ token, username: 'ann' });
    expect((await enter({ 'X-Tessary-Key': key })).status).toBe(403);
    // Of all these attempts, only the one that entered by key led to a new address.
    expect(addresses).toHaveLength(length + 1);
  });

  it('is known by one host alone: no second one starts on the folder while that runs', async () => {
    const options = { page: join(root, 'page'), folder: join(root, 'single'), username: 'ann', port: 0 };
    const first = await startHost(options);
    // A start that succeeds is closed at once, so that it does not stand in the way of the next.
    const start = async () => {
      const { server } = await startHost(options);
      server.close();
    };
    // Both hosts run in this process, so the refusal names its own number.
    await expect(start()).rejects.toThrow(`process ${process.pid}`);
    const note = join(root, 'single/.host/running.json');
    const running = JSON.parse(await readFile(note, 'utf8'));
    // Another program has the port of one that was killed, or its number.
    await writeFile(note, JSON.stringify({ ...running, pid: 2 ** 30 }));
    await start();
    first.server.close();
    // Now the reverse: the process number is alive, being this test's own, but no host answers on
    // the port any more. A live number alone must not block a start either.
    await writeFile(note, JSON.stringify(running));
    await start();
  });

  it('still gets in by an address that was opened, or to be made, while nothing could be written', async () => {
    const options = { page: join(root, 'page'), folder: join(root, 'full'), username: 'ann', port: 0 };
    // Keeps the expected complaints out of the output and records them for the comparison below.
    const told = vi.spyOn(console, 'error').mockImplementation(() => {});
    // As on a full disk.
    const obstacle = join(root, 'full/.host/people.json.part');
    const first = await startHost(options);
    // A folder stands where the list is first written, so writing fails. It is made after the
    // start, because a host that cannot write when it starts has no key to offer, as the second
    // start shows.
    await mkdir(obstacle);
    // The browser gets in but is given no secret, since the host could not note it.
    expect((await enterHost(first.address)).secret).toBeUndefined();
    await rm(obstacle, { recursive: true });
    // The same address opens again: it was not used up by an entry that could not be recorded.
    const { secret: known } = await enterHost(first.address);
    first.server.close();
    await mkdir(obstacle);
    const again = await startHost(options);
    // Without a key in the address only known browsers can enter, and the host says so on the
    // console.
    expect([again.address, told.mock.calls]).toEqual([
      expect.not.stringContaining('key'),
      expect.arrayContaining([[expect.stringContaining('Only browsers')]]),
    ]);
    told.mockRestore();
    const headers = { 'X-Tessary-Secret': known };
    expect((await fetch(`${again.address}host/enter`, { method: 'POST', headers })).status).toBe(200);
    again.server.close();
  });

  it('is shown by its host that it is the same', async () => {
    // The host knows a browser by the hash of its secret. The browser names itself by the first 8
    // characters and sends a challenge, and the reply hashes the whole value, the host's name and
    // the challenge together. Only someone who knows the full hash can answer, and no token is
    // needed to ask.
    const hashOf = (text: string) => createHash('sha256').update(text).digest('base64url');
    const known = hashOf(secret);
    const ask = (browser: string) => json('prove', { browser, challenge: 'c' }, undefined, '');
    expect(await ask(known.slice(0, 8))).toBe(hashOf(`${known} ${new URL(address).host} c`));
    // Every hash begins with the empty text, so an empty name must not be taken as a match.
    expect([await ask(''), await ask('stranger')]).toEqual([null, null]);
  });

  it('is still known after the host was started again, which keeps no secret in the clear', async () => {
    const options = { page: join(root, 'page'), folder: join(root, 'other'), username: 'ann', port: 0 };
    const first = await startHost(options);
    const known = await enterHost(first.address);
    first.server.close();
    // A note that is no valid JSON, as after a crash while writing, must not keep the host from
    // starting.
    await writeFile(join(root, 'other/.host/running.json'), 'cut off');
    const again = await startHost(options);
    // The key is cut off the address, so that the secret alone has to open the door.
    const entered = await fetch(`${again.address.split('#')[0]}host/enter`, {
      method: 'POST',
      headers: { 'X-Tessary-Secret': known.secret },
    });
    expect(entered.status).toBe(200);
    again.server.close();
    const list = join(root, 'other/.host/people.json');
    expect((await stat(list)).mode & 0o777).toBe(0o600);
    expect(await readFile(list, 'utf8')).not.toContain(known.secret);
  });
});

describe('the page', () => {
  it('has one name, no secrets, and runs only its own scripts', async () => {
    const { port } = new URL(address);
    // The page is served under one name only, and the query survives the redirect. Redirects are
    // not followed here, or the 307 would stay hidden.
    const other = await fetch(`http://localhost:${port}/?x`, { redirect: 'manual' });
    expect([other.status, other.headers.get('location')]).toEqual([307, `${address}?x`]);
    const page = await fetch(address);
    const text = await page.text();
    for (const hidden of [token, secret, folder]) expect(text).not.toContain(hidden);
    const policy = page.headers.get('content-security-policy')!;
    // Browsers compare the hash with the exact text between the script tags, so even an added
    // space would block the script.
    const hash = createHash('sha256').update('start()').digest('base64');
    expect(policy).toContain(`script-src 'self' blob: 'wasm-unsafe-eval' 'sha256-${hash}';`);
  });

  it('comes compressed to other machines that can read this, except for what is compressed already', async () => {
    const script = 'start();'.repeat(1000);
    for (const name of ['a.js', 'a.woff2']) await writeFile(join(root, 'page', name), script);
    const options = { page: join(root, 'page'), folder: join(root, 'far'), username: 'ann', port: 0 };
    // The public address makes this host one for other machines. The shared host has none and
    // sends the same file as it is, as the end of the test checks.
    const far = await startHost({ ...options, address: 'https://draw.example.org' });
    const { port } = far.server.address() as AddressInfo;
    const sent = async (name: string, accepted: string) => {
      const headers = { host: 'draw.example.org', 'accept-encoding': accepted };
      // `fetch` would unpack the body by itself, and the size on the wire would be lost.
      const asked = httpRequest({ port, path: `/${name}`, headers }).end();
      const [answer] = (await once(asked, 'response')) as [IncomingMessage];
      const bytes = await buffer(answer);
      const encoding = answer.headers['content-encoding'];
      expect(String(encoding ? gunzipSync(bytes) : bytes)).toBe(script);
      // The script has 8000 bytes, so fewer than 1000 can only come from compression.
      return [encoding, bytes.length < 1000];
    };
    expect(await sent('a.js', 'gzip, br')).toEqual(['gzip', true]);
    expect(await sent('a.js', 'identity')).toEqual([undefined, false]);
    // The host goes by the name: this file holds the same plain text, but fonts of this kind are
    // compressed already.
    expect(await sent('a.woff2', 'gzip, br')).toEqual([undefined, false]);
    far.server.close();
    expect((await fetch(`${address}a.js`)).headers.get('content-encoding')).toBe(null);
  });

  it('may state a policy of its own', async () => {
    const sandbox = `<meta http-equiv="Content-Security-Policy" content="script-src 'unsafe-eval'" />`;
    await writeFile(join(root, 'page', 'sandbox.html'), sandbox);
    const page = await fetch(`${address}sandbox.html`);
    // A header and a meta tag both apply, so the usual header would narrow what this page allows
    // itself. `frame-ancestors` still has to be a header, because browsers ignore it in a meta
    // tag.
    expect(page.headers.get('content-security-policy')).toBe("frame-ancestors 'self'");
  });
});

it('has pages reloaded that were open before an update, and no others, before they go on in shared drawings', async () => {
  const page = join(root, 'other-page');
  await mkdir(page);
  const build = (version: string) => writeFile(join(page, 'index.html'), `<title>Tessary</title>${version}`);
  const start = async () => {
    const host = await startHost({ page, folder: join(root, 'updated'), username: 'ann', port: 0 });
    const origin = new URL(host.address).origin;
    // The served page carries a mark of its build in a meta tag, and pages send it back in
    // `X-Tessary-Page`.
    const buildServed = async () =>
      /tessary-host" content="([^"]+)"/.exec(await (await fetch(`${origin}/`)).text())![1];
    const answerTo = async (served: string) => {
      const headers = { 'X-Tessary-Page': served };
      const body = JSON.stringify({ op: 'sync', room: 'r' });
      return (await fetch(`${origin}/api`, { method: 'POST', headers, body })).status;
    };
    return { ...host, buildServed, answerTo };
  };
  await build('1');
  const before = await start();
  const first = await before.buildServed();
  // Built anew while the host runs: neither page could help it by being reloaded.
  await build('2');
  // The mark follows the file as it is served now, although the host has been running since before
  // the change.
  const second = await before.buildServed();
  expect(second).not.toBe(first);
  // The host itself is still the old one, so it asks nobody to reload, not even the page of the
  // first build.
  for (const served of [first, second, '']) expect(await before.answerTo(served)).toBe(404);
  before.server.close();
  const after = await start();
  // After the restart 426 asks the page of the first build to reload. The current page and one
  // without a mark get the ordinary 404.
  expect(await Promise.all([first, second, ''].map(after.answerTo))).toEqual([426, 404, 404]);
  after.server.close();
});

it('knows the pages that run, in any browser, until they are gone', async () => {
  const { origin } = new URL(address);
  const connect = async (session: string, protocols: string[], from?: string) => {
    // Browsers cannot add headers to a WebSocket, so the token travels as a second protocol beside
    // `tessary`.
    const line = new WebSocket(`${address}host/live?session=${session}`, protocols, { origin: from });
    // A refused handshake becomes null instead of an exception, so that refusals can be compared
    // like results.
    const opened = new Promise(resolve =>
      line.on('open', () => resolve(line)).on('error', () => resolve(null)),
    );
    return opened as Promise<WebSocket | null>;
  };
  expect(await connect('stranger', ['tessary', 'wrong'], origin)).toBe(null);
  expect(await connect('stranger', ['tessary'], origin)).toBe(null);
  expect(await connect('stranger', ['tessary', token], 'https://example.org')).toBe(null);
  // Unlike the plain requests above, a live connection needs an origin: without one it is refused
  // even with the right token.
  expect(await connect('stranger', ['tessary', token])).toBe(null);
  const page = await connect('s1', ['tessary', token], origin);
  // The host picks the name of the protocol for its reply and does not send the token back.
  expect(page!.protocol).toBe('tessary');
  expect(await json('live', {})).toEqual(['s1']);
  // Ends the connection without a closing handshake, as when a browser crashes. The host notices a
  // little later, hence the waiting.
  page!.terminate();
  await vi.waitFor(async () => expect(await json('live', {})).toEqual([]));
});

describe('others', () => {
  // Set by the first test of this group and used by the following ones, which cannot run alone.
  let bob: Entered;

  it('get an address of their own from who started the host, by a name that nobody else has', async () => {
    // Two invitations for one name at the same time: just one may succeed, or two people would
    // share a name.
    const both = await Promise.all([call('invite', { name: 'Bob' }), call('invite', { name: 'Bob' })]);
    expect(both.map(({ status }) => status).sort()).toEqual([200, 409]);
    bob = await enterHost(await both.find(({ ok }) => ok)!.json());
    expect(bob).toMatchObject({ username: 'Bob', folder: null });
    // Names are compared without regard to case, the owner's included. The others are refused as
    // empty, as a path, and for the space.
    for (const name of ['bob', 'ANN', '', '../x', 'a b'])
      expect((await call('invite', { name })).ok).toBe(false);
    expect(await json('people', {})).toEqual([{ uuid: bob.uuid, name: 'Bob', access: true }]);
    // Managing people is left to whoever started the host, so a valid token of someone else is not
    // enough.
    for (const operation of ['people', 'invite', 'readdress', 'withdraw'])
      expect((await call(operation, { name: 'Eve', uuid: bob.uuid }, undefined, bob.token)).status).toBe(403);
  });

  it('reach their own files and values alone', async () => {
    const path = '/Bob/Documents/mine';
    expect((await call('write', { path }, 'bob', bob.token)).status).toBe(200);
    await call('set', { key: 'k' }, '"bob"', bob.token);
    // The same key exists for each person separately, so the owner finds nothing under it.
    expect(await json('get', { key: 'k' })).toBe(null);
    // Not even the owner reaches another's files by that person's name.
    expect((await call('read', { path })).status).toBe(400);
    // Paths take names exactly: `/bob` is not `/Bob`, although an invitation treats the two as the
    // same.
    for (const other of ['/ann/Documents/private', '/ann', '/Bob/../../people.json', '/bob/Documents/mine'])
      expect((await call('read', { path: other }, undefined, bob.token)).status).toBe(400);
    expect(await json('readdir', { path: '/ann' })).not.toContainEqual(
      expect.objectContaining({ name: '.host' }),
    );
    // The link stays within the owner's folder, so a check for leaving it would not stop this. The
    // host's own folder has to be refused after links are resolved, too.
    await symlink(join(folder, '.host'), join(folder, 'Documents/others'));
    for (const way of ['/ann/.host', '/ann/Documents/others'])
      for (const operation of ['readdir', 'mkdir', 'stat'])
        expect((await call(operation, { path: `${way}/files/${bob.uuid}/Documents` })).status).toBe(403);
    expect((await call('delete', { path: '/ann/.host', recursive: '' })).status).toBe(403);
    expect((await call('rename', { path: '/ann/.host', name: 'x' })).status).toBe(403);
  });

  it('are out at once when their access is taken back, and find their files when they come again', async () => {
    const line = new WebSocket(`${address}host/live?session=b`, ['tessary', bob.token], {
      origin: new URL(address).origin,
    });
    await new Promise(resolve => line.on('open', resolve));
    // The owner's list stays empty, since it covers only the owner's own pages.
    expect(await json('live', {})).toEqual([]);
    // Listens before access is withdrawn, otherwise the close could come and go unheard.
    const ended = new Promise(resolve => line.on('close', resolve));
    const unused = await json('readdress', { uuid: bob.uuid });
    await call('withdraw', { uuid: bob.uuid });
    await ended;
    expect((await call('stat', { path: '/Bob' }, undefined, bob.token)).status).toBe(403);
    // An address handed out earlier but not yet opened loses its force together with the access.
    expect((await enterHost(unused)).token).toBeUndefined();
    expect(await json('people', {})).toMatchObject([{ name: 'Bob', access: false }]);
    // A new address restores access under the same identifier. The files belong to that, so they
    // are found again with the new token.
    const again = await enterHost(await json('readdress', { uuid: bob.uuid }));
    const found = await call('read', { path: '/Bob/Documents/mine' }, undefined, again.token);
    expect([again.uuid, await found.text()]).toEqual([bob.uuid, 'bob']);
  });
});

it('is reached from other machines only through a proxy that speaks https', async () => {
  const options = { page: join(root, 'page'), folder: join(root, 'other'), username: 'ann', port: 0 };
  // Listening beyond this machine is refused as long as no https address is given.
  await expect(startHost({ ...options, listen: '0.0.0.0' })).rejects.toThrow('https');
  // One has the wrong scheme, one has none, and one has a path behind the name.
  for (const wrong of ['http://draw.example.org', 'draw.example.org', 'https://draw.example.org/x'])
    await expect(startHost({ ...options, address: wrong })).rejects.toThrow('TESSARY_ADDRESS');
  const host = await startHost({ ...options, address: 'https://draw.example.org' });
  expect(host.address).toMatch(/^https:\/\/draw\.example\.org\/#key=/);
  const { port } = host.server.address() as AddressInfo;
  const key = host.address.split('#key=')[1];
  const enter = (headers: Record<string, string>) =>
    statusOf('POST /host/enter', { 'x-tessary-key': key, ...headers }, port);
  // Once a public address is set, the local name is no longer accepted, although the request
  // arrives on that port.
  expect(await enter({ host: `127.0.0.1:${port}` })).toBe(403);
  expect(await enter({ host: 'draw.example.org', origin: 'http://draw.example.org' })).toBe(403);
  // Comes last, since the key opens the door once. The two refusals before it did not use it up.
  expect(await enter({ host: 'draw.example.org', origin: 'https://draw.example.org' })).toBe(200);
  host.server.close();
});

it('nobody learns of the folders of this disk what they need not know', () => {
  // Built like the errors of node, which name the path in their message. The code has no entry of
  // its own among the disk errors, so the reply is made from the code alone and leaves the
  // original text out.
  const error = Object.assign(new Error(`EIO: i/o error, read '${folder}'`), { code: 'EIO' });
  expect(asHostError(error)).toMatchObject({ status: 500, message: expect.not.stringContaining(folder) });
});

it('files are not gone while the disk of the folder is', async () => {
  // Moving the folder away stands for a disk that was unplugged. A reply of 204 would tell the
  // page that its file was deleted, and a write that created the folder anew would put files in
  // the wrong place.
  await rename(folder, `${folder}-unplugged`);
  expect((await call('stat', { path: '/ann/Documents/private' })).status).toBe(503);
  expect((await call('write', { path: '/ann/Documents/new' }, 'x')).status).toBe(503);
  await rename(`${folder}-unplugged`, folder);
  // This file was written by the test about rights, and the folder has to be back for the test
  // that follows.
  expect((await call('stat', { path: '/ann/Documents/private' })).status).toBe(200);
});

it('values outlast the page', async () => {
  // A key is plain text and not a path, so its dots lead nowhere.
  expect(await json('get', { key: 'a/../b' })).toBe(null);
  await call('set', { key: 'a/../b' }, '{"x":1}');
  expect(await json('get', { key: 'a/../b' })).toEqual({ x: 1 });
  // With its quotes the value has 7,000,002 bytes, more than the host takes for one.
  expect((await call('set', { key: 'a/../b' }, JSON.stringify('x'.repeat(7e6)))).status).toBe(413);
  await call('del', { key: 'a/../b' });
  expect(await json('get', { key: 'a/../b' })).toBe(null);
});
