/*
 * Runs a scripted HTTP service on a loopback port, points a real host at it, and checks both ends
 * of each exchange. A test fills `answers`, calls the host through `ask`, and compares the reply
 * with what the service noted in `asked`. The service takes one answer per request in order of
 * arrival, and an empty queue leaves a request hanging. The host and its `settings` object are
 * shared by the tests, so `beforeEach` puts back both lists and the timeout.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { encodePng } from '../../src/base/encode-png';
import { bytesToDataUrl } from '../../src/base/image-bytes';
import { enterHost } from '../../test/fixtures/enter-host';
import { startHost } from '../server';
import { GenerativeService } from './generative-service';
import { readPng } from './png-pictures';
import { type ServiceSettings, serviceFromEnvironment } from './service-settings';

interface Asked {
  url: string;
  authorization?: string;
  body: Buffer;
  type: string;
}

/** Hears when the host no longer listens to an endless answer. */
const left = vi.fn();
/**
 * The tests search replies for this text, so it must not occur in them for another reason.
 */
const KEY = 'secret-key';
// The flag affects only contexts made after it is set, which is why `gc` is then fetched from a
// new context and not from this one.
setFlagsFromString('--expose-gc');
const tidyUp: () => void = runInNewContext('gc');
const PIXEL = Buffer.from(encodePng([255, 0, 0, 255], 1, 1)).toString('base64');

let folder: string;
let service: Server;
/**
 * The host is started with this very object, and tests change `seconds` on it while the host runs.
 */
let settings: ServiceSettings;
let host: Server;
let address: string;
let access: Awaited<ReturnType<typeof enterHost>>;
let asked: Asked[] = [];
/** What the scripted service answers next: a status and a body, nothing at all, or so many bytes every 20 ms for ever. */
let answers: ([number, unknown, Record<string, string>?] | number | null)[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tessary-service-'));
  service = createServer(async (request, response) => {
    const { url = '', headers } = request;
    const { authorization, 'content-type': type = '' } = headers;
    // The body is read to its end before an answer is taken. `asked` is looked up before that
    // wait, so a late request lands in the list of the test that caused it, even if `beforeEach`
    // has since put a new one in place.
    asked.push({ url, authorization, type, body: await buffer(request) });
    // Both null and an empty queue fall through to the last branch, where the response is never
    // ended.
    const answer = answers.shift();
    if (typeof answer === 'number') {
      // The size decides which limit the host meets first: 2 ** 25 gives 32 MiB every 20 ms, while
      // 1 gives about 50 bytes in a second.
      const part = Buffer.alloc(answer, ' ');
      const writing = setInterval(() => response.write(part), 20);
      response.on('close', () => clearInterval(writing)).on('close', left);
    } else if (answer)
      response.writeHead(answer[0], { Location: '/elsewhere', ...answer[2] }).end(JSON.stringify(answer[1]));
    // Whoever waits long is still waited for after node has tidied up.
    else setTimeout(tidyUp, 200);
  });
  // Port 0 lets the system choose a free port, so the settings can be made only after the service
  // listens, and the host only after the settings.
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve));
  const { port } = service.address() as AddressInfo;
  settings = serviceFromEnvironment({
    TESSARY_AI_ADDRESS: `http://127.0.0.1:${port}/v1/`,
    TESSARY_AI_KEY: KEY,
    TESSARY_AI_MODEL: 'writer',
    TESSARY_AI_IMAGE_MODEL: 'painter',
  })!;
  const started = await startHost({ page: folder, folder, username: 'ann', port: 0, service: settings });
  host = started.server;
  access = await enterHost(started.address);
  address = access.address;
});
beforeEach(() => {
  asked = [];
  answers = [];
  settings.seconds = 300;
});
afterAll(async () => {
  // Requests that were left without an answer may still hold connections open, and `close` alone
  // would wait for them.
  service.closeAllConnections();
  service.close();
  host.close();
  await rm(folder, { recursive: true });
});

/**
 * The default token is read at each call, after `beforeAll` has set `access`. The reply is parsed
 * whatever its status, so refusals have to be JSON too.
 */
