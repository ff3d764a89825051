import { idsBounds, sharedBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

type Size = Pick<Rect, 'w' | 'h'>;
type TextWrap = NonNullable<Node['textWrap']>;

/**
 * Makes shapes of what is painted on nodes, inside an open transaction. Text flows around paths, not around their strokes:
 * where these become paths as well, it comes nearer by what they add, and so keeps its lines.
 */
export function keepWraps<T>(doc: Document, ids: readonly string[], change: () => T): T {
  const around = ids.flatMap(id => [doc.get(id), ...doc.ancestors(id)]).filter(node => node?.textWrap);
  const before = [...new Set(around)].map(node => ({ ...node!, box: boxOf(doc, node!.id) }));
  const result = change();
  for (const { id, textWrap, box } of before) flowAsBefore(doc, id, textWrap!, box);
  return result;
}

/**
 * The same for a change that makes one object of nodes, and answers its id. Text that flowed around any of them flows around all
 * of it, or it would be hidden beneath.
 */
export function keepWrapsAsOne(doc: Document, ids: readonly string[], change: () => string): string {
  const textWrap = wrappedNodes(doc, ids).at(-1)?.textWrap;
  const box = idsBounds(doc, ids);
  const around = ids.flatMap(id => doc.parentOf(id)?.id ?? []);
  const made = keepWraps(doc, around, change);
  if (!textWrap || !box) return made;
  doc.update(made, { textWrap });
  flowAsBefore(doc, made, textWrap, box);
  return made;
}

/** What texts flow around among and below nodes. */
export function wrappedNodes(doc: Document, ids: readonly string[]): Node[] {
  const found: Node[] = [];
  for (const id of ids)
    doc.walk(node => {
      if (node.textWrap && !node.hidden) found.push(node);
      return !node.textWrap && !node.hidden;
    }, id);
  return found;
}

/** In points. */
const UNSEEN = 0.01;

const boxOf = (doc: Document, id: string): Size =>
  sharedBounds(doc, doc.get(id), 'geometric') ?? { w: 0, h: 0 };

/** Has text keep its lines around an object that has grown from a box. */
function flowAsBefore(doc: Document, id: string, textWrap: TextWrap, box: Size): void {
  const { w, h } = boxOf(doc, id);
  // A line without caps grows to its sides alone.
  const added = Math.max(w - box.w, h - box.h) / 2;
  const offset = textWrap.offset + (textWrap.invert ? added : -added);
  if (added > UNSEEN) doc.update(id, { textWrap: { ...textWrap, offset } });
}
