import type { NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { arcLengthSampler } from '../../core/geometry/arc-length';
import { insertAnchorAt, nearestOnSubpath, reverseAnchors } from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';
import type { StrokeSamples } from '../../engines/brushes/brush';
import { cutStroke } from '../../engines/brushes/cut-stroke';
import { reverseSamples } from '../../engines/brushes/stroke-samples';
import { selectedEditablePaths } from '../../tools/drawing/anchor-editing';
import { drawnLine, isSameWay, touchOf } from '../../tools/freehand/pencil-tool';
import { joinedStroke } from '../joined-stroke';

type PlaceOnPath = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** The positions at which a drawn line leaves a path and returns to it. `to` is null if it doesn't return. */
export interface Redrawing {
  path: PathNode;
  from: PlaceOnPath;
  to: PlaceOnPath | null;
}

/**
 * Returns the selected open path that a drawn line is meant to correct, or null. The line must start on the
 * path, at most `reach` away, and either return to it or follow it for a while. Short lines must start closer
 * to it.
 *
 * All other lines are new paths: those that leave the path at an angle, such as the second stroke of a
 * letter, that start at one of its ends, or that never quite touch it, as in hatching.
 */
export function redrawnPath(editor: Editor, points: readonly Point[], reach: number): Redrawing | null {
  const [first, last] = [points[0], points[points.length - 1]];
  const touch = Math.min(reach, touchOf(points));
  const near = ({ anchors }: PathNode, { x, y }: Point) => {
    const place = nearestOnSubpath(anchors, false, x, y);
    return place && place.d <= touch ? place : null;
  };
  for (const path of selectedEditablePaths(editor)) {
    if (path.closed || path.anchors.length < 2) continue;
    const from = near(path, first);
    if (!from || isAtEnd(path, from, reach) || !meets(path, points, reach / 4)) continue;
    const to = near(path, last);
    const isRedrawn = to ? comesBack(path, points) : followsPath(path, points, touch, 3 * reach);
    return isRedrawn ? { path, from, to } : null;
  }
  return null;
}

/** Whether a line starts at one of a path's ends. Such a line continues the path or runs next to it. */
function isAtEnd({ anchors }: PathNode, { x, y }: Point, reach: number): boolean {
  return [anchors[0], anchors[anchors.length - 1]].some(end => Math.hypot(end.x - x, end.y - y) <= reach);
}

/** Whether a line gets as close to a path as `reach`, including between its points. */
function meets({ anchors }: PathNode, points: readonly Point[], reach: number): boolean {
  const line = drawnLine(points);
  for (let s = 0; s < line.length + reach; s += reach) {
    const { x, y } = line.at(s);
    if (nearestOnSubpath(anchors, false, x, y)!.d <= reach) return true;
  }
  return false;
}

/** Whether a line leaves a path and returns to it in the path's direction. */
function comesBack({ anchors }: PathNode, points: readonly Point[]): boolean {
  const path = arcLengthSampler(anchors, false);
  const [from, to] = [points[0], points[points.length - 1]].map(({ x, y }) => path.nearest(x, y).s);
  const line = drawnLine(points);
  const step = (to - from) * ENDING;
  return (
    isSameWay(line.at(0), line.at(line.length * ENDING), path.at(from), path.at(from + step)) &&
    isSameWay(line.at(line.length * (1 - ENDING)), line.at(line.length), path.at(to - step), path.at(to))
  );
}

/** The share of a line that determines its direction at the start and end. */
const ENDING = 0.1;

/** Whether a line follows a path for a while without jumping to another part of it. */
function followsPath(
  { anchors }: PathNode,
  points: readonly Point[],
  touch: number,
  stretch: number,
): boolean {
  const path = arcLengthSampler(anchors, false);
  const start = path.nearest(points[0].x, points[0].y).s;
  let drawn = 0;
  for (const [index, { x, y }] of points.entries()) {
    const last = points[Math.max(0, index - 1)];
    drawn += Math.hypot(x - last.x, y - last.y);
    const { s, d } = path.nearest(x, y);
    if (d > touch || s - start > drawn + 2 * touch) return false;
    if (s - start >= stretch) return true;
  }
  return false;
}

/** A path that was split to insert a new line. */
interface Splice {
  before: Anchor[];
  drawn: Anchor[];
  after: Anchor[];
  /** The replaced part of the path. */
  replaced: Anchor[];
  /** Whether the line was drawn against the direction of the path. */
  backwards: boolean;
}

function splice({ path: { anchors }, from, to }: Redrawing, line: readonly Anchor[]): Splice {
  const place = ({ index, t }: PlaceOnPath) => index + t;
  const end = to ? place(to) : anchors.length - 1;
  const backwards = end < place(from);
  const [start, stop] = backwards ? [end, place(from)] : [place(from), end];
  const whole = Math.floor(stop);
  const inOneSegment = Math.floor(start) === whole && stop > whole;
  const later = splitAt(anchors, stop);
  const both = splitAt(later.anchors, inOneSegment ? whole + (start - whole) / (stop - whole) : start);
  const [opening, closing] = [both.index, later.index + both.anchors.length - later.anchors.length];
  return {
    before: both.anchors.slice(0, opening + 1),
    drawn: backwards ? reverseAnchors(line) : [...line],
    after: both.anchors.slice(closing),
    replaced: both.anchors.slice(opening, closing + 1),
    backwards,
  };
}

/**
 * Returns the anchors of a path with a new line in place of the part between its two contacts, or between the
 * first contact and the end of the path. The line must start and end on the path.
 */
export function spliceAnchors(redrawing: Redrawing, line: readonly Anchor[]): Anchor[] {
  const { before, drawn, after } = splice(redrawing, line);
  const last = drawn.length - 1;
  const [{ ix, iy }, { ox, oy }] = [before[before.length - 1], after[0]];
  if (before.length > 1) drawn[0] = { ...drawn[0], ix, iy };
  if (after.length > 1) drawn[last] = { ...drawn[last], ox, oy };
  return [...before.slice(0, -1), ...drawn, ...after.slice(1)];
}

/**
 * Returns the pressure, speed and widths of a path with a new line in it. The line has its own measured
 * values, or else those of the replaced part.
 */
export function splicedStroke(
  redrawing: Redrawing,
  line: readonly Anchor[],
  { brushPressure, velocity }: { brushPressure?: StrokeSamples; velocity?: StrokeSamples },
): NodePatch {
  const { path } = redrawing;
  const { before, drawn, after, replaced, backwards } = splice(redrawing, line);
  const piece = (anchors: Anchor[]): PathNode => {
    const stroke = cutStroke(path, { anchors, closed: false });
    return { ...path, anchors, ...(stroke as Partial<PathNode>) };
  };
  const along = (samples: StrokeSamples) => (backwards ? reverseSamples(samples) : samples);
  const middle = { ...piece(replaced), anchors: drawn };
  if (path.brushPressure && brushPressure) middle.brushPressure = along(brushPressure);
  if (path.brush?.velocity && velocity) middle.brush = { ...path.brush, velocity: along(velocity) };
  const pieces = [before, after].map(anchors => (anchors.length > 1 ? piece(anchors) : null));
  return joinedStroke(
    path,
    [pieces[0], middle, pieces[1]].flatMap(each => (each ? { path: each, reversed: false } : [])),
  );
}

/**
 * Inserts an anchor at a position and returns its index. Whole numbers are the positions of existing anchors.
 */
function splitAt(anchors: Anchor[], place: number): { anchors: Anchor[]; index: number } {
  const nearest = Math.round(place);
  if (Math.abs(place - nearest) < 1e-6) return { anchors, index: nearest };
  const index = Math.floor(place);
  return { anchors: insertAnchorAt(anchors, false, index, place - index), index: index + 1 };
}
