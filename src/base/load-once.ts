import { untilIdle } from './time-slices';
import { UserError } from './user-error';

/** Loads something when it is first called, and caches it. After a failure, the next call tries again. */
export interface Late<T> {
  (): Promise<T>;
  /** Set once it is loaded. */
  readonly value?: T;
}

/** Also shown after an update of the program has replaced the old modules. */
export const MISSING_PART_ADVICE =
  "Check the connection and try again. If that doesn't help, save your work and reload the page.";

export const MISSING_PART = `A part of the program could not be loaded. ${MISSING_PART_ADVICE}`;

const waiting = new Set<Late<unknown>>();
let hasFailed = false;

/**
 * Style sheets that failed to load. When their modules are requested again, the browser doesn't reload them.
 */
const missingStyles = new Set<HTMLLinkElement>();
globalThis.document?.addEventListener?.(
  'error',
  ({ target }) => {
    if (target instanceof HTMLLinkElement && target.rel === 'stylesheet') missingStyles.add(target);
  },
  true,
);

/**
 * Rejects if there is no connection. Firefox never retries a module that once failed to load, so that the
 * feature would be missing until the page is reloaded. A host on the same machine is available even when the
 * browser is offline.
 */
async function connected(): Promise<void> {
  const isDoubtful = hasFailed || globalThis.navigator?.onLine === false;
  if (!isDoubtful || !globalThis.document) return;
  await fetch(document.baseURI, { cache: 'no-store' });
  for (const link of missingStyles) link.replaceWith(link.cloneNode());
  missingStyles.clear();
}

/** Resolves when the page is idle. Without a connection, it tries again every few seconds. */
async function idleAndConnected(): Promise<void> {
  await untilIdle(500);
  await connected().catch(async () => {
    await new Promise(resolve => setTimeout(resolve, 5000));
    await idleAndConnected();
  });
}

/**
 * Declares a module that the first drawing doesn't need: `const picker = loadOnce(() => import('./picker'))`,
 * later `(await picker()).open()`. Modules that aren't requested are loaded in idle time, so that users
 * rarely wait. Import large, rarely needed modules directly where they are used instead.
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

/** Loads all modules that haven't been requested yet, one after another. Awaits `ready` before each. */
export async function loadAhead(ready: () => Promise<unknown> = idleAndConnected): Promise<void> {
  for (const late of waiting) {
    await ready();
    // If this fails, it is tried again when the module is needed.
    await late().catch(() => {});
  }
}
