import { sharedBounds, visualBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect, unionRect } from '../../core/bounds/rects';
import { hasAppearance } from '../../core/document/appearance';
import { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { asDrawn } from '../../core/document/edited-in-place';
import { printedLayers, withoutUnprinted } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { artworkSettled, isWithin } from '../../core/live/settled-artwork';
import { artworkComplete } from '../../effects/raster/render-artwork';
import { type CoverOptions, coverTransparency } from '../flatten/cover-transparency';
import { blendsAsWhole, hasTransparency } from '../flatten/has-transparency';

/** Returns the printed objects from bottom to top. Plain layers are replaced by their contents. */
function epsPaintItems(doc: Document, ids?: readonly string[] | null): string[] {
  const drawing = withoutUnprinted(asDrawn(doc));
  const isShown = (id: string) => !!doc.get(id) && !doc.isHidden(id);
  const objectsOf = (id: string): string[] => {
    const node = drawing.get(id);
    if (node?.type !== 'layer' || blendsAsWhole(node) || hasAppearance(node)) return [id];
    return node.children.flatMap(objectsOf);
  };
  const shown = ids?.length ? doc.sortByPaintOrder(ids.filter(isShown)) : printedLayers(doc);
  return shown.flatMap(objectsOf).filter(isShown);
}

interface Item {
  id: string;
  place: number;
  bounds: Rect;
  isTransparent: boolean;
}

/**
 * Returns the groups of objects that must be flattened together: each transparent object, everything below
 * that it overlaps, and any transparent objects above those.
 */
export function transparencyGroups(
  doc: Document,
  ids?: readonly string[] | null,
  areas?: readonly Rect[],
): string[][] {
  const items = epsPaintItems(doc, ids).flatMap((id, place): Item[] => {
    const node = doc.get(id)!;
    if (!isWithin(doc, node, areas)) return [];
    const isTransparent = hasTransparency(doc, node);
    // A rasterized object covers the whole area reserved for it.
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
}

/**
 * Replaces transparent artwork with opaque shapes in a copy of the document. Artwork that shapes can't
 * represent, or only with too many shapes, stays transparent and must be rasterized by the writer. Artwork
 * outside `areas` is unchanged.
 */
export async function flattenTransparencyGroups(
  original: Document,
  ids: readonly string[] | null | undefined,
  optionsFor: (doc: DocumentView, ids: readonly string[]) => Promise<CoverOptions>,
  areas?: readonly Rect[],
): Promise<FlattenedArtwork> {
  await artworkSettled(original, ids ?? undefined, { areas });
  const groups = transparencyGroups(original, ids, areas);
  if (!groups.length) return { doc: original, ids };
  const doc = Document.fromJSON(original.toJSON());
  const shown = ids && [...ids];
  // Called once for all groups, since each call traverses the whole document.
  await artworkComplete(doc, groups.flat());
  for (const group of groups) {
    const options = await optionsFor(doc, group);
    const cover = await coverTransparency(doc, group, options).catch(error => console.warn(error));
    if (!cover || !shown) continue;
    const top = Math.max(...group.map(id => shown.indexOf(id)));
    if (top >= 0) shown.splice(top + 1, 0, cover);
  }
  return { doc, ids: shown };
}
