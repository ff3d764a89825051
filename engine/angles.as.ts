import { findPlace, originOf, pointX, pointY, setDiagonal, spokes, spokeStart, edgeFrom } from './edges.as';
import { Ints } from './growable.as';
import { vertexX, vertexY } from './vertices.as';

/** Sorts the half-edges around each vertex by the angle at which they leave it. */

/** The position of each half-edge in the list of its vertex. */
export const spokePlace = new Ints(8192);

/** Returns the quadrant into which a half-edge leaves, from 0, in order of angle. */
export function quarterOf(half: i32): i32 {
  const v = originOf(half);
  const w = originOf(half ^ 1);
  const dx = unchecked(vertexX.a[w]) - unchecked(vertexX.a[v]);
  const dy = unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]);
  if (dx > 0 && dy >= 0) return 0;
  if (dx <= 0 && dy > 0) return 1;
  if (dx < 0) return 2;
  return 3;
}

const quarters = new Ints(64);

/** Sorts the half-edges around each vertex by angle. Two are always in order. */
export function sortSpokes(): void {
  const vertices = vertexX.n;
  spokePlace.resize(edgeFrom.n * 2);
  for (let v = 0; v < vertices; v++) {
    const first = unchecked(spokeStart.a[v]);
    const end = unchecked(spokeStart.a[v + 1]);
    if (end - first > 2) sortAt(v);
    else for (let i = first; i < end; i++) unchecked((spokePlace.a[spokes.a[i]] = i));
  }
}

export function sortAt(v: i32): void {
  const s = spokes.a;
  const first = unchecked(spokeStart.a[v]);
  const end = unchecked(spokeStart.a[v + 1]);
  quarters.resize(end - first);
  const q = quarters.a;
  for (let i = first; i < end; i++) {
    const h = unchecked(s[i]);
    const quarter = quarterOf(h);
    let k = i - 1;
    while (k >= first) {
      const other = unchecked(q[k - first]);
      if (other < quarter || (other == quarter && !wider(unchecked(s[k]), h, quarter))) break;
      unchecked((s[k + 1] = s[k]));
      unchecked((q[k + 1 - first] = other));
      k--;
    }
    unchecked((s[k + 1] = h));
    unchecked((q[k + 1 - first] = quarter));
  }
  for (let i = first; i < end; i++) unchecked((spokePlace.a[s[i]] = i));
}

/**
 * Whether half-edge g leaves at a larger angle than h. Both must leave into the same quadrant. They don't
 * cross, so any distance from the vertex gives the answer; this uses the one where they are farthest apart.
 */
function wider(g: i32, h: i32, quarter: i32): bool {
  const v = originOf(g);
  const x0 = unchecked(vertexX.a[v]);
  const y0 = unchecked(vertexY.a[v]);
  const diagonal: f64 = quarter & 1 ? -1 : 1;
  setDiagonal(diagonal);
  const u0 = x0 + diagonal * y0;
  const a = originOf(g ^ 1);
  const b = originOf(h ^ 1);
  const ua = unchecked(vertexX.a[a]) + diagonal * unchecked(vertexY.a[a]) - u0;
  const ub = unchecked(vertexX.a[b]) + diagonal * unchecked(vertexY.a[b]) - u0;
  const shared = abs(ua) < abs(ub) ? ua : ub;
  let most: f64 = -1;
  let turn: f64 = 0;
  for (let k = 4; k >= 1; k--) {
    const u = u0 + shared * 0.25 * k;
    findPlace(g >> 1, u);
    const x = pointX - x0;
    const y = pointY - y0;
    findPlace(h >> 1, u);
    const gap = abs(pointX - x0 - x) + abs(pointY - y0 - y);
    if (gap <= most) continue;
    most = gap;
    turn = (pointX - x0) * y - (pointY - y0) * x;
    if (gap > abs(shared) * 0.01) break;
  }
  return turn > 0;
}

/** Returns the next half-edge along the border of the face on the left. */
export function follow(half: i32): i32 {
  const back = half ^ 1;
  const v = originOf(back);
  const first = unchecked(spokeStart.a[v]);
  const k = unchecked(spokePlace.a[back]);
  return unchecked(spokes.a[k == first ? spokeStart.a[v + 1] - 1 : k - 1]);
}
