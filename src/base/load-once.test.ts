import { afterEach, expect, it, vi } from 'vitest';
import { loadOnce } from './load-once';

afterEach(() => vi.unstubAllGlobals());

it('asks for no module without a connection, and for it again when there is one', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const answers = vi.fn().mockRejectedValueOnce(new TypeError('offline')).mockResolvedValue(new Response());
  vi.stubGlobal('fetch', answers);
  vi.stubGlobal('document', { baseURI: 'http://127.0.0.1/' });
  vi.stubGlobal('navigator', { onLine: false });
  const load = vi.fn(async () => 'module');
  const late = loadOnce(load);
  await expect(late()).rejects.toThrow(/could not be loaded/);
  expect(load).not.toHaveBeenCalled();
  // On a machine without a network, the program's own host is still available.
  expect(await late()).toBe('module');
});
