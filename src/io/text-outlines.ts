import type { WorkControls } from '../base/long-work';
import { timeSlices } from '../base/time-slices';
import { UserError } from '../base/user-error';
import { sharedBounds } from '../core/bounds/node-bounds';
import { rectsIntersect } from '../core/bounds/rects';
import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import type { Rect } from '../core/geometry/types';
import { isMasked, maskArtOf } from '../core/live/mask-art';
import { groupOutlinesByPaint, type TextOutlineGroup } from '../core/text/outlines-by-paint';
import type { TextOutlineItem, TextShapeItem } from '../core/text/text-outlines';
import { layoutText } from '../engines/type/layout/layout';
import type { TextLayout } from '../engines/type/layout/layout-types';

/** Outlines by the ids of their texts. */
export type TextOutlines = ReadonlyMap<string, readonly TextOutlineGroup[]>;

/** Shapes of glyphs and decoration lines, by the ids of their texts. */
export type TextShapes = ReadonlyMap<string, readonly TextShapeItem[]>;

export interface TextsToOutline extends WorkControls {
  /** Only texts inside these nodes. */
  ids: readonly string[];
  /** Only texts that are visible in these areas; absent means everywhere. */
  areas?: readonly Rect[];
  /** Called with a sentence for the user when a text can't be outlined. */
  onFailure?(sentence: string): void;
}

/**
 * Converts visible texts to outlines. Texts whose fonts have no outlines are left out. Returns undefined
 * without the type features.
 */
export async function textOutlinesForIds(
  { textOutlines }: { textOutlines?: (node: TextNode) => Promise<TextOutlineItem[]> },
  doc: DocumentView,
  texts: TextsToOutline,
): Promise<TextOutlines | undefined> {
  if (!textOutlines) return undefined;
  return ofEachText(doc, texts, outlined, async node => {
    const items = await textOutlines(node).catch(error => {
      if (!(error instanceof UserError)) throw error;
      texts.onFailure?.(error.message);
      return [];
    });
    return items.length ? groupOutlinesByPaint(items) : null;
  });
}

/** Returns the glyph shapes of visible texts. Texts whose fonts have none are left out. */
export function shapesOfTexts(
  doc: DocumentView,
  shapesOf: (node: TextNode) => Promise<TextShapeItem[] | null>,
  texts: TextsToOutline,
): Promise<TextShapes> {
  return ofEachText(doc, texts, shaped, shapesOf);
}

/** Results by text node. A result is valid as long as the layout is the same. */
type Made<T> = WeakMap<TextNode, { layout: TextLayout; made: T | null }>;

const outlined: Made<TextOutlineGroup[]> = new WeakMap();
const shaped: Made<TextShapeItem[]> = new WeakMap();

async function ofEachText<T>(
  doc: DocumentView,
  texts: TextsToOutline,
  known: Made<T>,
  make: (node: TextNode) => Promise<T | null>,
): Promise<Map<string, T>> {
  const pause = timeSlices();
  const all = new Map<string, T>();
  for (const [id, node] of visibleTexts(doc, texts)) {
    let entry = known.get(node);
    if (!entry?.made || entry.layout !== layoutText(node)) {
      const made = await make(node);
      known.set(node, (entry = { layout: layoutText(node), made }));
    }
    if (entry.made) all.set(id, entry.made);
    await pause();
    texts.signal?.throwIfAborted();
  }
  return all;
}

function visibleTexts(doc: DocumentView, { ids, areas }: TextsToOutline): Map<string, TextNode> {
  const texts = new Map<string, TextNode>();
  const isShown = (node: TextNode) => {
    const bounds = areas && sharedBounds(doc, node, 'painted');
    return !bounds || areas.some(area => rectsIntersect(bounds, area));
  };
  const collect = (view: DocumentView, start: string): void =>
    view.walk(node => {
      if (node.hidden) return false;
      // The contents of an opacity mask are moved onto the masked object, so they count as visible.
      if (node.type === 'text' && (view !== doc || isShown(node))) texts.set(node.id, node);
      const mask = isMasked(node) && maskArtOf(view, node.opacityMask!);
      if (mask) collect(mask.view, mask.root.id);
      return true;
    }, start);
  for (const id of ids) collect(doc, id);
  return texts;
}
