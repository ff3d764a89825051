import { follow } from './angles.as';
import { pieceFrom, pieceTo } from './cuts.as';
import {
  edgeFrom,
  edgeHidden,
  edgePiece,
  edgeRange,
  edgeShape,
  edgeTo,
  edgeTwin,
  spokeStart,
  spokes,
} from './edges.as';
import { faceOf } from './faces.as';
import { Ints } from './growable.as';
import { flagsOf, shapeCount, takeShape } from './input.as';
import { solvePlane } from './regions.as';
import { STRING, clearSegments, pieceRange, pieceSegment } from './segments.as';
import { output } from './subpaths.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Writes the plane as the shapes divide it: vertices, edges with the shapes along them, and the faces on both
 * sides. For callers that paint single faces and edges.
 */

/** The number of each vertex and edge in the output, or -1. Successive edges of one segment share one. */
const vertexId = new Ints(1024);
const edgeId = new Ints(1024);
/** 1 for vertices that only split a single segment, where it turns back in x or y. */
const isPassed = new Ints(1024);
/** The shapes along one edge. */
const along = new Ints(16);

/**
 * Writes the number of vertices and their positions, followed by the number of edges. Each edge has both
 * vertices, its segment and the parameter range on it; for each half-edge, the next one around the face, and
 * the face; and the number of shapes along the edge, followed by these.
 */
export function runPlane(tolerance: f64): bool {
  output.n = 0;
  clearSegments();
  for (let s = 0; s < shapeCount; s++) takeShape(s, flagsOf(s) | STRING);
  if (!solvePlane(tolerance, judgeNothing)) return false;
  findPassed();
  writeVertices();
  const edges = edgeFrom.n;
  edgeId.fill(edges, -1);
  let count: i32 = 0;
  for (let e = 0; e < edges; e++) {
    if (!isFirst(e)) continue;
    for (let next = e; next >= 0; next = onward(next)) unchecked((edgeId.a[next] = count));
    count++;
  }
  output.push(count);
  for (let e = 0; e < edges; e++) if (isFirst(e)) writeEdge(e);
  return true;
}

function judgeNothing(_face: i32): void {}

function findPassed(): void {
  isPassed.fill(vertexX.n, 0);
  for (let v = 0; v < vertexX.n; v++) {
    const first = unchecked(spokeStart.a[v]);
    if (unchecked(spokeStart.a[v + 1]) - first != 2) continue;
    const one = unchecked(spokes.a[first]);
    const other = unchecked(spokes.a[first + 1]);
    const isSame = segmentOf(one >> 1) == segmentOf(other >> 1) && (one & 1) != (other & 1);
    unchecked((isPassed.a[v] = isSame ? 1 : 0));
  }
  for (let p = 0; p < pieceSegment.n; p++) {
    if (unchecked(pieceRange.a[p * 2]) == 0) unchecked((isPassed.a[pieceFrom.a[p]] = 0));
    if (unchecked(pieceRange.a[p * 2 + 1]) == 1) unchecked((isPassed.a[pieceTo.a[p]] = 0));
  }
}

function segmentOf(edge: i32): i32 {
  return unchecked(pieceSegment.a[edgePiece.a[edge]]);
}

/** Whether an edge is part of the plane and doesn't continue another one. */
function isFirst(edge: i32): bool {
  return !unchecked(edgeHidden.a[edge]) && !unchecked(isPassed.a[edgeFrom.a[edge]]);
}

/** Returns the edge that continues this one along its segment, or -1. */
function onward(edge: i32): i32 {
  const v = unchecked(edgeTo.a[edge]);
  if (!unchecked(isPassed.a[v])) return -1;
  const first = unchecked(spokeStart.a[v]);
  const one = unchecked(spokes.a[first]) >> 1;
  return one == edge ? unchecked(spokes.a[first + 1]) >> 1 : one;
}

function writeVertices(): void {
  const vertices = vertexX.n;
  vertexId.resize(vertices);
  output.push(0);
  let count: i32 = 0;
  for (let v = 0; v < vertices; v++) {
    const isUsed = unchecked(spokeStart.a[v]) < unchecked(spokeStart.a[v + 1]) && !unchecked(isPassed.a[v]);
    unchecked((vertexId.a[v] = isUsed ? count++ : -1));
    if (!isUsed) continue;
    output.push(unchecked(vertexX.a[v]));
    output.push(unchecked(vertexY.a[v]));
  }
  output.a[0] = count;
}

function writeEdge(first: i32): void {
  let last = first;
  for (let next = first; next >= 0; next = onward(next)) last = next;
  output.push(unchecked(vertexId.a[edgeFrom.a[first]]));
  output.push(unchecked(vertexId.a[edgeTo.a[last]]));
  output.push(segmentOf(first));
  output.push(parameterAt(first, 0));
  output.push(parameterAt(last, 1));
  writeHalf(last * 2);
  writeHalf(first * 2 + 1);
  along.n = 0;
  for (let twin = first; twin >= 0; twin = unchecked(edgeTwin.a[twin])) noteShape(unchecked(edgeShape.a[twin]));
  output.push(along.n);
  for (let i = 0; i < along.n; i++) output.push(unchecked(along.a[i]));
}

/** Returns the parameter on the segment at which an edge starts (0) or ends (1). */
function parameterAt(edge: i32, end: i32): f64 {
  const piece = unchecked(edgePiece.a[edge]);
  const from = unchecked(pieceRange.a[piece * 2]);
  const to = unchecked(pieceRange.a[piece * 2 + 1]);
  const t = unchecked(edgeRange.a[edge * 2 + end]);
  return t == 1 ? to : from + (to - from) * t;
}

function writeHalf(half: i32): void {
  const next = follow(half);
  output.push(unchecked(edgeId.a[next >> 1]) * 2 + (next & 1));
  output.push(unchecked(faceOf.a[half]));
}

/** Adds a shape to the sorted list, unless it is already there. */
function noteShape(shape: i32): void {
  let i = along.n;
  while (i > 0 && unchecked(along.a[i - 1]) >= shape) i--;
  if (i < along.n && unchecked(along.a[i]) == shape) return;
  along.push(shape);
  for (let k = along.n - 1; k > i; k--) unchecked((along.a[k] = along.a[k - 1]));
  unchecked((along.a[i] = shape));
}
