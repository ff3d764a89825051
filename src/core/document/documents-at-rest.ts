import { isCanceled } from '../../base/long-work';
import { Document } from './document';

/** Snapshots of documents that long jobs read while the user keeps editing. */
export const documentsAtRest = new Set<Document>();

/**
 * Update what the program computes in the background, such as the tracing of a replaced picture. Nothing else
 * does so in a snapshot, and files would contain the old result.
 */
export const renewals = new Set<(still: Document, signal?: AbortSignal) => Promise<unknown>>();

/** Must be awaited after a snapshot was changed. */
export async function renewed(still: Document, signal?: AbortSignal): Promise<void> {
  for (const renew of renewals) await renew(still, signal);
}

/**
 * Runs a job on a snapshot of a document. Records are shared, so that caches stay valid. Throws if the job
 * was canceled, even if the job noticed it too late.
 */
export async function atRest<T>(
  doc: Document,
  work: (still: Document) => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  const still = new Document();
  for (const [id, node] of doc.nodes) {
    // The layout of area text depends on other nodes. A new record separates it from the text being edited.
    const isReshaped = node.type === 'text' && node.kind === 'area';
    still.nodes.set(id, isReshaped ? { ...node } : node);
  }
  for (const [id, asset] of doc.assets) still.assets.set(id, asset);
  documentsAtRest.add(still);
  try {
    await renewed(still, signal).catch(error => {
      // The user has seen this error in the open document, and the canvas shows the same result.
      if (isCanceled(error)) throw error;
    });
    const result = await work(still);
    signal?.throwIfAborted();
    return result;
  } finally {
    documentsAtRest.delete(still);
  }
}
