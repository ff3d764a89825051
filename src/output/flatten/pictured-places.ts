import { sharedBounds } from '../../core/bounds/node-bounds';
import { intersectRect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { isLiveNode } from '../../core/live/live-kinds';
import { drawRegion } from '../../raster/render-region';
import { shownBoxes } from '../../raster/shown-boxes';
import { hasOwnPicture } from './blend-tree';
import { flatLeaves } from './flat-strokes';

/** Pixels per point. High enough to detect small type next to a shadow. */
const SCALE = 2;
const LONGEST_SIDE = 6000;

/** The areas in which objects must be rasterized, by object id. */
export type PicturedPlaces = ReadonlyMap<string, readonly Rect[]>;

/**
 * Renders objects to find the areas in which they are visible. The bounding boxes of shadows are mostly
 * empty, and artwork there needn't be rasterized.
 */
export async function picturedPlaces(
  doc: DocumentView,
  ids: readonly string[],
  shown: Rect,
): Promise<PicturedPlaces> {
  const places = new Map<string, Rect[]>();
  for (const node of flatLeaves(doc, ids).filter(isPictured)) {
    const painted = sharedBounds(doc, node, 'painted');
    const rect = painted && intersectRect(painted, shown);
    if (!rect) continue;
    const scale = Math.min(SCALE, LONGEST_SIDE / Math.max(rect.w, rect.h));
    const picture = await drawRegion(doc, rect, { scale, ids: [node.id], isPreview: true });
    const { width, height } = picture;
    const boxes = shownBoxes(picture.getContext('2d')!.getImageData(0, 0, width, height));
    // Frees the bitmap's memory immediately.
    picture.width = picture.height = 0;
    places.set(
      node.id,
      boxes.map(({ x, y, w, h }) => ({
        x: rect.x + x / scale,
        y: rect.y + y / scale,
        w: w / scale,
        h: h / scale,
      })),
    );
  }
  return places;
}

function isPictured(node: Node): boolean {
  const isDrawn = isPathOrCompound(node) || node.type === 'text';
  return !isDrawn || isLiveNode(node) || hasOwnPicture(node);
}
