import { fromFramePoint, pointsBounds, toFramePoint } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import type { Anchor, Frame, Rect } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { reshapePath } from '../../editing/gestures/reshape-path';
import type { PointMap } from './quad-maps';

/** Returns true if the objects contain no texts or images, which have no points to distort. */
export function isDistortable(doc: Document, ids: readonly string[]): boolean {
  return ids.every(id => {
    const { type } = doc.get(id)!;
    if (type === 'text' || type === 'image') return false;
    return isDistortable(doc, doc.get(id)!.children ?? []);
  });
}

/** Returns the paths in some objects, except those that live objects store in their own coordinates. */
export function pathsToDistort(doc: Document, ids: readonly string[]): PathNode[] {
  return ids.flatMap(id => {
    const node = doc.get(id);
    if (node?.type === 'path') return node;
    return node?.children && !liveGeneratorOf(node)?.ownSpace ? pathsToDistort(doc, node.children) : [];
  });
}

/** Returns the bounding box of all anchors and handles, in frame coordinates. */
export function controlBounds(paths: readonly PathNode[], frame: Frame): Rect {
  return pointsBounds(
    paths.flatMap(({ anchors }) =>
      anchors.flatMap(({ x, y, ix, iy, ox, oy }) => [
        toFramePoint(frame, x, y),
        toFramePoint(frame, ix, iy),
        toFramePoint(frame, ox, oy),
      ]),
    ),
  );
}

/** Maps all anchors and handles of the original paths. `map` uses frame coordinates. */
export function distortPaths(doc: Document, paths: readonly PathNode[], map: PointMap, frame: Frame): void {
  const inDocument: PointMap = (x, y) => {
    const from = toFramePoint(frame, x, y);
    const to = map(from.x, from.y);
    return fromFramePoint(frame, to.x, to.y);
  };
  for (const path of paths) reshapePath(doc, path, mapAnchors(path.anchors, inDocument));
}

function mapAnchors(anchors: readonly Anchor[], map: PointMap): Anchor[] {
  return anchors.map(anchor => {
    const into = map(anchor.ix, anchor.iy);
    const out = map(anchor.ox, anchor.oy);
    return { ...anchor, ...map(anchor.x, anchor.y), ix: into.x, iy: into.y, ox: out.x, oy: out.y };
  });
}