async function ask(operation: string, body: unknown, token = access.token): Promise<[number, unknown]> {
  const headers = { 'X-Tessary-Token': token };
  const response = await fetch(`${address}host/${operation}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
  });
  return [response.status, await response.json()];
}

it('passes questions on, and keeps the key to itself', async () => {
  expect(access).toMatchObject({ service: { isLocal: true } });
  expect(JSON.stringify(access)).not.toContain(KEY);
  answers = [[200, { choices: [{ message: { content: 'Hello' } }] }]];
  const image = `data:image/png;base64,${PIXEL}`;
  expect(await ask('chat', { prompt: 'Say hello', image })).toEqual([200, 'Hello']);
  expect(asked).toMatchObject([{ url: '/v1/chat/completions', authorization: `Bearer ${KEY}` }]);
  const [message] = JSON.parse(String(asked[0].body)).messages;
  expect(message.content[1]).toEqual({ type: 'image_url', image_url: { url: image } });
  // Nothing is queued for this call or the next, so the host has to refuse both by itself: passed
  // on, they would hang.
  expect(await ask('chat', { prompt: 'Say hello' }, 'wrong')).toMatchObject([403, { code: 'wrong_token' }]);
  expect(await ask('chat', { prompt: 'Look', image: 'http://127.0.0.1/' })).toMatchObject([400, {}]);
});

it('has pictures made in the nearest size, and answers with data', async () => {
  const refusal = { error: { message: "Unknown parameter: 'response_format'." } };
  answers = [
    [400, refusal],
    [200, { data: [{ b64_json: PIXEL }] }],
  ];
  const options = { ratio: { w: 3, h: 4 } };
  // The ratio 3:4 is 0.75, which lies nearer to 1024x1536 (0.67) than to a square (1). The second
  // request must be the first without the refused parameter, hence the exact comparison of its
  // body.
  expect(await ask('picture', { prompt: 'A fox', options })).toEqual([200, `data:image/png;base64,${PIXEL}`]);
  expect(JSON.parse(String(asked[1].body))).toEqual({
    model: 'painter',
    prompt: 'A fox',
    n: 1,
    size: '1024x1536',
  });
});

it('has several pictures made at once by models that refuse to be told about data', async () => {
  const refusal = [400, { error: { message: "Unknown parameter: 'response_format'." } }] as [number, unknown];
  const made = [200, { data: [{ b64_json: PIXEL }] }] as [number, unknown];
  // What was refused once is remembered by the host: this one has to be new.
  const settings = { address: `http://127.0.0.1:${(service.address() as AddressInfo).port}/v1`, model: 'x' };
  const fresh = new GenerativeService({ ...settings, imageModel: 'painter' });
  // The queue knows no callers. Three refusals come first because the three calls start together,
  // before one of them could learn from another.
  answers = [refusal, refusal, refusal, made, made, made];
  const { signal } = new AbortController();
  const pictures = await Promise.all([1, 2, 3].map(() => fresh.picture('A fox', 1, signal)));
  expect(pictures).toHaveLength(3);
});

it('reads answers in parts, and none that broke off', async () => {
  // Only the parts of type `text` count, joined without a separator: 'Good ' and 'day' give 'Good
  // day'.
  const content = [
    { type: 'thinking', text: 'Hm' },
    { type: 'text', text: 'Good ' },
    { type: 'text', text: 'day' },
  ];
  answers = [
    [200, { choices: [{ message: { content } }] }],
    [200, { choices: [{ finish_reason: 'length', message: { content: 'Half a' } }] }],
  ];
  expect(await ask('chat', { prompt: 'Hello' })).toEqual([200, 'Good day']);
  expect(await ask('chat', { prompt: 'Hello' })).toMatchObject([502, { code: 'broken_off' }]);
});

it('waits as long as a busy service asks for, unless that is too long', async () => {
  const busy = (seconds: string): [number, unknown, Record<string, string>] => [
    ...([429, { error: { message: 'Five a minute.' } }] as const),
    { 'Retry-After': seconds },
  ];
  // The first call uses two answers, since a wait of 0 seconds is accepted and the question
  // repeated. The second uses one and gives up at 600, which makes three requests in all.
  answers = [busy('0'), [200, { choices: [{ message: { content: 'Hello' } }] }], busy('600')];
  expect(await ask('chat', { prompt: 'Hello' })).toEqual([200, 'Hello']);
  expect(await ask('chat', { prompt: 'Hello' })).toMatchObject([502, { message: 'Five a minute.' }]);
  expect(asked).toHaveLength(3);
});

