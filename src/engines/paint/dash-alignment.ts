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

/** Alternating lengths of dashes and gaps, and the offset in them at which the stroke starts. */
export interface DashPattern {
  dash: number[];
  offset: number;
}

/**
 * Accuracy of length measurements in points. With a lower one, dashes around small circles would be visibly
 * off.
 */
const EXACT = 0.0005;

/** The length of a path for fitting dashes. */
const dashedLength = (anchors: readonly Anchor[], closed: boolean) => subpathLength(anchors, closed, EXACT);

/**
 * Scales a dash pattern to fit a path's length. Closed paths get whole repeats with a dash centered on the
 * first anchor, open paths a dash at both ends. Returns null if the pattern or the path has no length.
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
  // Dotted lines begin and end with a dot, so there are only gaps between.
  if (!closed && !first && pattern.length === 2) return { dash: endingInDot(pattern, factor), offset: 0 };
  const stretched = scaled(pattern, factor);
  if (closed) return { dash: stretched, offset: stretched[0] / 2 };
  // The first and the last dash are cut by the same length.
  const offset = (first + stretched[0] - period * factor) / 2;
  if (pattern.length === 2 && offset >= 0) return { dash: stretched, offset };
  // Otherwise the path starts with the first dash and ends with the last one.
  const painted = repeats * period - pattern[pattern.length - 1];
  return { dash: endingInDot(pattern, length / (painted > 1e-9 ? painted : period)), offset: 0 };
}

/**
 * Scales a pattern for a path that ends with its last dash. If that is a dot, which has no length, the
 * pattern is made slightly shorter: rounding could place the dot beyond the end, where some screens and
 * printers omit it.
 */
function endingInDot(pattern: readonly number[], factor: number): number[] {
  return scaled(pattern, pattern.at(-2) ? factor : factor * 0.9998);
}

/**
 * Returns the dash pattern aligned to corners, for paths with this option. Returns null for all others,
 * including compound paths and text.
 */
export function cornerAlignedDash(node: Node): DashPattern | null {
  if (node.type !== 'path' || node.dashAlign !== 'corners' || !node.dash?.length) return null;
  const anchors = strokeAnchorsOf(node)!;
  return (
    dashBetweenCorners(node.dash, anchors, node.closed) ??
    alignDashToCorners(node.dash, dashedLength(anchors, node.closed), node.closed)
  );
}

/** With more dashes than this, their alignment isn't visible. */
const MOST_ENTRIES = 2000;

/**
 * Returns a pattern for the whole path, fitted between each pair of corners. Returns null if there are no
 * corners.
 */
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
    // Each side of a corner has half a dash, the ends of an open path a whole one.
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
  // The dash around the first corner starts before it.
  const before = fitted.pop()!;
  fitted[0] += before;
  return { dash: fitted, offset: (before + total - first) % total };
}

/** Whether a path has a corner at an anchor. The ends of an open path aren't corners. */
function isCorner(anchors: readonly Anchor[], i: number, closed: boolean): boolean {
  const last = anchors.length - 1;
  if (!closed && (i === 0 || i === last)) return false;
  const anchor = anchors[i];
  const [before, after] = [anchors[i ? i - 1 : last], anchors[i < last ? i + 1 : 0]];
  const from = hasInHandle(anchor) ? { x: anchor.ix, y: anchor.iy } : { x: before.ox, y: before.oy };
  const to = hasOutHandle(anchor) ? { x: anchor.ox, y: anchor.oy } : { x: after.ix, y: after.iy };
  return !isSmoothAnchor(makeAnchor(anchor.x, anchor.y, from.x, from.y, to.x, to.y), 0.1);
}

/** Returns the dash pattern with which a node's stroke is drawn, or null for a solid line. */
export function dashPatternOf(node: Node): DashPattern | null {
  const fitted = cornerAlignedDash(node);
  if (fitted || !node.dash?.length) return fitted;
  return { dash: node.dash, offset: node.dashOffset || 0 };
}

/** Length of dots in exported files. */
const DOT = 0.001;

/**
 * Converts dashes for export. Many programs omit dots with a length of 0 if they have square caps or follow
 * other dashes, so those get a tiny length.
 */
export function writtenDashes(dash: readonly number[], cap: Node['strokeCap']): number[] {
  const least = cap === 'square' || (cap === 'round' && dash.length > 2) ? DOT : 0;
  // The gap after a dot is reduced by the same length, so that the last dot stays on the path.
  return dash.map((length, i) => Math.max(least, length) - (dash[i - 1] < least ? least : 0));
}

/** Converts imported dashes and restores dots to a length of 0. */
export function readDashes(dash: readonly number[]): number[] {
  // Allows for pages with a scale other than 1.
  const isDot = (length: number | undefined) => !!length && length < 1.01 * DOT;
  return dash.map((length, i) => {
    if (isDot(length)) return 0;
    return isDot(dash[i - 1]) ? Number((length + DOT).toFixed(4)) : length;
  });
}

function scaled(pattern: readonly number[], factor: number): number[] {
  return pattern.map(entry => entry * factor);
}
