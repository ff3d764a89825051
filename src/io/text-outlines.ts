import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { isMasked, maskArtOf } from '../core/live/mask-art';
import { groupOutlinesByPaint, type TextOutlineGroup } from '../type/outlines/outlines-by-paint';
import type { TextOutlineItem } from '../type/outlines/text-outlines';

/** Outlines by the ids of their texts. */
export type TextOutlines = ReadonlyMap<string, readonly TextOutlineGroup[]>;

/** Outlines every visible text below some nodes. Texts whose fonts have no outlines are left out. */
export async function outlineTexts(
  doc: DocumentView,
  ids: readonly string[],
  outline: (node: TextNode) => Promise<TextOutlineItem[]>,
): Promise<TextOutlines> {
  const texts = new Map<string, TextNode>();
  const collect = (view: DocumentView, start: string): void =>
    view.walk(node => {
      if (node.hidden) return false;
      if (node.type === 'text') texts.set(node.id, node);
      const mask = isMasked(node) && maskArtOf(view, node.opacityMask!);
      if (mask) collect(mask.view, mask.root.id);
      return true;
    }, start);
  for (const id of ids) collect(doc, id);
  const outlines = new Map<string, TextOutlineGroup[]>();
  for (const [id, node] of texts) {
    const items = await outline(node).catch(() => []);
    if (items.length) outlines.set(id, groupOutlinesByPaint(items));
  }
  return outlines;
}
