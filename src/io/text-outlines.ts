import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import type { Subpath } from '../core/geometry/types';
import { valuesEqual } from '../type/engine/styled-ranges';
import type { TextOutlineItem } from '../type/outlines/text-outlines';

/** The part of a text that is painted alike, as outlines in document points. */
export interface TextOutlineGroup {
  subpaths: Subpath[];
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
}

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
    if (items.length) outlines.set(id, groupedByPaint(items));
  }
  return outlines;
}

/** Neighbours that are painted alike become one group. */
function groupedByPaint(items: readonly TextOutlineItem[]): TextOutlineGroup[] {
  const groups: TextOutlineGroup[] = [];
  for (const { contours, fill, stroke, strokeWidth } of items) {
    const last = groups.at(-1);
    if (
      last &&
      valuesEqual(last.fill, fill) &&
      valuesEqual(last.stroke, stroke) &&
      last.strokeWidth === strokeWidth
    )
      last.subpaths.push(...contours);
    else groups.push({ subpaths: [...contours], fill, stroke, strokeWidth });
  }
  return groups;
}
