import { sharedBounds, visualBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect, unionRect } from '../../core/bounds/rects';
import { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Rect } from '../../core/geometry/types';
import { printedLayers } from '../../raster/export-region';
import {
  type FlattenOptions,
  type FlattenServices,
  flattenTransparency,
} from '../flatten/flatten-transparency';
import { hasTransparency } from '../flatten/has-transparency';

/** The objects that a file shows, from bottom to top. */
function epsPaintItems(doc: Document, ids?: readonly string[] | null): string[] {
  const isShown = (id: string) => !!doc.get(id) && !doc.isHidden(id);
  if (ids?.length) return doc.sortByPaintOrder(ids.filter(isShown));
  return printedLayers(doc)
    .flatMap(id => doc.get(id)?.children ?? [])
    .filter(isShown);
}

interface Item {
  id: string;
  place: number;
  bounds: Rect;
  isTransparent: boolean;
}

/**
 * The objects that have to become opaque together: each transparent one with all that it overlaps beneath it, and with
 * whatever transparent lies above that.
 */
export function transparencyGroups(doc: Document, ids?: readonly string[] | null): string[][] {
  const items = epsPaintItems(doc, ids).flatMap((id, place): Item[] => {
    const node = doc.get(id)!;
    const isTransparent = hasTransparency(doc, node);
    // What becomes a picture hides whatever lies beneath the whole room that is kept for it.
    const bounds = isTransparent ? sharedBounds(doc, node, 'painted') : visualBounds(doc, node);
    return bounds ? [{ id, place, bounds, isTransparent }] : [];
  });
  const free = new Set(items);
  const groups: string[][] = [];
  for (const first of items) {
    if (!first.isTransparent || !free.delete(first)) continue;
    const group = [first];
    let { bounds, place: top } = first;
    for (let grows = true; grows; ) {
      grows = false;
      for (const item of free) {
        if (!rectsIntersect(item.bounds, bounds) || !(item.place < top || item.isTransparent)) continue;
        free.delete(item);
        group.push(item);
        bounds = unionRect(bounds, item.bounds)!;
        top = Math.max(top, item.place);
        grows = true;
      }
    }
    groups.push(group.sort((a, b) => a.place - b.place).map(({ id }) => id));
  }
  return groups;
}

export interface FlattenedArtwork {
  doc: Document;
  ids?: readonly string[] | null;
  flattened: number;
  failed: number;
}

/** Makes transparent artwork opaque in a copy of the document, which stays as it is. */
export async function flattenTransparencyGroups(
  original: Document,
  ids: readonly string[] | null | undefined,
  optionsFor: (doc: DocumentView, ids: readonly string[]) => Promise<FlattenOptions>,
  services?: FlattenServices,
): Promise<FlattenedArtwork> {
  const groups = transparencyGroups(original, ids);
  const result: FlattenedArtwork = { doc: original, ids, flattened: 0, failed: 0 };
  if (!groups.length) return result;
  const doc = Document.fromJSON(original.toJSON());
  let shown = ids && [...ids];
  for (const group of groups) {
    let selection = group;
    const context = {
      doc,
      topSelection: () => selection,
      select: (chosen: Iterable<string>) => void (selection = [...chosen]),
    };
    const done = await flattenTransparency(context, await optionsFor(doc, group), services).catch(error => ({
      error: String(error),
    }));
    if (done.error !== undefined || !('id' in done)) {
      result.failed++;
      continue;
    }
    result.flattened++;
    if (!shown) continue;
    const at = Math.min(...group.map(id => shown!.indexOf(id)).filter(index => index >= 0));
    const others = shown.filter(id => !group.includes(id));
    others.splice(Math.min(at, others.length), 0, done.id);
    shown = others;
  }
  return { ...result, doc, ids: shown };
}
