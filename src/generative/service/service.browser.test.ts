import { afterEach, describe, expect, it, vi } from 'vitest';
import { openApp, pressInDialog } from '../../../test/fixtures/open-app';
import { drawnPicture, platformWith, scriptedService } from '../../../test/fixtures/scripted-service';
import type { App } from '../../shell/app/app';
import { askChat, generativeAvailability, requireGenerative } from './access';
import { answerText, cleanAnswer, parseJsonAnswer } from './answers';
import { downloadPicture } from './download-picture';
import { describeGenerativeError } from './failures';
import { nearestAspectRatio, promptTitle } from './prompt-text';

let app: App | undefined;
afterEach(() => {
  vi.restoreAllMocks();
  app?.destroy();
  app = undefined;
});

describe('the service', () => {
  const signedIn = { username: 'ada' };
  const cirrane = platformWith(scriptedService({}));

  it('can be used when there is a network, a service and somebody signed in, in this order', () => {
    expect(generativeAvailability({ cirrane, user: signedIn })).toEqual({ ok: true });
    expect(generativeAvailability({ cirrane, user: null })).toMatchObject({ reason: 'signedOut' });
    const noChat = { ...cirrane, ai: {} };
    expect(generativeAvailability({ cirrane: noChat, user: signedIn })).toMatchObject({
      reason: 'unavailable',
    });
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    expect(generativeAvailability({ cirrane: null, user: null })).toMatchObject({ reason: 'offline' });
    const onThisMachine = { ...cirrane, ai: { ...cirrane.ai, isLocal: true } };
    expect(generativeAvailability({ cirrane: onThisMachine, user: signedIn })).toEqual({ ok: true });
  });

  it('offers to sign in, and says nothing when that is declined', async () => {
    app = await openApp(() => {}, { sdk: cirrane });
    app.user = null;
    const refused = requireGenerative(app);
    await pressInDialog('Cancel');
    expect(await refused).toBeNull();
  });

  it('fails with a sentence, or with that of whoever canceled', async () => {
    const { ai } = scriptedService({ chat: [Object.assign(new Error('x'), { code: 'insufficient_funds' })] });
    const provider = { chat: ai.chat!, txt2img: ai.txt2img! };
    await expect(askChat(provider, 'hello')).rejects.toMatchObject({
      name: 'GenerativeError',
      message: 'Your Cirrane AI balance is too low for this request.',
    });
    const cancelling = new AbortController();
    const never = { ...provider, chat: () => new Promise(() => {}) };
    const waiting = askChat(never, 'hello', { signal: cancelling.signal });
    cancelling.abort();
    await expect(waiting).rejects.toMatchObject({ name: 'AbortError' });
  });

  it.each([
    [{ code: 'request_timeout', message: 'stopped for safety' }, /^stopped for safety$/],
    [{ code: 'moderation_flagged', message: 'no' }, /content filter/],
    [{ code: 'insufficient_funds', message: 'Your quota ends in May.' }, /ends in May/],
    [{ error: { code: 'token_auth_failed' } }, /session expired/],
    [new TypeError('Failed to fetch'), /could not be reached/],
    [{ message: 'own', error: { message: 'nested' } }, /^nested$/],
    [{ error: 'just a text' }, /^just a text$/],
    [{}, /did not go through/],
    [new Error('<!doctype html><title>502</title>'), /did not go through/],
    ['no '.repeat(9000), /^no .*…$/],
  ])('describes %o', (failure, sentence) => {
    expect(describeGenerativeError(failure)).toMatch(sentence);
    expect(describeGenerativeError(failure).length).toBeLessThan(301);
  });
});

describe('answers', () => {
  it('are read in all their forms', () => {
    expect(answerText({ message: { content: ['Hel', { text: 'lo' }, {}] } })).toBe('Hello');
    expect(answerText({ toString: () => 'own' })).toBe('own');
    expect(answerText({ anything: 1 })).toBe('');
    expect(() => answerText('spam '.repeat(100_000))).toThrow(/unexpected form/);
    expect(cleanAnswer('```text\n“Fresh bread”\n```')).toBe('Fresh bread');
    expect(cleanAnswer('"Yes" or "no"')).toBe('"Yes" or "no"');
    expect(cleanAnswer('<think>Bread?\nFresh.</think>\n\nText:\n"""Fresh bread"""')).toBe('Fresh bread');
    expect(cleanAnswer('Bread?</think>Fresh bread')).toBe('Fresh bread');
    expect(cleanAnswer('<think>Bread? Or')).toBe('');
  });

  it('hold lists and objects among sentences', () => {
    expect(parseJsonAnswer('Here it is:\n```json\n["a", "b"]\n```\nEnjoy!')).toEqual(['a', 'b']);
    expect(parseJsonAnswer('{"text": "a"}', 'object')).toEqual({ text: 'a' });
    for (const text of ['none', '["open', '] [', '{"a": 1}'])
      expect(() => parseJsonAnswer(text)).toThrow('The answer came back in an unexpected form. Try again.');
  });

  it('become pixels, never more than are needed', async () => {
    const large = await drawnPicture(3000, 1500, context => {
      context.fillStyle = '#ff0000';
      context.fillRect(0, 0, 3000, 1500);
    });
    const { width, height, data } = await downloadPicture({ src: large });
    expect([width, height, ...data.subarray(0, 4)]).toEqual([1024, 512, 255, 0, 0, 255]);
    await expect(downloadPicture({})).rejects.toThrow('No picture came back. Try again.');
    await expect(downloadPicture('data:image/png;base64,')).rejects.toThrow('The answer was not a picture.');
  });
});

it('names and proportions', () => {
  expect(promptTitle('  a  fox ')).toBe('A fox');
  expect(promptTitle('')).toBe('Untitled');
  expect(promptTitle(`${'x'.repeat(46)} ${'y'.repeat(13)}`)).toBe(`X${'x'.repeat(45)}…`);
  const ratio = (w: number, h: number) => Object.values(nearestAspectRatio(w, h)).join(':');
  expect([ratio(612, 792), ratio(1920, 1080), ratio(1, 2), ratio(0, 5)]).toEqual([
    '3:4',
    '16:9',
    '9:16',
    '1:1',
  ]);
});
