import { isDot } from '../geometry/curves';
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

/** Browsers measure all of a path each time that a part of it is closed: one of many parts is joined from pieces. */
const PARTS_OF_PIECE = 50;

/** All subpaths as one drawable path. */
export function tracedPath(subpaths: Iterable<Subpath>): Path2D {
  const whole = new Path2D();
  let path = whole;
  let parts = 0;
  for (const { anchors, closed } of subpaths) {
    if (++parts > PARTS_OF_PIECE) {
      if (path !== whole) whole.addPath(path);
      path = new Path2D();
      parts = 1;
    }
    traceAnchors(path, anchors, closed);
    // Canvases draw the round ends of a line only where it has some length.
    if (anchors.length > 1 && isDot(anchors)) path.lineTo(besides(anchors[0].x), anchors[0].y);
  }
  if (path !== whole) whole.addPath(path);
  return whole;
}

/** Far too near to be seen, and yet another place for the canvas, which counts with half as many digits. */
const besides = (x: number): number => x + Math.max(1e-5, Math.abs(x) * 2.5e-7);

function traceSegment(path: PathSink, from: Anchor, to: Anchor): void {
  if (isStraight(from, to)) path.lineTo(to.x, to.y);
  else path.bezierCurveTo(from.ox, from.oy, to.ix, to.iy, to.x, to.y);
}

function isStraight(from: Anchor, to: Anchor): boolean {
  return from.ox === from.x && from.oy === from.y && to.ix === to.x && to.iy === to.y;
}
