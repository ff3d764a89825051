import { type Late, loadOnce } from './load-once';

const missing = new Set<Late<unknown>>();
/** Those that somebody has done without. */
const missed = new Set<Late<unknown>>();
const listeners = new Set<() => void>();

/**
 * For modules that artwork is measured, drawn or changed with, though an empty document needs none of them. Documents
 * from files wait until all are there (`artworkReady`). Whoever needs one at once asks `now`.
 */
export function artworkModule<T>(fetch: () => Promise<T>): Late<T> {
  const late = loadOnce(fetch, () => {
    missing.delete(late);
    if (missed.delete(late)) for (const listener of listeners) listener();
  });
  missing.add(late);
  return late;
}

/** Resolves when every kind of artwork can be drawn. */
export async function artworkReady(): Promise<void> {
  // One may bring others.
  while (missing.size) await Promise.all([...missing].map(late => late()));
}

/**
 * The module if it is here. Else it is fetched, and everything is measured and drawn again when it has come: until then
 * the caller does without.
 */
export function now<T>(late: Late<T>): T | undefined {
  if (!late.value) {
    missed.add(late);
    late().catch(() => {});
  }
  return late.value;
}

/** Calls back whenever a module has come that was missed before, for all that keeps what was made without it. */
export function onArtworkModule(listener: () => void): void {
  listeners.add(listener);
}
