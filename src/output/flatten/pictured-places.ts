import { sharedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { isLiveNode } from '../../core/live/live-kinds';
import { drawRegion } from '../../raster/render-region';
import { shownBoxes } from '../../raster/shown-boxes';
import { hasOwnPicture } from './blend-tree';
import { flatLeaves } from './flat-strokes';

/** Pixels of a point: fine enough for small type beside a shadow. */
const SCALE = 2;
const LONGEST_SIDE = 6000;

/** Where objects show anything that only a picture can show, by their ids. */
export type PicturedPlaces = ReadonlyMap<string, readonly Rect[]>;

/**
 * Looks where that is. The boxes around a shadow and around what casts it are mostly empty, and what lies there needn't
 * become a part of the picture.
 */
export async function picturedPlaces(
  doc: DocumentView,
  ids: readonly string[],
  shown: Rect,
): Promise<PicturedPlaces> {
  const places = new Map<string, Rect[]>();
  for (const node of flatLeaves(doc, ids).filter(isPictured)) {
    const painted = sharedBounds(doc, node, 'painted');
    const rect = painted && commonRect(painted, shown);
    if (!rect) continue;
    const scale = Math.min(SCALE, LONGEST_SIDE / Math.max(rect.w, rect.h));
    const picture = await drawRegion(doc, rect, { scale, ids: [node.id], isPreview: true });
    const { width, height } = picture;
    const boxes = shownBoxes(picture.getContext('2d')!.getImageData(0, 0, width, height));
    // Without a size the bitmap's memory is free at once.
    picture.width = picture.height = 0;
    places.set(
      node.id,
      boxes.map(({ x, y, w, h }) => ({
        ...{ x: rect.x + x / scale, y: rect.y + y / scale },
        ...{ w: w / scale, h: h / scale },
      })),
    );
  }
  return places;
}

function isPictured(node: Node): boolean {
  const isDrawn = isPathOrCompound(node) || node.type === 'text';
  return !isDrawn || isLiveNode(node) || hasOwnPicture(node);
}
