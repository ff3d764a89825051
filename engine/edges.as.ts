import { cutAt, cutPiece, cutVertex, pieceFrom, pieceTo } from './cuts.as';
import { at, solveBetween } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { piecePoints, pieceSegment, segLine, segShape } from './segments.as';
import { vertexX, vertexY } from './vertices.as';

/** The edges between the vertices. Half-edge 2e runs along edge e, and 2e + 1 runs back. */

export const edgeFrom = new Ints(4096);
export const edgeTo = new Ints(4096);
export const edgePiece = new Ints(4096);
export const edgeShape = new Ints(4096);
/** The parameter range of the piece that an edge covers: from, to. */
export const edgeRange = new Floats(8192);
/** The next edge that coincides with this one, or -1. Only the first one in a chain is part of the plane. */
export const edgeTwin = new Ints(4096);
/** 1 for an edge that a coinciding earlier one represents, and 2 if they run in opposite directions. */
export const edgeHidden = new Ints(4096);
/** The edge that represents this one, usually itself. */
export const edgeStand = new Ints(4096);
/** The number of edges that are parts of pieces. All later ones only refer to others. */
export let realEdges: i32 = 0;
/** The first edge of each piece. The others follow it. */
export const firstEdge = new Ints(2048);

/** The half-edges that leave each vertex: the start of each vertex's list, and the lists. */
export const spokeStart = new Ints(4096);
export const spokes = new Ints(8192);

/**
 * Creates the edges. Merges edges between the same vertices that run within `thickness` of each other, which
 * removes the slivers between outlines that should coincide.
 */
export function makeEdges(thickness: f64): void {
  cutPieces();
  gatherSpokes();
  if (mergeEdges(thickness)) gatherSpokes();
}

export function originOf(half: i32): i32 {
  return half & 1 ? unchecked(edgeTo.a[half >> 1]) : unchecked(edgeFrom.a[half >> 1]);
}

const cutStart = new Ints(2048);
const cutOrder = new Ints(2048);

/** Sorts the cuts of every piece by their position on it. */
function sortCuts(): void {
  const pieces = pieceSegment.n;
  const cuts = cutPiece.n;
  cutStart.fill(pieces + 1, 0);
  cutOrder.resize(cuts);
  const start = cutStart.a;
  const order = cutOrder.a;
  for (let i = 0; i < cuts; i++) unchecked(start[cutPiece.a[i]]++);
  for (let p = 0, sum = 0; p <= pieces; p++) {
    sum += unchecked(start[p]);
    unchecked((start[p] = sum));
  }
  for (let i = cuts - 1; i >= 0; i--) {
    const p = unchecked(cutPiece.a[i]);
    const k = unchecked(start[p]) - 1;
    unchecked((start[p] = k));
    unchecked((order[k] = i));
  }
  for (let p = 0; p < pieces; p++) {
    const first = unchecked(start[p]);
    const end = unchecked(start[p + 1]);
    for (let i = first + 1; i < end; i++) {
      const c = unchecked(order[i]);
      const t = unchecked(cutAt.a[c]);
      let k = i - 1;
      while (k >= first && unchecked(cutAt.a[order[k]]) > t) {
        unchecked((order[k + 1] = order[k]));
        k--;
      }
      unchecked((order[k + 1] = c));
    }
  }
}

function cutPieces(): void {
  sortCuts();
  const pieces = pieceSegment.n;
  const most = pieces + cutPiece.n;
  edgeFrom.resize(most);
  edgeTo.resize(most);
  edgePiece.resize(most);
  edgeShape.resize(most);
  edgeStand.resize(most);
  edgeRange.resize(most * 2);
  firstEdge.resize(pieces + 1);
  const froms = edgeFrom.a;
  const tos = edgeTo.a;
  const range = edgeRange.a;
  let e: i32 = 0;
  for (let p = 0; p < pieces; p++) {
    unchecked((firstEdge.a[p] = e));
    const end = unchecked(cutStart.a[p + 1]);
    const shape = unchecked(segShape.a[pieceSegment.a[p]]);
    let from = unchecked(pieceFrom.a[p]);
    let a: f64 = 0;
    for (let i = unchecked(cutStart.a[p]); i <= end; i++) {
      const last = i == end;
      const cut = last ? 0 : unchecked(cutOrder.a[i]);
      const to = last ? unchecked(pieceTo.a[p]) : unchecked(cutVertex.a[cut]);
      if (to == from) continue;
      const b: f64 = last ? 1 : unchecked(cutAt.a[cut]);
      unchecked((froms[e] = from));
      unchecked((tos[e] = to));
      unchecked((edgePiece.a[e] = p));
      unchecked((edgeShape.a[e] = shape));
      unchecked((edgeStand.a[e] = e));
      unchecked((range[e * 2] = a));
      unchecked((range[e * 2 + 1] = b));
      e++;
      from = to;
      a = b;
    }
  }
  unchecked((firstEdge.a[pieces] = e));
  edgeFrom.n = e;
  realEdges = e;
  edgeTwin.fill(e, -1);
  edgeHidden.fill(e, 0);
}