it('fetches pictures from nowhere but the service', async () => {
  const options = { ratio: { w: 1, h: 1 } };
  // The first address is on the same machine as the service but has another port, and that is
  // enough to be elsewhere.
  for (const url of ['http://127.0.0.1:1/x.png', 'file:///etc/passwd', 'http://169.254.169.254/latest']) {
    answers = [[200, { data: [{ url }] }]];
    expect(await ask('picture', { prompt: 'A fox', options })).toMatchObject([502, { code: 'elsewhere' }]);
  }
  answers = [
    [200, { data: [{ url: '/made/1.png' }] }],
    [302, {}],
  ];
  expect(await ask('picture', { prompt: 'A fox', options })).toMatchObject([502, { code: 'service_away' }]);
  // The redirect was not followed, or the last request would be for `/elsewhere`. The picture was
  // also asked for without the key.
  expect(asked.at(-1)).toMatchObject({ url: '/made/1.png', authorization: undefined });
});

it('has masks that are transparent where something is to be painted', async () => {
  answers = [[200, { data: [{ b64_json: PIXEL }] }]];
  const left = [0, 0, 0, 255];
  const png = (pixels: number[]) => bytesToDataUrl(encodePng(pixels, 2, 1), 'image/png');
  // The first image is the picture, the second its mask: black on the left to keep, white on the
  // right to paint.
  const images = [png([9, 9, 9, 255, 128, 128, 128, 255]), png([...left, 255, 255, 255, 255])];
  await ask('picture', { prompt: 'More', options: { ratio: { w: 2, h: 1 }, input_images: images } });
  // A multipart body can be taken apart only with the boundary from its content type, which is why
  // the service notes the type.
  const form = await new Response(new Uint8Array(asked[0].body), {
    headers: { 'Content-Type': asked[0].type },
  }).formData();
  expect([asked[0].url, form.get('size')]).toEqual(['/v1/images/edits', '1536x1024']);
  const mask = readPng(new Uint8Array(await (form.get('mask') as File).arrayBuffer()))!;
  // The mask has grown from 2x1 to the size asked for. Its first pixel is opaque (alpha 255, keep)
  // and its last transparent (alpha 0, paint).
  expect([mask.width, mask.height, mask.data[3], mask.data.at(-1)]).toEqual([1536, 1024, 255, 0]);
});

it('says what went wrong', async () => {
  const cases: [[number, unknown] | null, string][] = [
    [[401, { error: { message: `Wrong key ${KEY}` } }], 'key_refused'],
    [[400, { error: { code: 'content_policy_violation', message: 'no' } }], 'moderation_flagged'],
    [[429, { error: { code: 'insufficient_quota' } }], 'insufficient_funds'],
    [[200, ['nonsense']], 'odd_answer'],
    [null, 'too_slow'],
  ];
  for (const [answer, code] of cases) {
    answers = [answer];
    // Only the case without an answer has to run into the timeout, so that one alone gets a single
    // second.
    settings.seconds = answer ? 300 : 1;
    const [status, failure] = await ask('chat', { prompt: 'Hello' });
    expect([status > 400, failure]).toMatchObject([true, { code }]);
    expect(JSON.stringify(failure)).not.toContain(KEY);
  }
});

it('ends answers that have no end', async () => {
  // The first stream breaks the size limit within moments. The second stays tiny and can be ended
  // only by the clock.
  answers = [2 ** 25, 1];
  expect(await ask('chat', { prompt: 'Hello' })).toMatchObject([502, { code: 'too_large' }]);
  settings.seconds = 1;
  expect(await ask('chat', { prompt: 'Hello' })).toMatchObject([504, { code: 'too_slow' }]);
  // The service sees a connection close a little after the caller has its reply, so the count has
  // to be waited for.
  await vi.waitFor(() => expect(left).toHaveBeenCalledTimes(2));
});

it('refuses settings that can’t work', () => {
  const given = { TESSARY_AI_ADDRESS: 'http://localhost:8080/v1' };
  expect(serviceFromEnvironment({})).toBeUndefined();
  expect(() => serviceFromEnvironment(given)).toThrow('TESSARY_AI_MODEL');
  // The model is absent here as well, but the address is checked first and is the one named.
  expect(() => serviceFromEnvironment({ TESSARY_AI_ADDRESS: 'file:///x' })).toThrow('TESSARY_AI_ADDRESS');
});
