import {
  cutAt,
  cutPiece,
  cutVertex,
  findCrossings,
  pieceFrom,
  pieceTo,
  treeBoxes,
  treeLeaves,
} from './crossings.as';
import { at, solve, solveBetween } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { buildPieces, piecePoints, pieceSegment } from './segments.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * The plane as the outlines divide it: edges between the vertices, half-edges around them in order of their
 * angle, and faces. Half-edge 2e runs along edge e, 2e + 1 runs back; a half-edge has its face on its left, the
 * side of growing angle.
 *
 * Everything after the crossings is found from this order alone. So the borders of whatever set of faces is
 * picked are always closed, however the arithmetic rounds.
 */

export const edgeFrom = new Ints(4096);
export const edgeTo = new Ints(4096);
export const edgePiece = new Ints(4096);
/** The stretch of its piece that an edge covers: from, to. */
export const edgeRange = new Floats(8192);
/** The next edge that lies on this one, or -1. Only the first of such a chain is part of the plane. */
export const edgeTwin = new Ints(4096);
/** 1 for an edge that lies on an earlier one which stands for it; 2 when it runs the other way. */
export const edgeHidden = new Ints(4096);
/** The edge that stands for this one, mostly itself. */
export const edgeStand = new Ints(4096);
const firstEdge = new Ints(2048);

/** The half-edges that leave each vertex, by angle: where a vertex's list starts, and the lists. */
export const spokeStart = new Ints(4096);
export const spokes = new Ints(8192);
const spokePlace = new Ints(8192);

export const faceOf = new Ints(8192);
export let faceCount: i32 = 0;
/** The first half-edge of each border of a face, and the next border of the same face. */
export const borderEdge = new Ints(1024);
export const borderNext = new Ints(1024);
export const faceBorder = new Ints(1024);

/** The face around everything. */
export const OUTSIDE = 0;

/**
 * Builds the plane from the segment table. Points within `nearness` are one; two edges between the same
 * vertices that run within `thickness` of each other are one as well, which takes out the slivers between
 * outlines that were meant to coincide. False when the result can't be drawn on a plane, which means that the
 * arithmetic went wrong somewhere.
 */
export function arrange(nearness: f64, thickness: f64): bool {
  level = nearness;
  buildPieces();
  findCrossings(nearness);
  cutEdges();
  gatherSpokes();
  if (mergeEdges(thickness)) gatherSpokes();
  sortSpokes();
  traceFaces();
  return isPlanar();
}

/** Euler's rule: in every connected part, vertices less edges plus borders are two. */
function isPlanar(): bool {
  let sum: i32 = borderEdge.n - (spokes.n >> 1) - 2 * roots.n;
  for (let v = 0; v < vertexX.n; v++) if (unchecked(spokeStart.a[v]) < unchecked(spokeStart.a[v + 1])) sum++;
  return sum == 0;
}

const cutStart = new Ints(2048);
const cutOrder = new Ints(2048);

/** Makes the edges of every piece, in order along it. */
function cutEdges(): void {
  const pieces = pieceSegment.n;
  const cuts = cutPiece.n;
  edgeFrom.n = 0;
  edgeTo.n = 0;
  edgePiece.n = 0;
  edgeRange.n = 0;
  cutStart.fill(pieces + 1, 0);
  cutOrder.resize(cuts);
  const start = cutStart.a;
  const order = cutOrder.a;
  for (let i = 0; i < cuts; i++) start[unchecked(cutPiece.a[i])]++;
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
  firstEdge.resize(pieces + 1);
  for (let p = 0; p < pieces; p++) {
    unchecked((firstEdge.a[p] = edgeFrom.n));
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
    let from = unchecked(pieceFrom.a[p]);
    let a: f64 = 0;
    for (let i = first; i <= end; i++) {
      const last = i == end;
      const to = last ? unchecked(pieceTo.a[p]) : unchecked(cutVertex.a[order[i]]);
      const b: f64 = last ? 1 : unchecked(cutAt.a[order[i]]);
      if (to == from) continue;
      edgeFrom.push(from);
      edgeTo.push(to);
      edgePiece.push(p);
      edgeRange.push(a);
      edgeRange.push(b);
      from = to;
      a = b;
    }
  }
  unchecked((firstEdge.a[pieces] = edgeFrom.n));
  edgeTwin.fill(edgeFrom.n, -1);
  edgeHidden.fill(edgeFrom.n, 0);
  edgeStand.resize(edgeFrom.n);
  for (let e = 0; e < edgeFrom.n; e++) unchecked((edgeStand.a[e] = e));
}

