/*
 * Classifies a freehand stroke by a chain of tests whose order matters: line, scribble, open
 * stroke, cornered shape, ellipse. The first three need just the stroke's length, size and the gap
 * between its ends; the others rely on the measurements in `stroke-shape`. Recognized strokes are
 * rebuilt from clean parameters, with small deviations in angle and proportion removed. Null means
 * that nothing fits.
 */
import { pointsBounds } from '../../../core/bounds/rects';
import { makeAnchor } from '../../../core/geometry/curves';
import { directionOf, distanceBetween, meanPoint } from '../../../core/geometry/points';
import { liveShapeOutline } from '../../../core/geometry/shapes';
import type { Anchor, LiveShape, Point } from '../../../core/geometry/types';
import { pointSegmentDistance } from '../../tool-support';
import {
  countSharpTurns,
  detectCorners,
  fitEllipseToPoints,
  snapAngleResidual,
  turnAbout,
  turnAngle,
} from './stroke-shape';

/** The meaning of a rough stroke: a clean shape, or a scribble over other shapes. */
export type Sketch =
  { type: 'shape'; closed: boolean; anchors: Anchor[]; shape?: LiveShape } | { type: 'scribble' };

export function recogniseSketch(drawn: readonly Point[]): Sketch | null {
  const points = drawn.filter((point, i) => !i || distanceBetween(drawn[i - 1], point) > 1e-6);
  if (points.length < 2) return null;
  const box = pointsBounds(points);
  const size = Math.max(box.w, box.h);
  if (size < 0.001) return null;

  const [first, last] = [points[0], points.at(-1)!];
  const gap = distanceBetween(first, last);
  const length = points.reduce((sum, point, i) => sum + (i ? distanceBetween(points[i - 1], point) : 0), 0);
  // A stroke this straight that bulges too far ends as null: its length is less than 1.7 times its
  // size, too short for a scribble, and its gap is too wide for a closed shape.
  if (gap > 0.85 * length) {
    const bulge = Math.max(...points.map(point => pointSegmentDistance(point, first, last)));
    if (bulge < Math.max(0.08 * gap, 0.5)) return line(first, last);
  }
  // This must precede the gap test, because a scribble may end far from its start. Length alone
  // isn't enough, as the outline of a square is already four times its size.
  if (length > 3 * size && countSharpTurns(points, size) >= 3) return { type: 'scribble' };
  if (gap > 0.3 * size) return null;

  const { corners, share } = detectCorners(points, size);
  // Corners that form no accepted shape give null, so the ellipse is still tried.
  return (share > 0.7 && cornered(corners)) || ellipse(points);
}

function liveShape(shape: LiveShape): Sketch {
  return { type: 'shape', closed: shape.kind !== 'line', anchors: liveShapeOutline(shape)!, shape };
}

function line(from: Point, to: Point): Sketch {
  const length = distanceBetween(from, to);
  const drawn = directionOf(from, to);
  // At 43° the nearest multiple is 45°, 2° away, so the line snaps. At 30° it is 15° away, so the
  // drawn direction stays. The length is kept in both cases.
  const whole = 45 * Math.round(drawn / 45);
  const { x, y } = turnAbout(
    [{ x: from.x + length, y: from.y }],
    from,
    Math.abs(drawn - whole) <= 6 ? whole : drawn,
  )[0];
  return liveShape({ kind: 'line', x1: from.x, y1: from.y, x2: x, y2: y });
}

function cornered(corners: readonly Point[]): Sketch | null {
  const { length } = corners;
  if (length === 3)
    return { type: 'shape', closed: true, anchors: corners.map(({ x, y }) => makeAnchor(x, y)) };
  if (length === 4) return rectangle(corners);
  return length >= 5 && length <= 8 ? polygon(corners) : null;
}

function rectangle(corners: readonly Point[]): Sketch | null {
  const isSquare = corners.every((corner, i) => {
    const turn = Math.abs(turnAngle(corners.at(i - 1)!, corner, corners[(i + 1) % 4]));
    return turn >= 60 && turn <= 120;
  });
  if (!isSquare) return null;
  const { x: cx, y: cy } = meanPoint(corners);
  // The first edge may run along any side. An edge at 110° leaves 20°, so `w` is measured along
  // the axis closer to the horizontal.
  const angle = snapAngleResidual(directionOf(corners[0], corners[1]));
  const box = pointsBounds(turnAbout(corners, { x: cx, y: cy }, -angle));
  const [w, h] = evened(box.w, box.h, 0.1);
  return liveShape({ kind: 'rect', cx, cy, w, h, radii: [0, 0, 0, 0], angle });
}

function polygon(corners: readonly Point[]): Sketch | null {
  const center = meanPoint(corners);
  const radii = corners.map(corner => distanceBetween(center, corner));
  const r = radii.reduce((sum, radius) => sum + radius, 0) / radii.length;
  if (radii.some(radius => Math.abs(radius - r) > 0.25 * r)) return null;
  const step = 360 / corners.length;
  const turned = directionOf(center, corners[0]) + 90;
  // Brings the angle into the range above -step/2 up to step/2, since a regular polygon looks the
  // same after each step. For a hexagon, 50° becomes -10°.
  const angle = turned - step * Math.ceil(turned / step - 0.5);
  return liveShape({
    kind: 'polygon',
    cx: center.x,
    cy: center.y,
    r,
    sides: corners.length,
    angle: Math.abs(angle) <= 8 ? 0 : angle,
  });
}

function ellipse(points: readonly Point[]): Sketch | null {
  const fit = fitEllipseToPoints(points);
  if (fit.err >= 0.12) return null;
  const { cx, cy } = fit;
  let [w, h] = evened(fit.w, fit.h, 0.12);
  if (w === h) return liveShape({ kind: 'ellipse', cx, cy, w, h, angle: 0 });
  // The axis closer to the horizontal is the width.
  if (Math.round(fit.angle / 90) % 2) [w, h] = [h, w];
  // Matches the swap above: a long axis at 60° becomes the height, and the angle becomes -30°.
  return liveShape({ kind: 'ellipse', cx, cy, w, h, angle: snapAngleResidual(fit.angle, 12) });
}

/** Makes nearly equal sides equal. */
function evened(w: number, h: number, difference: number): [number, number] {
  const mean = (w + h) / 2;
  return Math.abs(w - h) < difference * Math.max(w, h) ? [mean, mean] : [w, h];
}
