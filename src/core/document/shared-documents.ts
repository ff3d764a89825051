import { UserError } from '../../base/user-error';
import type { Document } from './document';
import type { Asset } from './node';

/**
 * Documents that other people edit at the same time. Whoever would put a whole document back to an earlier state asks
 * first: it would take away what others have drawn since.
 */
export const sharedDocuments = new WeakSet<Document>();

/** Characters of the largest picture that can travel to others. */
export const LARGEST_SHARED_PICTURE = 15_900_000;

/** Fails for a picture that nobody else could get, so that it isn't placed in vain. */
export function refuseUnshareable(doc: Document, { data }: Asset): void {
  if (sharedDocuments.has(doc) && data.length > LARGEST_SHARED_PICTURE)
    throw new UserError(
      'This picture is too large for a shared drawing: it can have up to 11 MB. Make it smaller, then place it again.',
    );
}
