import type { CloudPages } from '../shell/app/cloud-sdk';

const CHANNEL = 'tessary-recovery';
const LOCK = 'tessary-page:';

/**
 * Lets other pages of the program know, for as long as this one lives, that `session` is running. Those in other
 * browsers learn it from the storage that they share, if that keeps count of its `pages`.
 */
export function announceSession(session: string, pages?: CloudPages): void {
  pages?.announce(session);
  try {
    const channel = new BroadcastChannel(CHANNEL);
    channel.onmessage = ({ data }) => {
      if (data?.type === 'ping') channel.postMessage({ type: 'pong', session });
    };
  } catch {
    // Without a channel the lock still tells.
  }
  // The browser gives the lock up when the page is gone, however it went.
  navigator.locks?.request(LOCK + session, () => new Promise(() => {})).catch(() => {});
}

/** Without https browsers have no locks, so that busy pages need time for an answer: their work is not to be recovered. */
const patience = () => (navigator.locks ? 250 : 2000);

/**
 * The sessions of all running pages. Each answers a call; a page that is too busy to answer in time is known by
 * the lock that it holds.
 */
export async function liveSessions(pages?: CloudPages, wait = patience()): Promise<Set<string>> {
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
    // Nobody can be called.
  }
  return live;
}
