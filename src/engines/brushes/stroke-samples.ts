import { roundTo } from '../../base/numbers';
import type { Point } from '../../core/geometry/types';
import type { StrokeSamples } from './brush';

/** The number of samples stored for a stroke. */
const COUNT = 24;
/** The speed that counts as 1, in screen pixels per millisecond. */
const FULL_SPEED = 2.5;

/**
 * Converts values measured at the points of a line to evenly spaced samples. Returns undefined for a line
 * without length.
 */
function resampleAlongPath(points: readonly Point[], values: readonly number[]): StrokeSamples | undefined {
  const places = placesAlong(points);
  const length = places.at(-1) ?? 0;
  if (!(length > 0) || values.length !== points.length) return undefined;
  let i = 1;
  return Array.from({ length: COUNT }, (_, k) => {
    const place = (length * k) / (COUNT - 1);
    while (i < points.length - 1 && places[i] < place) i++;
    const gap = places[i] - places[i - 1];
    const u = gap ? (place - places[i - 1]) / gap : 1;
    return [roundTo(place / length, 3), roundTo(values[i - 1] + (values[i] - values[i - 1]) * u, 3)] as const;
  });
}

export function penPressure(points: readonly (Point & { pressure: number })[]): StrokeSamples | undefined {
  return resampleAlongPath(
    points,
    points.map(({ pressure }) => pressure),
  );
}

/** Returns the drawing speed along a line, from 0 to 1. Times are in milliseconds. */
export function strokeVelocity(
  points: readonly (Point & { time: number })[],
  zoom: number,
): StrokeSamples | undefined {
  const places = placesAlong(points);
  const last = points.length - 1;
  const speeds = places.map((_, i) => {
    const [from, to] = [Math.max(0, i - 2), Math.min(last, i + 2)];
    const pixels = (places[to] - places[from]) * zoom;
    return Math.min(1, pixels / Math.max(1, points[to].time - points[from].time) / FULL_SPEED);
  });
  const steady = speeds.map((_, i) => {
    const around = speeds.slice(Math.max(0, i - 3), i + 4);
    return around.reduce((sum, speed) => sum + speed, 0) / around.length;
  });
  return resampleAlongPath(points, steady);
}

/** Joins the samples of two consecutive lines. `share` is the first line's share of the total length. */
export function joinSamples(first: StrokeSamples, second: StrokeSamples, share: number): StrokeSamples {
  return [
    ...first.map(([place, value]) => [roundTo(place * share, 4), value] as const),
    ...second.map(([place, value]) => [roundTo(share + place * (1 - share), 4), value] as const),
  ];
}

/** Returns the samples for the opposite direction. */
export function reverseSamples(samples: StrokeSamples): StrokeSamples {
  return samples.map(([place, value]) => [roundTo(1 - place, 4), value] as const).reverse();
}

function placesAlong(points: readonly Point[]): number[] {
  let length = 0;
  return points.map(({ x, y }, i) => {
    if (i) length += Math.hypot(x - points[i - 1].x, y - points[i - 1].y);
    return length;
  });
}
