import { sharedBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';

/**
 * Makes shapes of what is painted on nodes, inside an open transaction. Text flows around paths, not around their strokes:
 * where these become paths as well, it comes nearer by what they add, and so keeps its lines.
 */
export function keepWraps<T>(doc: Document, ids: readonly string[], change: () => T): T {
  const boxOf = (id: string) => sharedBounds(doc, doc.get(id), 'geometric') ?? { w: 0, h: 0 };
  const around = ids.flatMap(id => [doc.get(id), ...doc.ancestors(id)]).filter(node => node?.textWrap);
  const before = [...new Set(around)].map(node => ({ ...node!, box: boxOf(node!.id) }));
  const result = change();
  for (const { id, textWrap, box } of before) {
    const { w, h } = boxOf(id);
    // A line without caps grows to its sides alone.
    const added = Math.max(w - box.w, h - box.h) / 2;
    const offset = textWrap!.offset + (textWrap!.invert ? added : -added);
    if (added > UNSEEN) doc.update(id, { textWrap: { ...textWrap!, offset } });
  }
  return result;
}

/** In points. */
const UNSEEN = 0.01;
