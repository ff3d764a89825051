/*
 * Calculates where the parts of a dimension go, along with its measured value. `dimensionLayout`
 * passes angles to `layoutAngle` and has lengths and circles laid out here. The record's own
 * points serve to find how `at` was placed relative to them; that distance is then applied to the
 * `points` passed in, so the line follows attached objects that move. Positions along the line are
 * plain numbers in the direction `dir`, which are turned into points with `add`.
 */
import type { Point } from '../../core/geometry/types';
import {
  type DimensionNode,
  type DimensionStyle,
  dimensionStyle,
  type MeasuredPoints,
} from './dimension-record';
import {
  add,
  dimensionDirection,
  distance,
  dot,
  middle,
  normalOf,
  subtract,
  unit,
} from './dimension-vectors';
import { layoutAngle } from './layout-angle';
import {
  brokenLine,
  type DimensionLayout,
  endsOutside,
  extensionLine,
  labelBox,
  labelGap,
  lineEnd,
} from './layout-parts';
import { dimensionText } from './value-text';

/**
 * Calculates the lines and the label of a dimension. `points` are the measured points, including those from
 * attached objects.
 */
export function dimensionLayout(
  dimension: DimensionNode,
  points: MeasuredPoints = dimension,
  documentUnits = 'pt',
): DimensionLayout {
  const style = dimensionStyle(dimension.dim);
  if (dimension.kind === 'angular') return layoutAngle(dimension, points, style);
  return dimension.kind === 'radial'
    ? layoutCircle(dimension, points, style, documentUnits)
    : layoutLength(dimension, points, style, documentUnits);
}

function layoutLength(
  dimension: DimensionNode,
  { p1, p2 }: MeasuredPoints,
  style: DimensionStyle,
  documentUnits: string,
): DimensionLayout {
  const storedNormal = normalOf(dimensionDirection(dimension, dimension.p1, dimension.p2));
  const storedMiddle = middle(dimension.p1, dimension.p2);
  // Only the distance from the measured points counts, not where along the line `at` lies. For an
  // aligned dimension from (0, 0) to (100, 0) with `at` at (70, -20), the line stays 20 away when
  // the points move.
  const offset = dimension.at ? dot(subtract(dimension.at, storedMiddle), storedNormal) : 0;
  const dir = dimensionDirection(dimension, p1, p2);
  const normal = normalOf(dir);
  const center = add(middle(p1, p2), normal, offset);
  const along = [p1, p2].map(point => dot(subtract(point, center), dir));
  const feet = along.map(t => add(center, dir, t));
  // Depending on `dir`, either point may come first.
  const [lo, hi] = [Math.min(...along), Math.max(...along)];
  const text = dimensionText(dimension, hi - lo, style, documentUnits);
  const t = (lo + hi) / 2 + (dimension.labelShift ?? 0);
  const { label, half, gap } = placeLabel(text, add(center, dir, t), dir, style);
  const isOutside = endsOutside(hi - lo, half + gap, style);
  const beyond = isOutside ? 1.6 * style.endSize : 0;
  // The line is extended to reach a label that was shifted past the measured points, and to carry
  // ends placed outside. With an `endSize` of 5, these tails are 8 long.
  const from = Math.min(lo, t - half, lo - beyond);
  const to = Math.max(hi, t + half, hi + beyond);
  const line = brokenLine(from, to, t, half + gap, style).map(([a, b]): [Point, Point] => [
    add(center, dir, a),
    add(center, dir, b),
  ]);
  // Ends outside the measured length are turned round, so that they point inwards at it.
  const outwards = isOutside ? -1 : 1;
  return {
    value: hi - lo,
    text,
    segments: [...[p1, p2].flatMap((point, i) => extensionLine(point, feet[i], style)), ...line],
    arcs: [],
    ends: [lineEnd(add(center, dir, lo), dir, -outwards), lineEnd(add(center, dir, hi), dir, outwards)],
    label,
    track: feet,
    effective: { p1, p2, at: center },
    dir,
  };
}

function layoutCircle(
  dimension: DimensionNode,
  { p1: center, p2: rim }: MeasuredPoints,
  style: DimensionStyle,
  documentUnits: string,
): DimensionLayout {
  const storedDir = unit(subtract(dimension.p2, dimension.p1));
  // The label sits on the line from the center through the rim, so any sideways part of `at` is
  // ignored. A negative value places it short of the rim.
  const beyond = dimension.at ? dot(subtract(dimension.at, dimension.p2), storedDir) : 0;
  const radius = distance(center, rim);
  const dir = unit(subtract(rim, center), storedDir);
  const isDiameter = dimension.orient === 'diameter';
  const value = isDiameter ? 2 * radius : radius;
  const text = dimensionText(dimension, value, style, documentUnits);
  const t = radius + beyond;
  const { label, half, gap } = placeLabel(text, add(center, dir, t), dir, style);
  const from = Math.min(isDiameter ? -radius : 0, t - half);
  const to = Math.max(radius, t + half);
  const between = (a: number, b: number, along = dir): [Point, Point] => [
    add(center, along, a),
    add(center, along, b),
  ];
  const segments = brokenLine(from, to, t, half + gap, style).map(([a, b]) => between(a, b));
  const mark = Math.max(2, 0.6 * style.endSize);
  if (style.centerMark) segments.push(between(-mark, mark), between(-mark, mark, normalOf(dir)));
  // Once the whole label is outside the circle, the end points back towards the center; otherwise
  // it points outwards from within. With a radius of 50 and a `half` of 15, it turns round when
  // `t` exceeds 65.
  const ends = [lineEnd(rim, dir, t - half > radius ? -1 : 1)];
  if (isDiameter) ends.push(lineEnd(add(center, dir, -radius), dir, -1));
  return {
    value,
    text,
    segments,
    arcs: [],
    ends,
    label,
    track: between(from, to),
    effective: { p1: center, p2: rim, at: add(rim, dir, beyond) },
    dir,
  };
}

/**
 * Places a label next to a straight line or in it. `half` is half the length that the label takes up on the
 * line.
 */
function placeLabel(
  text: string,
  on: Point,
  dir: Point,
  style: DimensionStyle,
): { label: DimensionLayout['label']; half: number; gap: number } {
  const { w, h, angle, half, across } = labelBox(text, dir, style);
  const gap = labelGap(style);
  const isLevel = style.labelOrientation === 'horizontal';
  // Labels that turn with the line use their own upward direction, which is (0, -1) at an angle of
  // 0.
  const above = isLevel ? upperSide(dir) : { x: Math.sin(angle), y: -Math.cos(angle) };
  const away = { above: 1, below: -1, center: 0 }[style.labelPosition] * (across + gap);
  return { label: { ...add(on, above, away), angle, w, h }, half, gap };
}

/** Returns the normal that points up, or left for vertical lines. */
function upperSide(dir: Point): Point {
  const normal = normalOf(dir);
  // The tolerance keeps rounding errors in a vertical line from deciding the side.
  const isUp = Math.abs(normal.y) > 1e-6 ? normal.y < 0 : normal.x < 0;
  return isUp ? normal : { x: -normal.x, y: -normal.y };
}
