import { byDistance, planeOf, type SpaceFace } from './face-order';
import { eachNearPair } from './near-pairs';
import type { Projection } from './projection';
import { type Point2, type Ring, ringArea } from './rings';

interface Outline {
  ring: Ring;
  left: number;
  right: number;
  top: number;
  bottom: number;
  /** The corners around all others; the ring itself where it has few. */
  hull: Ring;
  /** What `sidesOf` answers, once it was asked for. */
  sides?: readonly number[];
  /** The boxes around runs of corners, where there are many. */
  runs?: readonly Run[];
}

interface Run {
  first: number;
  last: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Rings with more corners are compared by those around all others. */
const FEW_CORNERS = 8;
/** Of rings with more corners, only those near another outline are looked at. */
const MANY_CORNERS = 256;

/**
 * Orders faces by which really cover others on the page, without cutting any, and those of one solid as long together
 * as that allows. Null where it leads round in a circle.
 */
export function orderByCover(
  faces: readonly SpaceFace[],
  { project, nearness, eye }: Projection,
  tolerance: number,
): SpaceFace[] | null {
  const outlines = faces.map(({ points }) => outlineOf(points.map(project)));
  const planes = faces.map(planeOf);
  const covers = faces.map((): number[] => []);
  const coveredBy = faces.map(() => 0);
  const isKnown = eachOverlap(outlines, tolerance, (a, b, common) => {
    const place = middleOf(common);
    const ahead = nearness(planes[a], place) - nearness(planes[b], place);
    // What lies in one plane stays in the order of the artwork.
    const isFirst = !(ahead > tolerance);
    const [first, second] = isFirst ? [a, b] : [b, a];
    covers[second].push(first);
    coveredBy[first]++;
  });
  if (!isKnown) return byDistance(faces, eye);
  // From the nearest: what is seen of a solid is then painted in one piece, however much of others lies within it.
  const ready = new Map<number, number[]>(faces.map(({ entry }) => [entry, []]));
  const add = (face: number) => ready.get(faces[face].entry)!.push(face);
  for (const [i, count] of coveredBy.entries()) if (!count) add(i);
  const solids = [...ready.values()].reverse();
  const ordered: SpaceFace[] = [];
  while (solids.some(own => own.length)) {
    for (const own of solids) {
      // The list grows by what each face has held up.
      for (const face of own) {
        ordered.push(faces[face]);
        for (const next of covers[face]) if (!--coveredBy[next]) add(next);
      }
      own.length = 0;
    }
  }
  return ordered.length === faces.length ? ordered.reverse() : null;
}

/**
 * Calls for all outlines that overlap, the earlier one first, with the area that they have in common. Answers whether it
 * did: there may be too many.
 */
export function eachOverlap(
  outlines: readonly Outline[],
  tolerance: number,
  call: (a: number, b: number, common: Ring) => void,
): boolean {
  const boxes = outlines.map(({ left, right, top, bottom }) => ({
    least: [left, top, -Infinity] as const,
    most: [right, bottom, Infinity] as const,
  }));
  return eachNearPair(boxes, tolerance, (i, j) => {
    const [a, b] = i < j ? [i, j] : [j, i];
    if (hasGap(outlines[a], outlines[b].hull, tolerance)) return;
    if (hasGap(outlines[b], outlines[a].hull, tolerance)) return;
    const common = commonArea(outlines[a], outlines[b]);
    if (common.length > 2) call(a, b, common);
  });
}

export function outlineOf(ring: Ring): Outline {
  const hull = ring.length > FEW_CORNERS ? convexHull(ring) : ring;
  return { ring, hull, ...boxAround(ring, 0, ring.length - 1) };
}

function boxAround(ring: Ring, first: number, last: number) {
  const box = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity };
  for (let i = first; i <= last; i++) {
    const [x, y] = ring[i];
    if (x < box.left) box.left = x;
    if (x > box.right) box.right = x;
    if (y < box.top) box.top = y;
    if (y > box.bottom) box.bottom = y;
  }
  return box;
}

/** Whether an edge of the first outline has nothing of the second on its own side. */
function hasGap(a: Outline, b: Ring, tolerance: number): boolean {
  a.sides ??= sidesOf(a.hull, tolerance);
  const { sides } = a;
  for (let i = 0; i < sides.length; i += 6) {
    const [ax, ay, dx, dy] = [sides[i], sides[i + 1], sides[i + 2], sides[i + 3]];
    let [least, most] = [Infinity, -Infinity];
    for (const [x, y] of b) {
      const height = (x - ax) * dy - (y - ay) * dx;
      if (height < least) least = height;
      if (height > most) most = height;
    }
    if (least >= sides[i + 5] || most <= sides[i + 4]) return true;
  }
  return false;
}

