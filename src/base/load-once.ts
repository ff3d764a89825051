import { untilIdle } from './time-slices';
import { UserError } from './user-error';

/** Fetches something when it is first called, and keeps it. What has failed is tried again with the next call. */
export interface Late<T> {
  (): Promise<T>;
  /** There once it has arrived. */
  readonly value?: T;
}

/** Also said after an update of the program, which has taken the old modules away. */
export const MISSING_PART =
  'A part of the program could not be loaded. Check the connection and try again. If Tessary was updated meanwhile, ' +
  'save your work and reload the page.';

const waiting = new Set<Late<unknown>>();
let hasFailed = false;

/**
 * Fails without a connection. Firefox never asks again for a module that it once failed to fetch, so that a feature
 * asked for in vain would be missing until the page is loaded anew. Offline, a host on this machine still answers.
 */
async function connected(): Promise<void> {
  const isDoubtful = hasFailed || globalThis.navigator?.onLine === false;
  if (isDoubtful && globalThis.document) await fetch(document.baseURI, { method: 'HEAD', cache: 'no-store' });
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

/** Fetches one after the other what nobody has asked for yet, each when `idle` says so. */
export async function loadAhead(idle: () => Promise<unknown> = () => untilIdle(500)): Promise<void> {
  for (const late of waiting) {
    await idle();
    // What fails is tried again when it is needed.
    await connected().catch(
      () => new Promise(resolve => addEventListener('online', resolve, { once: true })),
    );
    await late().catch(() => {});
  }
}
