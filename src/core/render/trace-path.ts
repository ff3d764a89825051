import { isDot } from '../geometry/curves';
import type { Anchor, Subpath } from '../geometry/types';

/** Anything that accepts lines and curves: a path, a context, or the recorder of an exporter. */
export type PathSink = Pick<Path2D, 'moveTo' | 'lineTo' | 'bezierCurveTo' | 'closePath'>;

/** Adds a list of anchors to a path. Segments without handles are straight, all others cubic curves. */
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
  // `closePath` draws a straight last segment.
  if (count > 1 && !isStraight(from, anchors[0])) traceSegment(path, from, anchors[0]);
  path.closePath();
}

/**
 * Maximum number of subpaths in one `Path2D`. Browsers measure the whole path each time a subpath is closed,
 * so longer ones are joined from pieces.
 */
const PARTS_OF_PIECE = 50;

/** Returns all subpaths as one drawable path. */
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
    // Canvases only draw the round caps of lines that have a length.
    if (anchors.length > 1 && isDot(anchors)) path.lineTo(besides(anchors[0].x), anchors[0].y);
  }
  if (path !== whole) whole.addPath(path);
  return whole;
}

/** Returns a value that is visually the same, but still differs in the canvas's single precision. */
const besides = (x: number): number => x + Math.max(1e-5, Math.abs(x) * 2.5e-7);

function traceSegment(path: PathSink, from: Anchor, to: Anchor): void {
  if (isStraight(from, to)) path.lineTo(to.x, to.y);
  else path.bezierCurveTo(from.ox, from.oy, to.ix, to.iy, to.x, to.y);
}

function isStraight(from: Anchor, to: Anchor): boolean {
  return from.ox === from.x && from.oy === from.y && to.ix === to.x && to.iy === to.y;
}
