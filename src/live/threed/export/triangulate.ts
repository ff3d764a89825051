import { type Point2, polygonArea2D, type Ring, turnOf } from '../rings';

type Triangle = [number, number, number];

/**
 * Triangulates an outline with holes. Returns indexes into its points followed by those of the holes.
 * Triangles run in the same direction as the outline.
 */
export function earClipTriangulate(outline: Ring, holes: readonly Ring[] = []): Triangle[] {
  if (outline.length < 3) return [];
  const points = [...outline, ...holes.flat()];
  const isTurned = polygonArea2D(outline) < 0;
  let loop = outline.map((_, i) => i);
  if (isTurned) loop.reverse();
  let start = outline.length;
  const inner = holes.flatMap(hole => {
    const indexes = hole.map((_, i) => start + i);
    start += hole.length;
    if (hole.length < 3) return [];
    return [polygonArea2D(hole) > 0 ? indexes.reverse() : indexes];
  });
  const right = (hole: readonly number[]) => Math.max(...hole.map(i => points[i][0]));
  for (const hole of inner.sort((a, b) => right(b) - right(a))) loop = bridgeHole(points, loop, hole);
  const triangles = clipEars(points, loop);
  return isTurned ? triangles.map(([a, b, c]) => [a, c, b]) : triangles;
}

/** Joins a hole to the outline by a pair of edges, so that both form a single loop. */
function bridgeHole(points: readonly Point2[], loop: readonly number[], hole: readonly number[]): number[] {
  const from = hole.reduce((most, i, k) => (points[i][0] > points[hole[most]][0] ? k : most), 0);
  const [x, y] = points[hole[from]];
  const to = visibleCorner(points, loop, [x, y]);
  const around = [...hole.slice(from), ...hole.slice(0, from), hole[from]];
  return [...loop.slice(0, to + 1), ...around, ...loop.slice(to)];
}

/** Returns the position in the loop of an outline corner that is visible from a point inside. */
function visibleCorner(points: readonly Point2[], loop: readonly number[], [x, y]: Point2): number {
  let best = -1;
  let hit = Number.POSITIVE_INFINITY;
  for (let i = 0; i < loop.length; i++) {
    const next = (i + 1) % loop.length;
    const [a, b] = [points[loop[i]], points[loop[next]]];
    if (a[1] === b[1] || y < Math.min(a[1], b[1]) || y > Math.max(a[1], b[1])) continue;
    const at = a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1]);
    // The inside is on the left of the outline, so only edges that run down are visible from there.
    if (at < x - 1e-12 || at >= hit || b[1] < a[1]) continue;
    hit = at;
    best = a[0] > b[0] ? i : next;
  }
  if (best < 0) {
    const distance = (i: number) => Math.hypot(points[loop[i]][0] - x, points[loop[i]][1] - y);
    return loop.reduce((least, _, i) => (distance(i) < distance(least) ? i : least), 0);
  }
  const goal = points[loop[best]];
  const corner = [[x, y], [hit, y], goal] as const;
  const steepness = (i: number) => Math.abs(Math.atan2(points[loop[i]][1] - y, points[loop[i]][0] - x));
  let least = steepness(best);
  for (let i = 0; i < loop.length; i++) {
    const point = points[loop[i]];
    const [before, after] = [points[loop.at(i - 1)!], points[loop[(i + 1) % loop.length]]];
    if (point[0] < x || turnOf(before, point, after) >= 0 || !isInTriangle(corner, point)) continue;
    if (steepness(i) >= least) continue;
    least = steepness(i);
    best = i;
  }
  return best;
}

function isInTriangle([a, b, c]: readonly [Point2, Point2, Point2], point: Point2): boolean {
  const turns = [turnOf(a, b, point), turnOf(b, c, point), turnOf(c, a, point)];
  return turns.every(turn => turn >= 0) || turns.every(turn => turn <= 0);
}

const THIN = 1e-14;

function clipEars(points: readonly Point2[], loop: number[]): Triangle[] {
  const triangles: Triangle[] = [];
  const rest = [...loop];
  const cornersAt = (i: number): Triangle => [rest.at(i - 1)!, rest[i], rest[(i + 1) % rest.length]];
  const areaAt = (i: number): number => {
    const [a, b, c] = cornersAt(i).map(k => points[k]);
    return turnOf(a, b, c);
  };
  const isEar = (i: number): boolean => {
    if (areaAt(i) <= THIN) return false;
    const corners = cornersAt(i).map(k => points[k]) as [Point2, Point2, Point2];
    return rest.every(k => {
      const [x, y] = points[k];
      return corners.some(corner => corner[0] === x && corner[1] === y) || !isInTriangle(corners, [x, y]);
    });
  };
  // Where an outline touches itself, cut ears can leave a line that leads there and back.
  const isLine = (i: number): boolean => {
    const [a, , c] = cornersAt(i).map(k => points[k]);
    return a[0] === c[0] && a[1] === c[1];
  };
  while (rest.length > 2) {
    let ear = rest.findIndex((_, i) => isLine(i));
    if (ear < 0) ear = rest.findIndex((_, i) => isEar(i));
    // Rounding errors can leave no ear. Cutting off the widest corner does the least harm.
    if (ear < 0) ear = rest.reduce((most, _, i) => (areaAt(i) > areaAt(most) ? i : most), 0);
    // Triangles without an area are kept, too: they join the neighbors at points on a straight edge.
    triangles.push(cornersAt(ear));
    rest.splice(ear, 1);
  }
  return triangles;
}
