/*
 * Turns an angular dimension into arcs, extension lines, ends and a label. Two sets of points are
 * involved: the stored ones decide the radius and which side is measured, and the current ones in
 * `points` decide where the arms are now. Angles are signed radians, and only the reported value
 * is in degrees.
 */
import type { Point } from '../../core/geometry/types';
import type { DimensionNode, DimensionStyle, MeasuredPoints } from './dimension-record';
import {
  add,
  angleFrom,
  distance,
  normalAngle,
  normalOf,
  subtract,
  towards,
  unit,
} from './dimension-vectors';
import {
  type Arc,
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
 * Calculates the layout of an angle. Measures the reflex angle if the arc was placed outside the smaller one.
 */
export function layoutAngle(
  dimension: DimensionNode,
  points: MeasuredPoints,
  style: DimensionStyle,
): DimensionLayout {
  const storedCorner = dimension.vertex ?? dimension.p1;
  const at = dimension.at ?? storedCorner;
  const corner = points.vertex ?? storedCorner;
  const { p1, p2 } = points;
  // Measured between stored points, so the arc keeps its size when the corner follows an object.
  // The minimum of 1 keeps the divisions by the radius below finite.
  const radius = Math.max(1, distance(at, storedCorner));
  const start = angleFrom(corner, p1);
  const smaller = normalAngle(angleFrom(corner, p2) - start);
  // A zero angle counts as inside; otherwise rounding noise in `smaller` could turn it into almost
  // a full turn.
  const isInside = isBetweenArms(dimension, storedCorner, at) || Math.abs(smaller) < 1e-9;
  // The reflex angle runs the other way round: 60° becomes 60 - 360 = -300°, which is reported as
  // 300.
  const sweep = isInside ? smaller : smaller - Math.sign(smaller) * 2 * Math.PI;
  const sign = sweep < 0 ? -1 : 1;
  const value = (Math.abs(sweep) * 180) / Math.PI;
  const text = dimensionText(dimension, value, style);
  const center = start + sweep / 2;

  // The shift is a length along the arc: 20 at radius 100 turns the label by 0.2 radians.
  const labelAt = center + (dimension.labelShift ?? 0) / radius;
  const { label, half } = placeOnArc(text, corner, radius, labelAt, style);
  const room = half + labelGap(style);
  const isOutside = endsOutside(radius * Math.abs(sweep), room, style);
  const beyond = isOutside ? (1.6 * style.endSize) / radius : 0;
  // From here to the arcs, positions count from the first arm in the direction of the sweep,
  // whatever its sign. The line is lengthened to reach a label beyond the arms: with a sweep of 1,
  // a label at 1.5 and a half width of 0.2, it ends at 1.7.
  const place = sign * (labelAt - start);
  const from = Math.min(0, place - half / radius, -beyond);
  const to = Math.max(Math.abs(sweep), place + half / radius, Math.abs(sweep) + beyond);
  const arcs = brokenLine(from, to, place, room / radius, style).map(
    ([a, b]): Arc => ({ cx: corner.x, cy: corner.y, r: radius, a0: start + sign * a, sweep: sign * (b - a) }),
  );
  const tangent = (angle: number): Point => ({ x: -sign * Math.sin(angle), y: sign * Math.cos(angle) });
  const end = start + sweep;
  const outwards = isOutside ? -1 : 1;
  const onArc = (angle: number) => add(corner, towards(angle), radius);
  return {
    value,
    text,
    segments: [p1, p2].flatMap(arm => {
      const way = subtract(arm, corner);
      // An arm that already reaches the arc, or stops within the gap before it, needs no extension
      // line.
      if (radius <= Math.hypot(way.x, way.y) + style.extGap) return [];
      return extensionLine(arm, add(corner, unit(way), radius), style);
    }),
    arcs,
    ends: [lineEnd(onArc(start), tangent(start), -outwards), lineEnd(onArc(end), tangent(end), outwards)],
    label,
    track: arcPoints({ cx: corner.x, cy: corner.y, r: radius, a0: start, sweep }),
    effective: { p1, p2, vertex: corner, at: onArc(center) },
    radius,
  };
}

/** Converts an arc to points that are at most 5° apart. */
export function arcPoints({ cx, cy, r, a0, sweep }: Arc): Point[] {
  // A sweep of 92° gives 19 steps and 20 points. An empty sweep still gives two points, so the
  // track has a span.
  const steps = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 36)));
  return Array.from({ length: steps + 1 }, (_, i) =>
    add({ x: cx, y: cy }, towards(a0 + (sweep * i) / steps), r),
  );
}

/** Uses the stored points, as `at` was chosen relative to them. */
function isBetweenArms({ p1, p2 }: DimensionNode, corner: Point, at: Point): boolean {
  const first = angleFrom(corner, p1);
  const sweep = normalAngle(angleFrom(corner, p2) - first);
  const place = normalAngle(angleFrom(corner, at) - first);
  // The sweep may be negative, so the range is ordered first: with -60°, a place of -20° is inside
  // and 20° is not. The tolerance includes points on an arm.
  return place >= Math.min(0, sweep) - 1e-9 && place <= Math.max(0, sweep) + 1e-9;
}

function placeOnArc(
  text: string,
  corner: Point,
  radius: number,
  at: number,
  style: DimensionStyle,
): { label: DimensionLayout['label']; half: number } {
  const out = towards(at);
  const { w, h, angle, half, across } = labelBox(text, normalOf(out), style);
  const away = labelGap(style) + across;
  // With radius 40 and a distance of 7, the label is centred at 47 or 33. The lower limit of 0
  // stops a label below a small arc from crossing to the far side of the corner.
  const far = { above: radius + away, below: Math.max(0, radius - away), center: radius }[
    style.labelPosition
  ];
  return { label: { ...add(corner, out, far), angle, w, h }, half };
}
