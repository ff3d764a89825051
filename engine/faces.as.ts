import { follow, quarterOf, sortAt } from './angles.as';
import { blossom, sweepArea } from './cubic.as';
import { near } from './cuts.as';
import {
  edgeFrom,
  edgeHidden,
  edgePiece,
  edgeRange,
  edgeTo,
  originOf,
  spokeStart,
  spokes,
} from './edges.as';
import { Ints } from './growable.as';
import { piecePoints, pieceSegment, segLine } from './segments.as';
import { firstToTheLeft } from './sight.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Finds the faces between the edges. A half-edge has its face on its left, which is the side of increasing
 * angles. The half-edges around a face form its borders: one outside, and one for each part of the drawing
 * inside the face.
 */

export const faceOf = new Ints(8192);
export let faceCount: i32 = 0;

/** The face around everything. */
export const OUTSIDE = 0;

/** The border to which each half-edge belongs. */
const border = new Ints(8192);
const borderLeftmost = new Ints(1024);
/** A half-edge on each border. */
const borderStart = new Ints(1024);
const borderFace = new Ints(1024);
/**
 * The connected parts of the drawing. Each border refers to another one of the same part, and finally to the
 * one that represents the part.
 */
const borderPart = new Ints(1024);
const parts = new Ints(256);
const partLeftmost = new Ints(1024);
/** The border around the outside of each part. */
const partOuter = new Ints(256);

/** Finds the faces. Returns false if they can't belong to a drawing on a plane because of rounding errors. */
export function traceFaces(): bool {
  walkBorders();
  findParts();
  // Each border is a separate face, except that a part's outer border belongs to the face around the part.
  const borders = borderLeftmost.n;
  borderFace.fill(borders, -1);
  partOuter.resize(parts.n);
  for (let i = 0; i < parts.n; i++) {
    const v = unchecked(partLeftmost.a[parts.a[i]]);
    const outer = outerBorder(v);
    unchecked((partOuter.a[i] = outer));
    unchecked((borderFace.a[outer] = -2 - v));
  }
  faceCount = 1;
  for (let b = 0; b < borders; b++) {
    if (unchecked(borderFace.a[b]) == -1) unchecked((borderFace.a[b] = faceCount++));
  }
  if (parts.n == 1) unchecked((borderFace.a[partOuter.a[0]] = OUTSIDE));
  else for (let i = 0; i < parts.n; i++) placeOuter(unchecked(partOuter.a[i]));
  const halves = edgeFrom.n * 2;
  faceOf.resize(halves);
  for (let h = 0; h < halves; h++) {
    if (!unchecked(edgeHidden.a[h >> 1])) unchecked((faceOf.a[h] = borderFace.a[border.a[h]]));
  }
  return isPlanar();
}

function walkBorders(): void {
  const halves = edgeFrom.n * 2;
  border.fill(halves, -1);
  borderLeftmost.n = 0;
  borderStart.n = 0;
  const b = border.a;
  for (let start = 0; start < halves; start++) {
    if (unchecked(b[start]) >= 0 || unchecked(edgeHidden.a[start >> 1])) continue;
    const id = borderLeftmost.n;
    let left: i32 = -1;
    let x: f64 = Infinity;
    let h = start;
    do {
      unchecked((b[h] = id));
      const v = originOf(h);
      const vx = unchecked(vertexX.a[v]);
      if (vx < x) {
        x = vx;
        left = v;
      }
      h = follow(h);
    } while (h != start);
    borderLeftmost.push(left);
    borderStart.push(start);
  }
}

function partOf(b: i32): i32 {
  const p = borderPart.a;
  while (unchecked(p[b]) != b) {
    unchecked((p[b] = p[p[b]]));
    b = unchecked(p[b]);
  }
  return b;
}

/** Joins borders that share an edge into parts, and finds the leftmost vertex of each part. */
function findParts(): void {
  const borders = borderLeftmost.n;
  borderPart.resize(borders);
  for (let b = 0; b < borders; b++) unchecked((borderPart.a[b] = b));
  for (let e = 0; e < edgeFrom.n; e++) {
    const left = unchecked(border.a[e * 2]);
    const right = unchecked(border.a[e * 2 + 1]);
    if (left == right) continue;
    const a = partOf(left);
    const b = partOf(right);
    if (a != b) unchecked((borderPart.a[max(a, b)] = min(a, b)));
  }
  parts.n = 0;
  partLeftmost.fill(borders, -1);
  for (let b = 0; b < borders; b++) {
    const part = partOf(b);
    const v = unchecked(borderLeftmost.a[b]);
    const best = unchecked(partLeftmost.a[part]);
    if (best < 0) parts.push(part);
    if (best < 0 || unchecked(vertexX.a[v]) < unchecked(vertexX.a[best]))
      unchecked((partLeftmost.a[part] = v));
  }
}

