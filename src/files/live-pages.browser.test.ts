import { expect, it, vi } from 'vitest';
import { liveSessions } from './live-pages';

it('a page that is busy for a moment counts as running, also where browsers have no locks', async () => {
  const locks = vi.spyOn(navigator, 'locks', 'get').mockReturnValue(undefined as unknown as LockManager);
  const page = new BroadcastChannel('tessary-recovery');
  page.onmessage = () => setTimeout(() => page.postMessage({ type: 'pong', session: 'busy' }), 500);
  expect([...(await liveSessions())]).toContain('busy');
  page.close();
  locks.mockRestore();
});