export function originOf(half: i32): i32 {
  return half & 1 ? unchecked(edgeTo.a[half >> 1]) : unchecked(edgeFrom.a[half >> 1]);
}

/** Lists the half-edges that leave each vertex. */
function gatherSpokes(): void {
  const vertices = vertexX.n;
  const edges = edgeFrom.n;
  spokeStart.fill(vertices + 1, 0);
  const start = spokeStart.a;
  let total: i32 = 0;
  for (let e = 0; e < edges; e++) {
    if (unchecked(edgeHidden.a[e])) continue;
    start[unchecked(edgeFrom.a[e])]++;
    start[unchecked(edgeTo.a[e])]++;
    total += 2;
  }
  for (let v = 0, sum = 0; v <= vertices; v++) {
    sum += unchecked(start[v]);
    unchecked((start[v] = sum));
  }
  spokes.resize(total);
  for (let h = edges * 2 - 1; h >= 0; h--) {
    if (unchecked(edgeHidden.a[h >> 1])) continue;
    const v = originOf(h);
    const k = unchecked(start[v]) - 1;
    unchecked((start[v] = k));
    unchecked((spokes.a[k] = h));
  }
}

const lastTo = new Ints(2048);
const sameEnds = new Ints(2048);

/** Lets one edge stand for all that run along it between the same vertices; true when there were any. */
function mergeEdges(thickness: f64): bool {
  const vertices = vertexX.n;
  lastTo.fill(vertices, -1);
  sameEnds.resize(edgeFrom.n);
  let merged = false;
  for (let v = 0; v < vertices; v++) {
    const first = unchecked(spokeStart.a[v]);
    const end = unchecked(spokeStart.a[v + 1]);
    if (end - first < 2) continue;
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

// Two edges that leave a vertex into the same quarter are compared where both have come equally far along its
// diagonal, in which x and y grow or fall together (1) or against each other (-1).

let diagonal: f64 = 1;
let pointX: f64 = 0;
let pointY: f64 = 0;

/** Sets the place where an edge has come as far as u along the diagonal. */
function findPlace(edge: i32, u: f64): void {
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
  const t = solveBetween(x0 + d * y0, x1 + d * y1, x2 + d * y2, x3 + d * y3, u, from, to);
  pointX = at(x0, x1, x2, x3, t);
  pointY = at(y0, y1, y2, y3, t);
}

/** Whether two edges between the same vertices stay within this distance of each other. */
function alongside(e: i32, other: i32, thickness: f64): bool {
  const v = unchecked(edgeFrom.a[e]);
  const w = unchecked(edgeTo.a[e]);
  const dx = unchecked(vertexX.a[w]) - unchecked(vertexX.a[v]);
  const dy = unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]);
  diagonal = dx * dy < 0 ? -1 : 1;
  const u0 = unchecked(vertexX.a[v]) + diagonal * unchecked(vertexY.a[v]);
  const du = dx + diagonal * dy;
  // An edge much shorter than the allowed distance keeps its shape: only what runs along it goes.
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

/** The quarter of the plane that a half-edge runs into, from 0 in order of angle. */
function quarterOf(half: i32): i32 {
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

/** Puts the half-edges around each vertex in order of their angle; two are in order as they are. */
function sortSpokes(): void {
  const vertices = vertexX.n;
  spokePlace.resize(edgeFrom.n * 2);
  for (let v = 0; v < vertices; v++) {
    const first = unchecked(spokeStart.a[v]);
    const end = unchecked(spokeStart.a[v + 1]);
    if (end - first > 2) sortAt(v);
    else for (let i = first; i < end; i++) unchecked((spokePlace.a[spokes.a[i]] = i));
  }
}

function sortAt(v: i32): void {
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
 * Whether half-edge g leaves at a larger angle than h, both into the same quarter. They don't cross, so any
 * distance from the vertex gives the answer; it is taken where they are farthest apart.
 */
function wider(g: i32, h: i32, quarter: i32): bool {
  const v = originOf(g);
  const x0 = unchecked(vertexX.a[v]);
  const y0 = unchecked(vertexY.a[v]);
  diagonal = quarter & 1 ? -1 : 1;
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

/** The half-edge that follows along the border of the face on the left. */
export function follow(half: i32): i32 {
  const back = half ^ 1;
  const v = originOf(back);
  const first = unchecked(spokeStart.a[v]);
  const k = unchecked(spokePlace.a[back]);
  return unchecked(spokes.a[k == first ? spokeStart.a[v + 1] - 1 : k - 1]);
}

const border = new Ints(8192);
const components = new Ints(2048);
const leftmost = new Ints(2048);
const roots = new Ints(256);

function rootOf(v: i32): i32 {
  const c = components.a;
  while (unchecked(c[v]) != v) {
    unchecked((c[v] = c[c[v]]));
    v = unchecked(c[v]);
  }
  return v;
}

/** Walks every border once and gives each part of the drawing its place among the faces of the others. */
function traceFaces(): void {
  const halves = edgeFrom.n * 2;
  const vertices = vertexX.n;
  border.fill(halves, -1);
  borderEdge.n = 0;
  for (let i = 0; i < spokes.n; i++) {
    const start = unchecked(spokes.a[i]);
    if (unchecked(border.a[start]) >= 0) continue;
    const id = borderEdge.n;
    borderEdge.push(start);
    let h = start;
    do {
      unchecked((border.a[h] = id));
      h = follow(h);
    } while (h != start);
  }

  components.resize(vertices);
  for (let v = 0; v < vertices; v++) unchecked((components.a[v] = v));
  for (let e = 0; e < edgeFrom.n; e++) {
    if (unchecked(edgeHidden.a[e])) continue;
    const a = rootOf(unchecked(edgeFrom.a[e]));
    const b = rootOf(unchecked(edgeTo.a[e]));
    if (a != b) unchecked((components.a[max(a, b)] = min(a, b)));
  }
  leftmost.fill(vertices, -1);
  roots.n = 0;
  for (let v = 0; v < vertices; v++) {
    if (unchecked(spokeStart.a[v]) == unchecked(spokeStart.a[v + 1])) continue;
    const root = rootOf(v);
    const best = unchecked(leftmost.a[root]);
    if (best < 0) roots.push(root);
    if (best < 0 || unchecked(vertexX.a[v]) < unchecked(vertexX.a[best])) unchecked((leftmost.a[root] = v));
  }

  // Each border is a face of its own, but the outer border of a part belongs to the face around that part.
  const borders = borderEdge.n;
  borderFace.fill(borders, -1);
  faceCount = 1;
  for (let i = 0; i < roots.n; i++) {
    const v = unchecked(leftmost.a[roots.a[i]]);
    unchecked((borderFace.a[outerBorder(v)] = -2 - v));
  }
  for (let b = 0; b < borders; b++) {
    if (unchecked(borderFace.a[b]) == -1) unchecked((borderFace.a[b] = faceCount++));
  }
  for (let i = 0; i < roots.n; i++) {
    placeOuter(outerBorder(unchecked(leftmost.a[roots.a[i]])));
  }
  faceBorder.fill(faceCount, -1);
  borderNext.resize(borders);
  for (let b = borders - 1; b >= 0; b--) {
    const f = unchecked(borderFace.a[b]);
    unchecked((borderNext.a[b] = faceBorder.a[f]));
    unchecked((faceBorder.a[f] = b));
  }
  faceOf.resize(halves);
  for (let h = 0; h < halves; h++) {
    const b = unchecked(border.a[h]);
    unchecked((faceOf.a[h] = b < 0 ? -1 : borderFace.a[b]));
  }
}

const borderFace = new Ints(1024);
const waiting = new Ints(64);

/** The border that runs around the outside of the part of which v is the leftmost vertex. */
function outerBorder(v: i32): i32 {
  sortAt(v);
  const first = unchecked(spokeStart.a[v]);
  const end = unchecked(spokeStart.a[v + 1]);
  let h = unchecked(spokes.a[end - 1]);
  for (let i = first; i < end; i++) {
    if (quarterOf(unchecked(spokes.a[i])) <= 1) h = unchecked(spokes.a[i]);
  }
  return unchecked(border.a[h]);
}

/** Finds the face around an outer border, and before that those around the parts that stand in the way. */
function placeOuter(outer: i32): void {
  waiting.n = 0;
  let b = outer;
  while (unchecked(borderFace.a[b]) < 0) {
    waiting.push(b);
    const h = firstToTheLeft(-2 - unchecked(borderFace.a[b]));
    if (h < 0) {
      resolve(OUTSIDE);
      return;
    }
    b = unchecked(border.a[h]);
  }
  resolve(unchecked(borderFace.a[b]));
}

function resolve(face: i32): void {
  for (let i = 0; i < waiting.n; i++) unchecked((borderFace.a[waiting.a[i]] = face));
}

const nodeStack = new Ints(64);

/** The height at which a line of sight meets a vertex: its own for all that lie as good as on it. */
function levelOf(v: i32, y0: f64): f64 {
  const y = unchecked(vertexY.a[v]);
  return abs(y - y0) <= level ? y0 : y;
}

let level: f64 = 0;

/**
 * The half-edge whose face is seen from a vertex that looks left past all else, or -1. The line of sight runs
 * a hair above the vertex, so that it never meets another one.
 */
function firstToTheLeft(v: i32): i32 {
  const x0 = unchecked(vertexX.a[v]);
  const y0 = unchecked(vertexY.a[v]);
  const own = rootOf(v);
  let best: i32 = -1;
  let bestX: f64 = -Infinity;
  nodeStack.n = 0;
  nodeStack.push(1);
  while (nodeStack.n > 0) {
    const node = unchecked(nodeStack.a[--nodeStack.n]);
    const k = node << 2;
    const boxes = treeBoxes.a;
    if (unchecked(boxes[k]) > x0 || unchecked(boxes[k + 2]) < bestX) continue;
    if (unchecked(boxes[k + 1]) > y0 || unchecked(boxes[k + 3]) < y0) continue;
    if (node < treeLeaves) {
      nodeStack.push(node << 1);
      nodeStack.push((node << 1) + 1);
      continue;
    }
    const firstPiece = (node - treeLeaves) << 2;
    const endPiece = min(firstPiece + 4, pieceSegment.n);
    if (firstPiece >= endPiece) continue;
    const endEdge = unchecked(firstEdge.a[endPiece]);
    for (let e = unchecked(firstEdge.a[firstPiece]); e < endEdge; e++) {
      if (unchecked(edgeHidden.a[e])) continue;
      const from = unchecked(edgeFrom.a[e]);
      const to = unchecked(edgeTo.a[e]);
      const ya = levelOf(from, y0);
      const yb = levelOf(to, y0);
      if (ya <= y0 == yb <= y0) continue;
      if (rootOf(from) == own) continue;
      const x = crossingX(e, y0);
      if (x >= x0 || x < bestX) continue;
      // Downwards along the edge, the face on the side of growing x lies on the left.
      const h = ya > yb ? e << 1 : (e << 1) + 1;
      if (x == bestX && best >= 0) {
        sortAt(originOf(h ^ 1));
        if (unchecked(spokePlace.a[h ^ 1]) > unchecked(spokePlace.a[best ^ 1])) continue;
      }
      bestX = x;
      best = h;
    }
  }
  return best;
}

function crossingX(e: i32, y: f64): f64 {
  const from = unchecked(edgeFrom.a[e]);
  const to = unchecked(edgeTo.a[e]);
  if (levelOf(from, y) == y) return unchecked(vertexX.a[from]);
  if (levelOf(to, y) == y) return unchecked(vertexX.a[to]);
  const p = piecePoints.a;
  const o = unchecked(edgePiece.a[e]) << 3;
  const t = solve(unchecked(p[o + 1]), unchecked(p[o + 3]), unchecked(p[o + 5]), unchecked(p[o + 7]), y);
  return at(unchecked(p[o]), unchecked(p[o + 2]), unchecked(p[o + 4]), unchecked(p[o + 6]), t);
}
