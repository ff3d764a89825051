import type { Anchor, Subpath } from '../geometry/types';

/** Whatever lines and curves can be drawn on: a path, a context, or a recorder of an exporter. */
export type PathSink = Pick<Path2D, 'moveTo' | 'lineTo' | 'bezierCurveTo' | 'closePath'>;

/** Adds an anchor list to a path: straight where neither end of a segment has a handle, else a cubic curve. */
export function traceAnchors(path: PathSink, anchors: readonly Anchor[], closed: boolean): void {
  const count = anchors.length;
  if (!count) return;
  let from = anchors[0];
  path.moveTo(from.x, from.y);
  for (let i = 1; i < count; i++) {
    const to = anchors[i];
    traceSegment(path, from, to);
    from = to;
  }
  if (!closed) return;
  // Closing draws the last straight segment by itself.
  if (count > 1 && !isStraight(from, anchors[0])) traceSegment(path, from, anchors[0]);
  path.closePath();
}

/** All subpaths as one drawable path. */
export function tracedPath(subpaths: Iterable<Subpath>): Path2D {
  const path = new Path2D();
  for (const { anchors, closed } of subpaths) traceAnchors(path, anchors, closed);
  return path;
}

function traceSegment(path: PathSink, from: Anchor, to: Anchor): void {
  if (isStraight(from, to)) path.lineTo(to.x, to.y);
  else path.bezierCurveTo(from.ox, from.oy, to.ix, to.iy, to.x, to.y);
}

function isStraight(from: Anchor, to: Anchor): boolean {
  return from.ox === from.x && from.oy === from.y && to.ix === to.x && to.iy === to.y;
}
