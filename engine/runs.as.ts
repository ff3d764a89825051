import { edgeFrom, edgePiece, edgeRange, edgeTo, originOf } from './edges.as';
import { Floats, Ints } from './growable.as';
import { hasShared, sharedPlace } from './joints.as';
import { pieceRange, pieceSegment } from './segments.as';

/** Joins successive edges along one segment into a single stretch: a run. */

/** For each run: its segment, its parameter range, and the vertex where it starts. */
export const runSegment = new Ints(1024);
export const runFrom = new Floats(1024);
export const runTo = new Floats(1024);
export const runVertex = new Ints(1024);
/** The first run of each loop or open chain. */
export const loopStart = new Ints(64);

export function clearRuns(): void {
  runSegment.n = 0;
  runFrom.n = 0;
  runTo.n = 0;
  runVertex.n = 0;
  loopStart.n = 0;
}

export function reserveRuns(count: i32): void {
  runSegment.reserve(count);
  runFrom.reserve(count);
  runTo.reserve(count);
  runVertex.reserve(count);
}

/** Adds a half-edge to the runs that started at `first`. If it continues the last one, it extends that. */
export function addHalf(half: i32, first: i32): void {
  const e = half >> 1;
  if (hasShared && isNothing(e)) return;
  const piece = unchecked(edgePiece.a[e]);
  const r0 = unchecked(pieceRange.a[piece * 2]);
  const r1 = unchecked(pieceRange.a[piece * 2 + 1]);
  const t0 = unchecked(edgeRange.a[e * 2]);
  const t1 = unchecked(edgeRange.a[e * 2 + 1]);
  const a = r0 + (r1 - r0) * t0;
  const b = t1 == 1 ? r1 : r0 + (r1 - r0) * t1;
  runSegment.push(unchecked(pieceSegment.a[piece]));
  runFrom.push(half & 1 ? b : a);
  runTo.push(half & 1 ? a : b);
  runVertex.push(originOf(half));
  const last = runSegment.n - 1;
  if (last > first && continues(last - 1, last)) {
    unchecked((runTo.a[last - 1] = runTo.a[last]));
    dropRun();
  }
}

/** Whether both ends of an edge share a place, so that the edge disappears. */
function isNothing(edge: i32): bool {
  return sharedPlace(unchecked(edgeFrom.a[edge])) == sharedPlace(unchecked(edgeTo.a[edge]));
}

/** Starts a loop or an open chain. Returns the index of its first run. */
export function startRuns(): i32 {
  loopStart.push(runSegment.n);
  return runSegment.n;
}

function continues(i: i32, k: i32): bool {
  if (unchecked(runSegment.a[i]) != unchecked(runSegment.a[k])) return false;
  const end = unchecked(runTo.a[i]);
  const start = unchecked(runFrom.a[k]);
  if (abs(end - start) > 1e-6) return false;
  return unchecked(runFrom.a[i]) < end == start < unchecked(runTo.a[k]);
}

/** Ends the loop whose runs started at `first`. Its last run may continue in the first one. */
export function endLoop(first: i32): void {
  const last = runSegment.n - 1;
  if (last <= first || !continues(last, first)) return;
  unchecked((runFrom.a[first] = runFrom.a[last]));
  unchecked((runVertex.a[first] = runVertex.a[last]));
  dropRun();
}

function dropRun(): void {
  runSegment.n--;
  runFrom.n--;
  runTo.n--;
  runVertex.n--;
}
