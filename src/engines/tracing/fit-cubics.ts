import { directionBetween, type Samples, type Stretch } from '../../core/geometry/fit-cubic';
import { fitCubics } from '../../core/geometry/fit-curves';
import { type Polyline, tangentReach, type Vector } from './polyline';

/** A trace is made once and edited for long: having fewer anchors is worth the time. */
const refits = { most: 6, within: 9 };

/**
 * The cubic curves that follow a line from one of its points to another, beginning and ending in the given directions:
 * both control points and the end of each.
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
