import type { Document } from './document';

/**
 * Called in the open transaction just before the nodes go, with everything below them. What others still need of
 * them moves on to those that stay; what has to stay itself is handed to `keep`.
 */
export type DeletionHook = (doc: Document, ids: readonly string[], keep: (id: string) => unknown) => void;

/** Every deletion passes here, whichever command makes it; undo and collaborators' changes bring their own results. */
export const deletionHooks = new Set<DeletionHook>();
