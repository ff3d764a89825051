import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { groupOutlinesByPaint, type TextOutlineGroup } from '../type/outlines/styled-outlines';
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
  for (const id of ids)
    doc.walk(node => {
      if (node.type === 'text' && !node.hidden) texts.set(node.id, node);
      return !node.hidden;
    }, id);
  const outlines = new Map<string, TextOutlineGroup[]>();
  for (const [id, node] of texts) {
    const items = await outline(node).catch(() => []);
    if (items.length) outlines.set(id, groupOutlinesByPaint(items));
  }
  return outlines;
}
