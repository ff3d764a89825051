import { afterEach, expect, it, vi } from 'vitest';
import { classifyStorageError } from '../store/storage-errors';
import { hashOf } from './host-access';
import { createHostSdk } from './host-sdk';

afterEach(() => vi.restoreAllMocks());

const access = { token: 'old', username: 'ann', uuid: 'ann-1', folder: '/home/ann/Tessary' };

/** A host that was started again, and so has another token than the page knows. This browser has no secret here. */
function restartedHost(uuid: string, known = ''): void {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const { pathname, searchParams } = new URL(String(address), location.href);
    if (pathname === '/host/prove')
      return Response.json(
        await hashOf(`${await hashOf(known)} ${location.host} ${searchParams.get('challenge')}`),
      );
    if (pathname === '/host/enter') return Response.json({ token: 'new', uuid });
    const { 'X-Tessary-Token': token } = request!.headers as Record<string, string>;
    if (token === 'new') return Response.json({ name: 'a', path: '/ann/a' });
    return Response.json({ code: 'wrong_token', message: 'Only the page' }, { status: 403 });
  });
}

it('a page goes on saving after its host was started anew, but not with the files of somebody else', async () => {
  const { fs } = createHostSdk(access);
  restartedHost('bob-1');
  await expect(fs.write('/ann/a', 'x')).rejects.toThrow('somebody else');
  restartedHost('ann-1');
  expect(await fs.write('/ann/a', 'x')).toMatchObject({ path: '/ann/a' });
});

it('a proxy that answers for a host that is just starting again is no other host', async () => {
  const { fs } = createHostSdk(access);
  const answer = new Response('<h1>Bad Gateway</h1>', {
    status: 502,
    headers: { 'Content-Type': 'text/html' },
  });
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => answer.clone());
  for (const _ of 'ab') {
    const failure = await fs.read('/ann/a').catch(error => error);
    expect(classifyStorageError(failure)).toMatchObject({ kind: 'offline', transient: true });
  }
  restartedHost('ann-1');
  expect(await fs.write('/ann/a', 'x')).toMatchObject({ path: '/ann/a' });
});

it('whoever takes the address of a host that has ended gets nothing, and the user a sentence', async () => {
  const { fs } = createHostSdk(access);
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  await expect(fs.read('/ann/a')).rejects.toThrow('Start Tessary again');
  restartedHost('ann-1', 'a guess');
  await expect(fs.write('/ann/a', 'my drawing')).rejects.toThrow('another program');
  const asked = vi
    .mocked(fetch)
    .mock.calls.map(([address, request]) => [String(address).split('?')[0], request]);
  expect(asked.at(-1)).toEqual(['/host/prove', { method: 'POST' }]);
  expect(asked).not.toContainEqual(['/host/write', expect.anything()]);
});
