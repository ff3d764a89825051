import { directionBetween, type Samples, type Stretch } from '../../core/geometry/fit-cubic';
import { fitCubics } from '../../core/geometry/fit-curves';
import { type Polyline, tangentReach, type Vector } from './polyline';

/**
 * Traces are created once but edited often, so it is worth spending more time to reduce the number of
 * anchors.
 */
const refits = { most: 6, within: 9 };

/**
 * Fits cubic curves to a range of points, with given tangents at both ends. Returns two control points and
 * the end point for each curve.
 */
export function fitCubicRange(
  { xs, ys }: Polyline,
  [first, last]: readonly [number, number],
  [startX, startY]: Vector,
  [endX, endY]: Vector,
  squaredTolerance: number,
): number[][] {
  const samples: Samples = { x: new Float64Array(xs), y: new Float64Array(ys) };
  const whole = { first, last, start: { x: startX, y: startY }, end: { x: endX, y: endY } };
  const directionAt = (at: number, { first, last }: Stretch) => {
    const reach = Math.max(1, Math.min(tangentReach(last - first), at - first, last - at));
    return directionBetween(samples, at - reach, at + reach);
  };
  return fitCubics(samples, whole, squaredTolerance, { directionAt, refits }).map(cubic => cubic.slice(2));
}
