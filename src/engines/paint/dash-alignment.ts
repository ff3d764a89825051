import type { Node } from '../../core/document/node';
import {
  hasInHandle,
  hasOutHandle,
  isSmoothAnchor,
  makeAnchor,
  segmentAt,
  segmentCount,
  segmentLength,
  subpathLength,
} from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { strokeAnchorsOf } from './arrowheads';

/** Lengths of dashes and gaps in turn, and how far into them the stroke begins. */
export interface DashPattern {
  dash: number[];
  offset: number;
}

/** So exactly are paths measured, in points: around a small circle, dashes would else drift out of place. */
const EXACT = 0.0005;

/** How long a path is, as dashes count it. */
const dashedLength = (anchors: readonly Anchor[], closed: boolean) => subpathLength(anchors, closed, EXACT);

/**
 * Stretches a dash pattern so that it fits a path of a given length: a closed path carries whole repeats with a dash
 * around its first anchor, an open one has a dash at both ends. Null when there is nothing to fit.
 */
export function alignDashToCorners(
  dash: readonly number[],
  length: number,
  closed: boolean,
): DashPattern | null {
  const pattern = dash.length % 2 ? [...dash, ...dash] : [...dash];
  const period = pattern.reduce((sum, entry) => sum + entry, 0);
  if (!(length > 0) || !(period > 0)) return null;
  const first = pattern[0];
  const span = closed ? length : length + first;
  const repeats = Math.max(1, Math.round(span / period));
  const factor = span / (repeats * period);
  // From the first dot to the last one there are only gaps.
  if (!closed && !first && pattern.length === 2) return { dash: endingInDot(pattern, factor), offset: 0 };
  const stretched = scaled(pattern, factor);
  if (closed) return { dash: stretched, offset: stretched[0] / 2 };
  // As much of a dash is cut off at the start as at the end.
  const offset = (first + stretched[0] - period * factor) / 2;
  if (pattern.length === 2 && offset >= 0) return { dash: stretched, offset };
  // Otherwise the path begins with the first dash and ends with the last.
  const painted = repeats * period - pattern[pattern.length - 1];
  return { dash: endingInDot(pattern, length / (painted > 1e-9 ? painted : period)), offset: 0 };
}

/**
 * A pattern for a path that ends where its last dash does. A dot there has no length: measured a little longer than the
 * path, it would be missing on some screens and in some print.
 */
function endingInDot(pattern: readonly number[], factor: number): number[] {
  return scaled(pattern, pattern.at(-2) ? factor : factor * 0.9998);
}

/**
 * The fitted pattern of a path that asks for one, with a dash around each corner; compound paths and text keep theirs as it
 * is.
 */
export function cornerAlignedDash(node: Node): DashPattern | null {
  if (node.type !== 'path' || node.dashAlign !== 'corners' || !node.dash?.length) return null;
  const anchors = strokeAnchorsOf(node)!;
  return (
    dashBetweenCorners(node.dash, anchors, node.closed) ??
    alignDashToCorners(node.dash, dashedLength(anchors, node.closed), node.closed)
  );
}

/** Where there are more dashes, nobody sees at which corner one begins. */
const MOST_ENTRIES = 2000;

/** A pattern as long as the path that is fitted between each two corners; null for a path without any. */
function dashBetweenCorners(
  dash: readonly number[],
  anchors: readonly Anchor[],
  closed: boolean,
): DashPattern | null {
  const pattern = dash.length % 2 ? [...dash, ...dash] : dash;
  const period = pattern.reduce((sum, entry) => sum + entry, 0);
  const count = segmentCount(anchors, closed);
  const places = [0];
  for (let i = 0; i < count; i++) places.push(places[i] + segmentLength(segmentAt(anchors, i), EXACT));
  const total = places[count];
  const corners = anchors.flatMap((_, i) => (isCorner(anchors, i, closed) ? places[i] : []));
  if (!corners.length || !(period > 0) || (total / period) * pattern.length > MOST_ENTRIES) return null;

  const [first] = corners;
  const ends = closed ? [...corners, first + total] : [0, ...corners, total];
  const fitted = [0];
  for (let i = 1; i < ends.length; i++) {
    // Half a dash lies at each side of a corner, a whole one where the path ends.
    const head = closed || i > 1 ? pattern[0] / 2 : pattern[0];
    const tail = closed || i < ends.length - 1 ? pattern[0] / 2 : pattern[0];
    const rest = head + tail - pattern[0];
    const length = ends[i] - ends[i - 1];
    const repeats = Math.max(1, Math.round((length - rest) / period));
    const factor = length / (repeats * period + rest);
    fitted[fitted.length - 1] += head * factor;
    for (let k = 1; k < repeats * pattern.length; k++) fitted.push(pattern[k % pattern.length] * factor);
    fitted.push(tail * factor);
  }
  if (!closed) return { dash: endingInDot([...fitted, pattern[1]], 1), offset: 0 };
  // The dash around the first corner begins before it.
  const before = fitted.pop()!;
  fitted[0] += before;
  return { dash: fitted, offset: (before + total - first) % total };
}

/** Whether a path turns sharply at an anchor; its ends are no corners. */
function isCorner(anchors: readonly Anchor[], i: number, closed: boolean): boolean {
  const last = anchors.length - 1;
  if (!closed && (i === 0 || i === last)) return false;
  const anchor = anchors[i];
  const [before, after] = [anchors[i ? i - 1 : last], anchors[i < last ? i + 1 : 0]];
  const from = hasInHandle(anchor) ? { x: anchor.ix, y: anchor.iy } : { x: before.ox, y: before.oy };
  const to = hasOutHandle(anchor) ? { x: anchor.ox, y: anchor.oy } : { x: after.ix, y: after.iy };
  return !isSmoothAnchor(makeAnchor(anchor.x, anchor.y, from.x, from.y, to.x, to.y), 0.1);
}

/** The pattern that a node's stroke really has, or null for a solid line. */
export function dashPatternOf(node: Node): DashPattern | null {
  const fitted = cornerAlignedDash(node);
  if (fitted || !node.dash?.length) return fitted;
  return { dash: node.dash, offset: node.dashOffset || 0 };
}

/** How long dots are in files that other programs draw. */
const DOT = 0.001;

/**
 * Dashes and gaps as files hold them. Many programs leave out dots without any length where these are square, or where they follow
 * other dashes, as in dash-dotted lines and around boxes.
 */
export function writtenDashes(dash: readonly number[], cap: Node['strokeCap']): number[] {
  const least = cap === 'square' || (cap === 'round' && dash.length > 2) ? DOT : 0;
  // The gap behind a dot is shorter by that, so that the last one stays on the path.
  return dash.map((length, i) => Math.max(least, length) - (dash[i - 1] < least ? least : 0));
}

/** Dashes and gaps of a file, with dots as people enter them. */
export function readDashes(dash: readonly number[]): number[] {
  // Pages are rarely scaled by exactly 1.
  const isDot = (length: number | undefined) => !!length && length < 1.01 * DOT;
  return dash.map((length, i) => {
    if (isDot(length)) return 0;
    return isDot(dash[i - 1]) ? Number((length + DOT).toFixed(4)) : length;
  });
}

function scaled(pattern: readonly number[], factor: number): number[] {
  return pattern.map(entry => entry * factor);
}
