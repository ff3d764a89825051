import type { Document } from './document';
import type { Transaction } from './history';
import { stepEndings } from './step-endings';

/**
 * Shows on the document what a dialog would do, and takes it back again. Only `commit` makes an undo step. While
 * something is shown the document has an open transaction, so `clear` it before another one begins.
 */
export class PreviewTransaction {
  readonly doc: Document;
  /** The undo text. */
  readonly label: string;
  tx: Transaction | null = null;
  disposed = false;
  /** Counts what was asked for, so that a late result knows whether it is still wanted. */
  private asked = 0;

  constructor(doc: Document, label: string) {
    this.doc = doc;
    this.label = label;
  }

  /** Puts what `edit` does in the place of what was shown before; does nothing once disposed. */
  show<T>(edit: () => T): T | undefined {
    if (this.disposed) return undefined;
    this.asked++;
    // Drawing keeps pictures of what one transaction leaves as it is.
    if (this.tx && this.tx === this.doc.tx) this.tx.restart();
    else this.tx = this.doc.begin(this.label);
    try {
      const result = edit();
      // What follows from it once it is kept is seen, too.
      for (const end of stepEndings) end(this.doc, this.tx.before);
      const { changed, structural } = this.tx;
      // Before a step ends, documents tell of nothing that only came, went or changed its place.
      if (structural) this.doc.emit('change', { ids: new Set(changed), structural, live: true });
      return result;
    } catch (error) {
      this.clear();
      throw error;
    }
  }

  /** Shows a result that takes a while, unless something else was shown, cleared or asked for meanwhile. */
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

  /** Keeps what is shown as one undo step; answers whether anything was shown. */
  commit(): boolean {
    const { tx } = this;
    this.tx = null;
    tx?.commit();
    return !!tx;
  }

  /** For when the dialog closes: results that arrive later are shown no more. */
  dispose(): void {
    this.clear();
    this.disposed = true;
  }
}