/** Lists the half-edges that leave each vertex. */
export function gatherSpokes(): void {
  const vertices = vertexX.n;
  const edges = edgeFrom.n;
  spokeStart.fill(vertices + 1, 0);
  const start = spokeStart.a;
  const hidden = edgeHidden.a;
  let total: i32 = 0;
  for (let e = 0; e < edges; e++) {
    if (unchecked(hidden[e])) continue;
    unchecked(start[edgeFrom.a[e]]++);
    unchecked(start[edgeTo.a[e]]++);
    total += 2;
  }
  for (let v = 0, sum = 0; v <= vertices; v++) {
    sum += unchecked(start[v]);
    unchecked((start[v] = sum));
  }
  spokes.resize(total);
  const list = spokes.a;
  for (let e = edges - 1; e >= 0; e--) {
    if (unchecked(hidden[e])) continue;
    const v = unchecked(edgeTo.a[e]);
    const w = unchecked(edgeFrom.a[e]);
    unchecked((list[--start[v]] = e * 2 + 1));
    unchecked((list[--start[w]] = e * 2));
  }
}

const lastTo = new Ints(2048);
const sameEnds = new Ints(2048);

/** Merges edges that run along each other between the same vertices. Returns whether there were any. */
function mergeEdges(thickness: f64): bool {
  const vertices = vertexX.n;
  lastTo.fill(vertices, -1);
  sameEnds.resize(edgeFrom.n);
  let merged = false;
  for (let v = 0; v < vertices; v++) {
    const first = unchecked(spokeStart.a[v]);
    const end = unchecked(spokeStart.a[v + 1]);
    if (end - first < 2) continue;
    if (
      end - first == 2 &&
      originOf(unchecked(spokes.a[first]) ^ 1) != originOf(unchecked(spokes.a[first + 1]) ^ 1)
    ) {
      continue;
    }
    for (let i = first; i < end; i++) {
      const h = unchecked(spokes.a[i]);
      const to = originOf(h ^ 1);
      if (to < v) continue;
      const e = h >> 1;
      let other = unchecked(lastTo.a[to]);
      while (other >= 0 && !alongside(other, e, thickness)) other = unchecked(sameEnds.a[other]);
      if (other < 0) {
        unchecked((sameEnds.a[e] = lastTo.a[to]));
        unchecked((lastTo.a[to] = e));
        continue;
      }
      unchecked((edgeHidden.a[e] = edgeFrom.a[e] == edgeFrom.a[other] ? 1 : 2));
      unchecked((edgeStand.a[e] = other));
      unchecked((edgeTwin.a[e] = edgeTwin.a[other]));
      unchecked((edgeTwin.a[other] = e));
      merged = true;
    }
    for (let i = first; i < end; i++) unchecked((lastTo.a[originOf(spokes.a[i] ^ 1)] = -1));
  }
  return merged;
}

/** Whether two edges between the same vertices stay within a distance of each other. */
function alongside(e: i32, other: i32, thickness: f64): bool {
  if (isStraight(e) && isStraight(other)) return true;
  const v = unchecked(edgeFrom.a[e]);
  const w = unchecked(edgeTo.a[e]);
  const dx = unchecked(vertexX.a[w]) - unchecked(vertexX.a[v]);
  const dy = unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]);
  diagonal = dx * dy < 0 ? -1 : 1;
  const u0 = unchecked(vertexX.a[v]) + diagonal * unchecked(vertexY.a[v]);
  const du = dx + diagonal * dy;
  // Very short edges have a lower limit, so that they keep their shape.
  const allowed = min(thickness, (abs(dx) + abs(dy)) * 0.02);
  for (let k = 1; k <= 3; k++) {
    findPlace(e, u0 + du * 0.25 * k);
    const x = pointX;
    const y = pointY;
    findPlace(other, u0 + du * 0.25 * k);
    if (abs(pointX - x) + abs(pointY - y) > allowed * 1.5) return false;
  }
  return true;
}

function isStraight(edge: i32): bool {
  return unchecked(segLine.a[pieceSegment.a[edgePiece.a[edge]]]) != 0;
}

// Two edges that leave a vertex into the same quadrant are compared at equal distances along its diagonal. On
// the diagonal, x and y increase together (1) or in opposite directions (-1).

let diagonal: f64 = 1;

export function setDiagonal(way: f64): void {
  diagonal = way;
}

export let pointX: f64 = 0;
export let pointY: f64 = 0;

/** Finds the point where an edge reaches u along the diagonal. */
export function findPlace(edge: i32, u: f64): void {
  const p = piecePoints.a;
  const o = unchecked(edgePiece.a[edge]) << 3;
  const x0 = unchecked(p[o]);
  const y0 = unchecked(p[o + 1]);
  const x1 = unchecked(p[o + 2]);
  const y1 = unchecked(p[o + 3]);
  const x2 = unchecked(p[o + 4]);
  const y2 = unchecked(p[o + 5]);
  const x3 = unchecked(p[o + 6]);
  const y3 = unchecked(p[o + 7]);
  const d = diagonal;
  const from = unchecked(edgeRange.a[edge * 2]);
  const to = unchecked(edgeRange.a[edge * 2 + 1]);
  if (isStraight(edge)) {
    const along = (u - x0 - d * y0) / (x3 - x0 + d * (y3 - y0));
    const t = !(along > from) ? from : along > to ? to : along;
    pointX = x0 + t * (x3 - x0);
    pointY = y0 + t * (y3 - y0);
    return;
  }
  const t = solveBetween(x0 + d * y0, x1 + d * y1, x2 + d * y2, x3 + d * y3, u, from, to);
  pointX = at(x0, x1, x2, x3, t);
  pointY = at(y0, y1, y2, y3, t);
}
