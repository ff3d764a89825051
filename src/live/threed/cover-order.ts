import { planeOf, type SpaceFace } from './face-order';
import type { Projection } from './projection';
import { type Point2, type Ring, ringArea } from './rings';

interface Outline {
  ring: Ring;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * Orders faces by which really cover others on the page, without cutting any, and those of one solid as long together
 * as that allows. Null where it leads round in a circle.
 */
export function orderByCover(
  faces: readonly SpaceFace[],
  { project, nearness }: Projection,
  tolerance: number,
): SpaceFace[] | null {
  const outlines = faces.map(({ points }) => outlineOf(points.map(project)));
  const planes = faces.map(planeOf);
  const covers = faces.map((): number[] => []);
  const coveredBy = faces.map(() => 0);
  eachOverlap(outlines, tolerance, (a, b, common) => {
    const place = middleOf(common);
    const ahead = nearness(planes[a], place) - nearness(planes[b], place);
    // What lies in one plane stays in the order of the artwork.
    const isFirst = !(ahead > tolerance);
    const [first, second] = isFirst ? [a, b] : [b, a];
    covers[second].push(first);
    coveredBy[first]++;
  });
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

/** Calls for all outlines that overlap, the earlier one first, with the area that they have in common. */
export function eachOverlap(
  outlines: readonly Outline[],
  tolerance: number,
  call: (a: number, b: number, common: Ring) => void,
): void {
  const byLeft = outlines.map((_, i) => i).sort((a, b) => outlines[a].left - outlines[b].left);
  for (let i = 0; i < byLeft.length; i++) {
    for (let j = i + 1; j < byLeft.length; j++) {
      const [a, b] = [Math.min(byLeft[i], byLeft[j]), Math.max(byLeft[i], byLeft[j])];
      if (outlines[byLeft[j]].left >= outlines[byLeft[i]].right - tolerance) break;
      if (!doOverlap(outlines[a], outlines[b], tolerance)) continue;
      const common = commonArea(outlines[a].ring, outlines[b].ring);
      if (common.length > 2) call(a, b, common);
    }
  }
}

export function outlineOf(ring: Ring): Outline {
  const outline = { ring, left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity };
  for (const [x, y] of ring) {
    if (x < outline.left) outline.left = x;
    if (x > outline.right) outline.right = x;
    if (y < outline.top) outline.top = y;
    if (y > outline.bottom) outline.bottom = y;
  }
  return outline;
}

/** Whether outlines have more than an edge in common; outlines that aren't convex may seem to. */
function doOverlap(a: Outline, b: Outline, tolerance: number): boolean {
  if (a.top >= b.bottom - tolerance || b.top >= a.bottom - tolerance) return false;
  return !hasGap(a.ring, b.ring, tolerance) && !hasGap(b.ring, a.ring, tolerance);
}

/** Whether an edge of the first outline has nothing of the second on its own side. */
function hasGap(a: Ring, b: Ring, tolerance: number): boolean {
  for (let i = 0, j = a.length - 1; i < a.length; j = i++) {
    const [dx, dy] = [a[i][0] - a[j][0], a[i][1] - a[j][1]];
    const length = Math.sqrt(dx * dx + dy * dy);
    if (length <= tolerance) continue;
    let [least, most] = [Infinity, -Infinity];
    for (const [x, y] of a) {
      const height = (x - a[j][0]) * dy - (y - a[j][1]) * dx;
      if (height < least) least = height;
      if (height > most) most = height;
    }
    let [otherLeast, otherMost] = [Infinity, -Infinity];
    for (const [x, y] of b) {
      const height = (x - a[j][0]) * dy - (y - a[j][1]) * dx;
      if (height < otherLeast) otherLeast = height;
      if (height > otherMost) otherMost = height;
    }
    const slack = tolerance * length;
    if (otherLeast >= most - slack || otherMost <= least + slack) return true;
  }
  return false;
}

/** What lies inside of both outlines; the one with fewer corners has to be convex. */
function commonArea(a: Ring, b: Ring): Ring {
  const [clip, start] = a.length < b.length ? [a, b] : [b, a];
  const sign = Math.sign(ringArea(clip));
  let rest = start;
  for (let i = 0, j = clip.length - 1; i < clip.length && rest.length; j = i++) {
    const [[ax, ay], [bx, by]] = [clip[j], clip[i]];
    const heightOf = ([x, y]: Point2) => sign * ((bx - ax) * (y - ay) - (by - ay) * (x - ax));
    rest = rest.flatMap((point, k): Point2[] => {
      const next = rest[(k + 1) % rest.length];
      const [from, to] = [heightOf(point), heightOf(next)];
      const kept = from >= 0 ? [point] : [];
      if (from * to >= 0) return kept;
      const t = from / (from - to);
      return [...kept, [point[0] + (next[0] - point[0]) * t, point[1] + (next[1] - point[1]) * t]];
    });
  }
  return rest;
}

function middleOf(ring: Ring): Point2 {
  const [x, y] = ring.reduce(([sx, sy], point) => [sx + point[0], sy + point[1]], [0, 0]);
  return [x / ring.length, y / ring.length];
}
