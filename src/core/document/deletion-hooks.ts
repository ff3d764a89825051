import type { Document } from './document';

/**
 * Called in the open transaction before nodes are deleted with their descendants. Hooks move what other nodes
 * still need to nodes that stay, and call `keep` for nodes that must not be deleted.
 */
export type DeletionHook = (doc: Document, ids: readonly string[], keep: (id: string) => unknown) => void;

/** Called for every deletion by a command. Undo and collaborators' changes already contain the results. */
export const deletionHooks = new Set<DeletionHook>();
