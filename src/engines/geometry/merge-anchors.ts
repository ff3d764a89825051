import { distance } from '../../core/geometry/cubic';
import {
  cubicPoint,
  flattenSubpath,
  isStraightSegment,
  segmentAt,
  segmentLength,
} from '../../core/geometry/curves';
import { squaredDistanceToSpan } from '../../core/geometry/fit-curves';
import type { Anchor, Point } from '../../core/geometry/types';

/** The points per segment at which merged segments are compared with the outline. */
const STEPS = 8;
/** Segments and handles shorter than this don't count. */
const NOTHING = 1e-9;
/** Sine of the largest angle, about 3 degrees, between the handles of a smooth anchor. */
const SMOOTH = 0.05;

/**
 * Removes anchors within smooth curves and straight lines, as long as the outline stays within `tolerance`.
 * Keeps those in `staying`. Returns the same array if none can be removed.
 */
export function mergeAnchorsAfterStroke(
  anchors: Anchor[],
  closed: boolean,
  tolerance: number,
  staying?: ReadonlySet<Anchor>,
): Anchor[] {
  if (anchors.length < 3 || !(tolerance > 0)) return anchors;
  const samples: Point[][] = [];
  const samplesOf = (index: number) =>
    (samples[index] ??= Array.from({ length: STEPS + 1 }, (_, k) =>
      cubicPoint(segmentAt(anchors, index), k / STEPS),
    ));
  /** Whether one segment between two anchors follows the outline between them. */
  const follows = (from: number, to: number, ends: Anchor[]): boolean => {
    const line = flattenSubpath(ends, false, tolerance / 4);
    let end = 1;
    const isNear = (point: Point): boolean => {
      while (end < line.length && squaredDistanceToSpan(point, line[end - 1], line[end]) > tolerance ** 2)
        end++;
      return end < line.length;
    };
    for (let i = from; i !== to; i = (i + 1) % anchors.length) if (!samplesOf(i).every(isNear)) return false;
    return true;
  };

  const kept = anchors.map((anchor, index) => ({ anchor, index }));
  const [ends, least] = closed ? [0, 3] : [1, 2];
  for (let i = ends; i < kept.length - ends && kept.length > least; ) {
    const [a, b, c] = [kept.at(i - 1)!, kept[i], kept[(i + 1) % kept.length]];
    const merged = !staying?.has(anchors[b.index]) && tryMergeAnchor(a.anchor, b.anchor, c.anchor, tolerance);
    if (merged && follows(a.index, c.index, merged)) {
      [a.anchor, c.anchor] = merged;
      kept.splice(i, 1);
    } else i++;
  }
  return kept.length < anchors.length ? kept.map(({ anchor }) => anchor) : anchors;
}

/** Returns `a` and `c` with longer handles, as if `b` had split the curve between them. Null for corners. */
function tryMergeAnchor(a: Anchor, b: Anchor, c: Anchor, tolerance: number): [Anchor, Anchor] | null {
  const sides = [segmentAt([a, b], 0), segmentAt([b, c], 0)];
  const [ix, iy, ox, oy] = [b.x - b.ix, b.y - b.iy, b.ox - b.x, b.oy - b.y];
  const [into, out] = [Math.hypot(ix, iy), Math.hypot(ox, oy)];
  if (into < NOTHING && out < NOTHING) return sides.every(isStraightSegment) ? [a, c] : null;
  const isSmooth = Math.abs(ix * oy - iy * ox) <= SMOOTH * into * out && ix * ox + iy * oy > 0;
  if (!isSmooth) return null;
  const [before, after] = sides.map(side =>
    isStraightSegment(side)
      ? distance(side[0], side[1], side[6], side[7])
      : segmentLength(side, tolerance / 4),
  );
  if (before < NOTHING || after < NOTHING) return [a, c];
  const [first, second] = [(before + after) / before, (before + after) / after];
  return [
    { ...a, ox: a.x + (a.ox - a.x) * first, oy: a.y + (a.oy - a.y) * first },
    { ...c, ix: c.x + (c.ix - c.x) * second, iy: c.y + (c.iy - c.y) * second },
  ];
}
