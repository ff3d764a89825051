import { timeSlices } from '../base/time-slices';
import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { isMasked, maskArtOf } from '../core/live/mask-art';
import { groupOutlinesByPaint, type TextOutlineGroup } from '../type/outlines/outlines-by-paint';
import type { TextOutlineItem, TextShapeItem } from '../type/outlines/text-outlines';

/** Outlines by the ids of their texts. */
export type TextOutlines = ReadonlyMap<string, readonly TextOutlineGroup[]>;

/** The shapes of glyphs and bars by the ids of their texts. */
export type TextShapes = ReadonlyMap<string, readonly TextShapeItem[]>;

/** Outlines every visible text below some nodes. Texts whose fonts have no outlines are left out. */
export async function outlineTexts(
  doc: DocumentView,
  ids: readonly string[],
  outline: (node: TextNode) => Promise<TextOutlineItem[]>,
): Promise<TextOutlines> {
  const outlines = new Map<string, TextOutlineGroup[]>();
  for (const [id, node] of visibleTexts(doc, ids)) {
    const items = await outline(node).catch(() => []);
    if (items.length) outlines.set(id, groupOutlinesByPaint(items));
  }
  return outlines;
}

/** Finds the shapes of every visible text below some nodes. Texts whose fonts have none are left out. */
export async function shapesOfTexts(
  doc: DocumentView,
  ids: readonly string[],
  shapesOf: (node: TextNode) => Promise<TextShapeItem[] | null>,
): Promise<TextShapes> {
  const pause = timeSlices();
  const shapes = new Map<string, TextShapeItem[]>();
  for (const [id, node] of visibleTexts(doc, ids)) {
    const items = await shapesOf(node);
    if (items) shapes.set(id, items);
    await pause();
  }
  return shapes;
}

function visibleTexts(doc: DocumentView, ids: readonly string[]): Map<string, TextNode> {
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
  return texts;
}
