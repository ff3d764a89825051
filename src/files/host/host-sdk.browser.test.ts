import { afterEach, expect, it, vi } from 'vitest';
import { createHostSdk } from './host-sdk';

afterEach(() => vi.restoreAllMocks());

/** A host that was started again, and so has another token than the page knows. */
function restartedHost(uuid: string): void {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    if (address === '/host/enter') return Response.json({ token: 'new', uuid });
    const { 'X-Tessary-Token': token } = request!.headers as Record<string, string>;
    if (token === 'new') return Response.json({ name: 'a', path: '/ann/a' });
    return Response.json({ code: 'wrong_token', message: 'Only the page' }, { status: 403 });
  });
}

const access = { token: 'old', username: 'ann', uuid: 'ann-1', folder: '/home/ann/Tessary' };

it('a page goes on saving after its host was started anew, but not with the files of somebody else', async () => {
  const { fs } = createHostSdk(access);
  restartedHost('bob-1');
  await expect(fs.write('/ann/a', 'x')).rejects.toThrow('Only the page');
  restartedHost('ann-1');
  expect(await fs.write('/ann/a', 'x')).toMatchObject({ path: '/ann/a' });
});

it('says what to do when the host has ended', async () => {
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  const { fs } = createHostSdk(access);
  await expect(fs.read('/ann/a')).rejects.toThrow('Start Tessary again');
});
