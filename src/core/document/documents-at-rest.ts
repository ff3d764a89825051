import { isCancelled } from '../../base/long-work';
import { Document } from './document';

/** Documents as they were at some moment, which long work reads while the user goes on editing. */
export const documentsAtRest = new Set<Document>();

/**
 * Each makes anew what the program finds out beside the user's steps, such as the trace of another picture: nobody else
 * does it in a document at rest, and files would show the old one.
 */
export const renewals = new Set<(still: Document, signal?: AbortSignal) => Promise<unknown>>();

/** To be awaited by whoever has changed a document at rest. */
export async function renewed(still: Document, signal?: AbortSignal): Promise<void> {
  for (const renew of renewals) await renew(still, signal);
}

/**
 * Runs work on a document as it is now. Records are shared, so that nothing is made a second time. What was cancelled
 * answers nothing, also where the work has noticed too late.
 */
export async function atRest<T>(
  doc: Document,
  work: (still: Document) => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  const still = new Document();
  for (const [id, node] of doc.nodes) {
    // How an area text is set depends on others, by which it is told from the one that is being edited.
    const isReshaped = node.type === 'text' && node.kind === 'area';
    still.nodes.set(id, isReshaped ? { ...node } : node);
  }
  for (const [id, asset] of doc.assets) still.assets.set(id, asset);
  documentsAtRest.add(still);
  try {
    await renewed(still, signal).catch(error => {
      // The user was told what failed in the open document, and the window shows no more either.
      if (isCancelled(error)) throw error;
    });
    const result = await work(still);
    signal?.throwIfAborted();
    return result;
  } finally {
    documentsAtRest.delete(still);
  }
}
