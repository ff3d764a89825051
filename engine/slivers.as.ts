import {
  edgeFrom,
  edgeHidden,
  edgePiece,
  edgeRange,
  edgeShape,
  edgeStand,
  edgeTo,
  edgeTwin,
  findPlace,
  gatherSpokes,
  originOf,
  pointX,
  pointY,
  setDiagonal,
  spokeStart,
  spokes,
} from './edges.as';
import { Ints } from './growable.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Removes the slivers between two outlines that run along each other from one meeting point to the next, with
 * their own anchors in between. Examples are a shape and its copy with rounded coordinates, or equal circles
 * with different starting points.
 */

/** The maximum number of edges in a stretch. Longer ones don't belong to copies of a shape. */
const LONGEST = 12;

/** The half-edges of the two stretches that are compared. */
const first = new Ints(LONGEST);
const second = new Ints(LONGEST);

/** The vertices at which the stretches from a meeting point end. */
const ends = new Ints(64);

/** Marks an edge that was removed from the plane. `edgeStand` has the edge that replaces it. */
const REMOVED = 3;

export function joinSlivers(thickness: f64): void {
  for (let round = 0; round < 8 && joinSome(thickness); round++) gatherSpokes();
}

/** Checks every meeting point once. Stretches that end where another was removed wait for the next round. */
function joinSome(thickness: f64): bool {
  let joined = false;
  const vertices = vertexX.n;
  for (let v = 0; v < vertices; v++) {
    const start = unchecked(spokeStart.a[v]);
    const end = unchecked(spokeStart.a[v + 1]);
    if (end - start < 3) continue;
    ends.resize(end - start);
    for (let i = start; i < end; i++) unchecked((ends.a[i - start] = walkStretch(unchecked(spokes.a[i]), first)));
    for (let i = start; i < end; i++) {
      const to = unchecked(ends.a[i - start]);
      if (to <= v) continue;
      for (let k = i + 1; k < end; k++) {
        if (unchecked(ends.a[k - start]) != to) continue;
        // Either one may have been removed in the meantime.
        if (walkStretch(unchecked(spokes.a[i]), first) != to) break;
        if (walkStretch(unchecked(spokes.a[k]), second) != to) continue;
        if (!follows(first, second, thickness) || !follows(second, first, thickness)) continue;
        if (lowest(first) < lowest(second)) replace(second, first);
        else replace(first, second);
        joined = true;
      }
    }
  }
  return joined;
}

/** Lists the half-edges from a meeting point to the next one. Returns that, or -1 if it is too far. */
function walkStretch(start: i32, list: Ints): i32 {
  list.n = 0;
  let h = start;
  while (list.n < LONGEST) {
    if (unchecked(edgeHidden.a[h >> 1])) return -1;
    list.push(h);
    const v = originOf(h ^ 1);
    const i = unchecked(spokeStart.a[v]);
    if (unchecked(spokeStart.a[v + 1]) - i != 2) return v;
    h = unchecked(spokes.a[i]) == (h ^ 1) ? unchecked(spokes.a[i + 1]) : unchecked(spokes.a[i]);
  }
  return -1;
}

/** Whether a stretch stays within a distance of another one. */
function follows(list: Ints, other: Ints, distance: f64): bool {
  for (let i = 0; i < list.n; i++) {
    const h = unchecked(list.a[i]);
    const e = h >> 1;
    const v = unchecked(edgeFrom.a[e]);
    const w = unchecked(edgeTo.a[e]);
    const dx = unchecked(vertexX.a[w]) - unchecked(vertexX.a[v]);
    const dy = unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]);
    const way: f64 = dx * dy < 0 ? -1 : 1;
    const u0 = unchecked(vertexX.a[v]) + way * unchecked(vertexY.a[v]);
    for (let k = 0; k < 4; k++) {
      setDiagonal(way);
      findPlace(e, u0 + (dx + way * dy) * 0.25 * k);
      if (!isNear(pointX, pointY, other, distance)) return false;
    }
  }
  return true;
}

function isNear(x: f64, y: f64, list: Ints, distance: f64): bool {
  for (let i = 0; i < list.n; i++) {
    const e = unchecked(list.a[i]) >> 1;
    const v = unchecked(edgeFrom.a[e]);
    const w = unchecked(edgeTo.a[e]);
    const dx = unchecked(vertexX.a[w]) - unchecked(vertexX.a[v]);
    const dy = unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]);
    const way: f64 = dx * dy < 0 ? -1 : 1;
    setDiagonal(way);
    findPlace(e, x + way * y);
    if (abs(pointX - x) + abs(pointY - y) <= distance) return true;
  }
  return false;
}

function lowest(list: Ints): i32 {
  let e = unchecked(list.a[0]) >> 1;
  for (let i = 1; i < list.n; i++) e = min(e, unchecked(list.a[i]) >> 1);
  return e;
}

/** Removes a stretch. Each edge of the other one then represents all outlines that ran along it. */
function replace(list: Ints, by: Ints): void {
  const h = unchecked(list.a[0]);
  for (let i = 0; i < by.n; i++) {
    const stand = unchecked(by.a[i]);
    for (let e = h >> 1; e >= 0; e = unchecked(edgeTwin.a[e])) {
      const turned = ((h & 1) != (stand & 1)) != (unchecked(edgeHidden.a[e]) == 2);
      addGhost(e, stand >> 1, turned ? 2 : 1);
    }
  }
  for (let i = 0; i < list.n; i++) {
    const e = unchecked(list.a[i]) >> 1;
    unchecked((edgeHidden.a[e] = REMOVED));
    unchecked((edgeStand.a[e] = by.a[min(i, by.n - 1)] >> 1));
  }
}

/** Adds an edge that only records that the outline of `e` also runs along another edge. */
function addGhost(e: i32, stand: i32, hidden: i32): void {
  const shape = unchecked(edgeShape.a[e]);
  const id = edgeFrom.n;
  edgeTo.n = id;
  edgePiece.n = id;
  edgeShape.n = id;
  edgeStand.n = id;
  edgeRange.n = id * 2;
  edgeFrom.push(unchecked(edgeFrom.a[stand]));
  edgeTo.push(unchecked(edgeTo.a[stand]));
  edgePiece.push(unchecked(edgePiece.a[e]));
  edgeShape.push(shape);
  edgeStand.push(stand);
  edgeRange.push(0);
  edgeRange.push(0);
  edgeHidden.push(hidden);
  edgeTwin.push(unchecked(edgeTwin.a[stand]));
  unchecked((edgeTwin.a[stand] = id));
}
