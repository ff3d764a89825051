import type { Document } from './document';

/**
 * Documents that other people edit at the same time. Whoever would put a whole document back to an earlier state asks
 * first: it would take away what others have drawn since.
 */
export const sharedDocuments = new WeakSet<Document>();
