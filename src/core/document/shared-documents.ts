import type { Document } from './document';

/**
 * Documents that other people edit at the same time. Check this before restoring an earlier state of a whole
 * document, which would remove what others have drawn since.
 */
export const sharedDocuments = new WeakSet<Document>();
