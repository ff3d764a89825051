import type { Document } from './document';
import type { Transaction } from './history';
import { stepEndings } from './step-endings';

/**
 * Previews the changes of a dialog on the document and reverts them. Only `commit` creates an undo step.
 * While something is shown the document has an open transaction, so call `clear` before another one begins.
 */
export class PreviewTransaction {
  readonly doc: Document;
  /** The undo text. */
  readonly label: string;
  tx: Transaction | null = null;
  disposed = false;
  /** Counts requests, so that outdated results can be ignored. */
  private asked = 0;

  constructor(doc: Document, label: string) {
    this.doc = doc;
    this.label = label;
  }

  /** Replaces the current preview by the changes of `edit`. Does nothing once disposed. */
  show<T>(edit: () => T): T | undefined {
    if (this.disposed) return undefined;
    this.asked++;
    // Reuse the transaction: drawing caches pictures of what a transaction leaves unchanged.
    if (this.tx && this.tx === this.doc.tx) this.tx.restart();
    else this.tx = this.doc.begin(this.label);
    try {
      const result = edit();
      // Also show the changes that will follow when the step ends.
      for (const end of stepEndings) end(this.doc, this.tx.before);
      const { changed, structural } = this.tx;
      // While a transaction is open, documents don't report nodes that were only added, removed or moved.
      if (structural) this.doc.emit('change', { ids: new Set(changed), structural, live: true });
      return result;
    } catch (error) {
      this.clear();
      throw error;
    }
  }

  /**
   * Shows a result as soon as it is available, unless something else was shown, cleared or requested
   * meanwhile.
   */
  async showLatest<T>(result: Promise<T>, edit: (result: T) => unknown): Promise<void> {
    const asked = ++this.asked;
    const value = await result;
    if (asked === this.asked) this.show(() => edit(value));
  }

  clear(): void {
    this.asked++;
    const { tx } = this;
    this.tx = null;
    tx?.cancel();
  }

  /** Keeps the preview as one undo step. Returns whether there was one. */
  commit(): boolean {
    const { tx } = this;
    this.tx = null;
    tx?.commit();
    return !!tx;
  }

  /** Ends the preview when the dialog closes. Later results are ignored. */
  dispose(): void {
    this.clear();
    this.disposed = true;
  }
}