/** Checks Euler's formula: in every connected part, vertices minus edges plus borders equals two. */
function isPlanar(): bool {
  let sum: i32 = borderLeftmost.n - (spokes.n >> 1) - 2 * parts.n;
  for (let v = 0; v < vertexX.n; v++) if (unchecked(spokeStart.a[v]) < unchecked(spokeStart.a[v + 1])) sum++;
  return sum == 0;
}

/** Returns the outer border of the part whose leftmost vertex is v. */
function outerBorder(v: i32): i32 {
  sortAt(v);
  const first = unchecked(spokeStart.a[v]);
  const end = unchecked(spokeStart.a[v + 1]);
  let h = unchecked(spokes.a[end - 1]);
  for (let i = first; i < end; i++) {
    if (quarterOf(unchecked(spokes.a[i])) <= 1) h = unchecked(spokes.a[i]);
  }
  // Two edges can leave the vertex at almost the same angle, so that their order is unreliable. Then the
  // areas decide: only the outer border has the opposite orientation.
  const isClear =
    end - first == 2 && quarterOf(unchecked(spokes.a[first])) != quarterOf(unchecked(spokes.a[first + 1]));
  if (isClear || areaAlong(h) < -4 * near * extent) return unchecked(border.a[h]);
  let outer = unchecked(border.a[h]);
  let least: f64 = 0;
  const part = partOf(outer);
  for (let b = 0; b < borderLeftmost.n; b++) {
    if (partOf(b) != part) continue;
    const area = areaAlong(unchecked(borderStart.a[b]));
    if (area > least) continue;
    least = area;
    outer = b;
  }
  return outer;
}

/** How far the last measured border extends from its start. */
let extent: f64 = 0;

/** Returns the signed area inside the border of a half-edge. */
function areaAlong(start: i32): f64 {
  const v = originOf(start);
  const x = unchecked(vertexX.a[v]);
  const y = unchecked(vertexY.a[v]);
  let sum: f64 = 0;
  let h = start;
  extent = 0;
  do {
    const area = edgeArea(h >> 1, x, y);
    sum += h & 1 ? -area : area;
    const w = originOf(h);
    extent = max(extent, abs(unchecked(vertexX.a[w]) - x) + abs(unchecked(vertexY.a[w]) - y));
    h = follow(h);
  } while (h != start);
  return sum;
}

/** Returns the signed area between an edge and a point. */
export function edgeArea(e: i32, x: f64, y: f64): f64 {
  const p = piecePoints.a;
  const o = unchecked(edgePiece.a[e]) << 3;
  const a = unchecked(edgeRange.a[e * 2]);
  const b = unchecked(edgeRange.a[e * 2 + 1]);
  const v = unchecked(edgeFrom.a[e]);
  const w = unchecked(edgeTo.a[e]);
  const x0 = unchecked(vertexX.a[v]) - x;
  const y0 = unchecked(vertexY.a[v]) - y;
  const x3 = unchecked(vertexX.a[w]) - x;
  const y3 = unchecked(vertexY.a[w]) - y;
  if (unchecked(segLine.a[pieceSegment.a[edgePiece.a[e]]])) return (x0 * y3 - y0 * x3) / 2;
  const px0 = unchecked(p[o]);
  const py0 = unchecked(p[o + 1]);
  const px1 = unchecked(p[o + 2]);
  const py1 = unchecked(p[o + 3]);
  const px2 = unchecked(p[o + 4]);
  const py2 = unchecked(p[o + 5]);
  const px3 = unchecked(p[o + 6]);
  const py3 = unchecked(p[o + 7]);
  return sweepArea(
    x0,
    y0,
    blossom(px0, px1, px2, px3, a, a, b) - x,
    blossom(py0, py1, py2, py3, a, a, b) - y,
    blossom(px0, px1, px2, px3, a, b, b) - x,
    blossom(py0, py1, py2, py3, a, b, b) - y,
    x3,
    y3,
  );
}

const waiting = new Ints(64);

/** Finds the face around an outer border, after those of any parts in between. */
function placeOuter(outer: i32): void {
  waiting.n = 0;
  let b = outer;
  while (unchecked(borderFace.a[b]) < 0) {
    waiting.push(b);
    own = partOf(b);
    const h = firstToTheLeft(-2 - unchecked(borderFace.a[b]), isElsewhere);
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

/** The part whose surrounding face is being searched. */
let own: i32 = -1;

function isElsewhere(edge: i32): bool {
  return partOf(unchecked(border.a[edge * 2])) != own;
}
