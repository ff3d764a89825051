import type { CloudPages } from '../shell/app/cloud-sdk';

const CHANNEL = 'tessary-recovery';
const LOCK = 'tessary-page:';

/**
 * Announces the session of this page to other pages until it closes. Pages in other browsers learn of it
 * through the shared storage, if that supports `pages`.
 */
export function announceSession(session: string, pages?: CloudPages): void {
  pages?.announce(session);
  try {
    const channel = new BroadcastChannel(CHANNEL);
    channel.onmessage = ({ data }) => {
      if (data?.type === 'ping') channel.postMessage({ type: 'pong', session });
    };
  } catch {
    // Without a channel, the lock below is enough.
  }
  // The browser releases the lock when the page is gone, even after a crash.
  navigator.locks?.request(LOCK + session, () => new Promise(() => {})).catch(() => {});
}

/**
 * Milliseconds to wait for answers. Without https there are no locks, so busy pages need more time to answer.
 * Otherwise their work would be offered for recovery.
 */
const patience = () => (navigator.locks ? 250 : 2000);

/**
 * Returns the sessions of all running pages. Pages answer a ping; those that are too busy are found by their
 * lock.
 */
export async function liveSessions(pages?: CloudPages): Promise<Set<string>> {
  const wait = patience();
  const live = new Set(await pages?.running().catch(() => []));
  const held = await navigator.locks?.query().catch(() => null);
  for (const { name } of held?.held ?? []) if (name?.startsWith(LOCK)) live.add(name.slice(LOCK.length));
  try {
    const channel = new BroadcastChannel(CHANNEL);
    channel.onmessage = ({ data }) => {
      if (data?.type === 'pong') live.add(String(data.session));
    };
    channel.postMessage({ type: 'ping' });
    await new Promise(resolve => setTimeout(resolve, wait));
    channel.close();
  } catch {
    // Without a channel, only the locks count.
  }
  return live;
}
