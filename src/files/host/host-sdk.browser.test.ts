import { afterEach, expect, it, vi } from 'vitest';
import { createHostSdk } from './host-sdk';

afterEach(() => vi.restoreAllMocks());

/** A host that was started again, and so has another token than the page knows. */
function restartedHost(username: string): void {
  const page = `<meta name="tessary-host" content='${JSON.stringify({ token: 'new', username })}' />`;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    if (address === '/') return new Response(page);
    const { 'X-Tessary-Token': token } = request!.headers as Record<string, string>;
    if (token === 'new') return Response.json({ name: 'a', path: '/ann/a' });
    return Response.json({ code: 'wrong_token', message: 'Only the page' }, { status: 403 });
  });
}

it('a page goes on saving after its host was started anew, but not with the files of somebody else', async () => {
  const { fs } = createHostSdk({ token: 'old', username: 'ann', folder: '/home/ann/Tessary' });
  restartedHost('bob');
  await expect(fs.write('/ann/a', 'x')).rejects.toThrow('Only the page');
  restartedHost('ann');
  expect(await fs.write('/ann/a', 'x')).toMatchObject({ path: '/ann/a' });
});

it('says what to do when the host has ended', async () => {
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  const { fs } = createHostSdk({ token: 'old', username: 'ann', folder: '/home/ann/Tessary' });
  await expect(fs.read('/ann/a')).rejects.toThrow('Start Tessary again');
});