/** For each edge its start, its direction, and between which heights above it the ring lies, but for the tolerance. */
function sidesOf(ring: Ring, tolerance: number): readonly number[] {
  const sides: number[] = [];
  for (let i = 0, j = ring.length - 1; i < ring.length; j = i++) {
    const [ax, ay] = ring[j];
    const [dx, dy] = [ring[i][0] - ax, ring[i][1] - ay];
    const length = Math.sqrt(dx * dx + dy * dy);
    if (length <= tolerance) continue;
    let [least, most] = [Infinity, -Infinity];
    for (const [x, y] of ring) {
      const height = (x - ax) * dy - (y - ay) * dx;
      if (height < least) least = height;
      if (height > most) most = height;
    }
    const slack = tolerance * length;
    sides.push(ax, ay, dx, dy, least + slack, most - slack);
  }
  return sides;
}

function convexHull(ring: Ring): Ring {
  const sorted = ring.toSorted((a, b) => a[0] - b[0] || a[1] - b[1]);
  const half = (points: Ring): Point2[] => {
    const kept: Point2[] = [];
    for (const point of points) {
      while (kept.length > 1 && !turnsLeft(kept.at(-2)!, kept.at(-1)!, point)) kept.pop();
      kept.push(point);
    }
    return kept.slice(0, -1);
  };
  return [...half(sorted), ...half(sorted.reverse())];
}

const turnsLeft = ([ax, ay]: Point2, [bx, by]: Point2, [x, y]: Point2) =>
  (bx - ax) * (y - ay) - (by - ay) * (x - ax) > 0;

/** What lies inside of both outlines; the one with fewer corners has to be convex. */
function commonArea(a: Outline, b: Outline): Ring {
  const [{ ring: clip }, start] = a.ring.length < b.ring.length ? [a, b] : [b, a];
  const sign = Math.sign(ringArea(clip));
  let rest = start.ring.length > MANY_CORNERS ? cornersNear(start, clip, sign) : start.ring;
  for (let i = 0, j = clip.length - 1; i < clip.length && rest.length; j = i++) {
    const [[ax, ay], [bx, by]] = [clip[j], clip[i]];
    const heightOf = ([x, y]: Point2) => sign * ((bx - ax) * (y - ay) - (by - ay) * (x - ax));
    const inside: Point2[] = [];
    const start = heightOf(rest[0]);
    let from = start;
    for (let k = 0; k < rest.length; k++) {
      const isLast = k + 1 === rest.length;
      const [point, next] = [rest[k], rest[isLast ? 0 : k + 1]];
      const to = isLast ? start : heightOf(next);
      if (from >= 0) inside.push(point);
      if (from * to < 0) {
        const t = from / (from - to);
        inside.push([point[0] + (next[0] - point[0]) * t, point[1] + (next[1] - point[1]) * t]);
      }
      from = to;
    }
    rest = inside;
  }
  return rest;
}

/** A ring without the corners between the ends of runs that lie beyond an edge of what it is cut by. */
function cornersNear(outline: Outline, clip: Ring, sign: number): Ring {
  const { ring } = outline;
  outline.runs ??= runsOf(ring);
  const near: Point2[] = [];
  for (const { first, last, left, right, top, bottom } of outline.runs) {
    const isBeyond = clip.some(([bx, by], i) => {
      const [ax, ay] = clip[i ? i - 1 : clip.length - 1];
      const [dx, dy] = [sign * (bx - ax), sign * (by - ay)];
      return dx * ((dx > 0 ? bottom : top) - ay) - dy * ((dy > 0 ? left : right) - ax) < 0;
    });
    if (isBeyond) near.push(ring[first], ring[last]);
    else for (let i = first; i <= last; i++) near.push(ring[i]);
  }
  return near;
}

function runsOf(ring: Ring): Run[] {
  const size = Math.ceil(Math.sqrt(ring.length));
  return Array.from({ length: Math.ceil(ring.length / size) }, (_, i) => {
    const [first, last] = [i * size, Math.min(ring.length, (i + 1) * size) - 1];
    return { first, last, ...boxAround(ring, first, last) };
  });
}

function middleOf(ring: Ring): Point2 {
  const [x, y] = ring.reduce(([sx, sy], point) => [sx + point[0], sy + point[1]], [0, 0]);
  return [x / ring.length, y / ring.length];
}
