import { untilIdle } from './time-slices';
import { UserError } from './user-error';

/** Fetches something when it is first called, and keeps it. What has failed is tried again with the next call. */
export interface Late<T> {
  (): Promise<T>;
  /** There once it has arrived. */
  readonly value?: T;
}

/** Also right after an update of the program, which has taken the old modules away. */
export const MISSING_PART_ADVICE =
  "Check the connection and try again. If that doesn't help, save your work and reload the page.";

export const MISSING_PART = `A part of the program could not be loaded. ${MISSING_PART_ADVICE}`;

const waiting = new Set<Late<unknown>>();
let hasFailed = false;

/** Style sheets that could not be fetched. The modules that need them come without them when they are asked for again. */
const missingStyles = new Set<HTMLLinkElement>();
globalThis.document?.addEventListener?.(
  'error',
  ({ target }) => {
    if (target instanceof HTMLLinkElement && target.rel === 'stylesheet') missingStyles.add(target);
  },
  true,
);

/**
 * Fails without a connection. Firefox never asks again for a module that it once failed to fetch, so that a feature
 * asked for in vain would be missing until the page is loaded anew. Offline, a host on this machine still answers.
 */
async function connected(): Promise<void> {
  const isDoubtful = hasFailed || globalThis.navigator?.onLine === false;
  if (!isDoubtful || !globalThis.document) return;
  await fetch(document.baseURI, { cache: 'no-store' });
  for (const link of missingStyles) link.replaceWith(link.cloneNode());
  missingStyles.clear();
}

/** Settles when the page has nothing else to do. Without a connection it looks for one every few seconds. */
async function idleAndConnected(): Promise<void> {
  await untilIdle(500);
  await connected().catch(async () => {
    await new Promise(resolve => setTimeout(resolve, 5000));
    await idleAndConnected();
  });
}

/**
 * For modules that the first drawing doesn't need: `const picker = loadOnce(() => import('./picker'))`, later
 * `(await picker()).open()`. Those that nobody has called are fetched in idle time, so that hardly anybody waits for
 * one. What is large and seldom needed is imported where it is used, without this.
 */
export function loadOnce<T>(load: () => Promise<T>, arrived = () => {}): Late<T> {
  let coming: Promise<T> | undefined;
  const late: { (): Promise<T>; value?: T } = () => {
    coming ??= connected()
      .then(load)
      .then(
        value => {
          hasFailed = false;
          waiting.delete(late);
          late.value = value;
          arrived();
          return value;
        },
        error => {
          coming = undefined;
          hasFailed = true;
          console.warn(error);
          throw new UserError(MISSING_PART);
        },
      );
    return coming;
  };
  waiting.add(late);
  return late;
}

/** Fetches one after the other what nobody has asked for yet, each when `ready` says so. */
export async function loadAhead(ready: () => Promise<unknown> = idleAndConnected): Promise<void> {
  for (const late of waiting) {
    await ready();
    // What fails is tried again when it is needed.
    await late().catch(() => {});
  }
}
