import { type Late, loadOnce } from './load-once';

const missing = new Set<Late<unknown>>();
/** Modules that were requested by `now` but not loaded yet. */
const missed = new Set<Late<unknown>>();
const listeners = new Set<() => void>();

/**
 * Declares a module for measuring, drawing or changing artwork that an empty document doesn't need. Documents
 * from files wait until all of them are loaded (`artworkReady`). Code that needs the module synchronously
 * uses `now`.
 */
export function artworkModule<T>(fetch: () => Promise<T>): Late<T> {
  const late = loadOnce(fetch, () => {
    missing.delete(late);
    if (missed.delete(late)) for (const listener of listeners) listener();
  });
  missing.add(late);
  return late;
}

/** Resolves when all artwork modules are loaded. */
export async function artworkReady(): Promise<void> {
  // Loading a module can add further ones.
  while (missing.size) await Promise.all([...missing].map(late => late()));
}

/**
 * Returns the module if it is loaded. Otherwise it is loaded, and then everything is measured and drawn
 * again. The caller has to do without it until then.
 */
export function now<T>(late: Late<T>): T | undefined {
  if (!late.value) {
    missed.add(late);
    late().catch(() => {});
  }
  return late.value;
}

/** Calls `listener` whenever a module has loaded that `now` couldn't return before. Used to clear caches. */
export function onArtworkModule(listener: () => void): void {
  listeners.add(listener);
}
