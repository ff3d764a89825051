import { covering, covers } from './cover.as';
import {
  edgeFrom,
  edgeHidden,
  edgeShape,
  edgeStand,
  edgeTo,
  edgeTwin,
  originOf,
  realEdges,
  spokeStart,
  spokes,
} from './edges.as';
import { faceCount, faceOf } from './faces.as';
import { Ints } from './growable.as';
import {
  boxBottom,
  boxLeft,
  boxRight,
  boxTop,
  directionOf,
  flagsOf,
  measure,
  shapeCount,
  takeShape,
  writeUnchanged,
} from './input.as';
import { sharePlaces } from './joints.as';
import { SLICE_EACH, SUBTRACT_EACH } from './operations.as';
import {
  countResult,
  faceClass,
  faceOwner,
  joinClasses,
  joinNeighbours,
  solvePlane,
  startResults,
  thinnest,
  writeResult,
} from './regions.as';
import { addHalf, clearRuns, startRuns } from './runs.as';
import { STRING, clearSegments } from './segments.as';
import { endChain, output, setDirection, writeRuns } from './subpaths.as';
import { vertexX, vertexY } from './vertices.as';

/** Operations in which the last shape cuts each of the others, and the one that outputs separate edges. */

const TARGET = 0;
const CUTTER = 1;

/**
 * Runs one of the three cutting operations. A target that the cutter doesn't change is returned exactly as it
 * was, marked as unchanged.
 */
export function runCutting(op: i32, tolerance: f64): bool {
  startResults();
  const cutter = shapeCount - 1;
  if (cutter < 1) return true;
  measure(cutter);
  const left = boxLeft;
  const top = boxTop;
  const right = boxRight;
  const bottom = boxBottom;
  const cutterFlags = op == SLICE_EACH ? flagsOf(cutter) | STRING : flagsOf(cutter);
  for (let s = 0; s < cutter; s++) {
    measure(s);
    if (!(boxLeft <= right && left <= boxRight && boxTop <= bottom && top <= boxBottom)) {
      writeUnchanged(s, -1);
      countResult();
      continue;
    }
    setDirection(directionOf(s, s + 1));
    clearSegments();
    const isLine = (flagsOf(s) & STRING) != 0;
    takeShape(s, flagsOf(s));
    takeShape(cutter, cutterFlags);
    if (!solvePlane(tolerance, isLine ? judgeCutter : judgeTarget)) return false;
    if (isLine) cutLine(s, op);
    else if (op == SUBTRACT_EACH) erase(s);
    else split(s);
  }
  return true;
}

function judgeTarget(face: i32): void {
  if (!covers(TARGET)) return;
  unchecked((faceClass.a[face] = covers(CUTTER) ? 1 : 0));
  unchecked((faceOwner.a[face] = 0));
}

function judgeCutter(face: i32): void {
  unchecked((faceClass.a[face] = covers(CUTTER) ? 1 : 0));
}

/** Writes the rest of a target: one result, or one for each part if it was divided. */
function erase(shape: i32): void {
  joinClasses(2);
  if (!isVisible(1)) {
    writeUnchanged(shape, -1);
    countResult();
    return;
  }
  const back = output.n;
  const before = output.a[0];
  const parts = writeParts(shape, 0);
  if (parts < 2 || parts > countWhole()) return;
  output.n = back;
  output.a[0] = before;
  joinClasses(2);
  writeResult(0, shape, -1);
}

/** Writes the parts into which a target was cut. */
function split(shape: i32): void {
  const back = output.n;
  const before = output.a[0];
  const parts = writeParts(shape, -1);
  if (parts > 1 && parts > countWhole()) return;
  output.n = back;
  output.a[0] = before;
  // The cutter may still cover the target completely, or some of its parts.
  joinClasses(2);
  writeUnchanged(shape, isVisible(1) ? shapeCount - 1 : -1);
  countResult();
}

/** Writes every connected part of a class, or of both classes with -1. Returns their number. */
function writeParts(shape: i32, only: i32): i32 {
  if (only >= 0) {
    for (let f = 0; f < faceCount; f++) {
      if (unchecked(faceClass.a[f]) != only) unchecked((faceClass.a[f] = -2 - faceClass.a[f]));
    }
  }
  const regions = joinNeighbours(true);
  let parts: i32 = 0;
  for (let r = 0; r < regions; r++) if (writeResult(r, shape, -1)) parts++;
  if (only >= 0) {
    for (let f = 0; f < faceCount; f++) {
      if (unchecked(faceClass.a[f]) < 0) unchecked((faceClass.a[f] = -2 - faceClass.a[f]));
    }
  }
  return parts;
}

/** Returns the number of connected parts that the target had before. */
function countWhole(): i32 {
  const back = output.n;
  const before = output.a[0];
  whole.resize(faceCount);
  for (let f = 0; f < faceCount; f++) {
    const kind = unchecked(faceClass.a[f]);
    unchecked((whole.a[f] = kind));
    if (kind > 0) unchecked((faceClass.a[f] = 0));
  }
  const regions = joinNeighbours(false);
  let parts: i32 = 0;
  for (let r = 0; r < regions; r++) if (writeResult(r, 0, -1)) parts++;
  for (let f = 0; f < faceCount; f++) unchecked((faceClass.a[f] = whole.a[f]));
  output.n = back;
  output.a[0] = before;
  return parts;
}

const whole = new Ints(256);

function isVisible(region: i32): bool {
  const back = output.n;
  const before = output.a[0];
  const seen = writeResult(region, 0, -1);
  output.n = back;
  output.a[0] = before;
  return seen;
}

/** Writes the parts of a line that remain outside the cutter, or all parts if the cutter only cuts. */
function cutLine(shape: i32, op: i32): void {
  const back = output.n;
  const before = output.a[0];
  let cuts: i32 = 0;
  let end: i32 = -1;
  let side: i32 = -1;
  let length: f64 = 0;
  clearRuns();
  for (let e = 0; e < realEdges; e++) {
    if (unchecked(edgeShape.a[e]) != TARGET) continue;
    const stand = unchecked(edgeStand.a[e]);
    const inside = min(
      unchecked(faceClass.a[faceOf.a[stand * 2]]),
      unchecked(faceClass.a[faceOf.a[stand * 2 + 1]]),
    );
    const from = unchecked(edgeFrom.a[e]);
    const goesOn = from == end;
    const isCut = goesOn && (op == SLICE_EACH ? meetsCutter(from) : inside != side);
    if (isCut) cuts++;
    if (!goesOn || isCut) {
      writeChain(shape, end, length);
      startRuns();
      length = 0;
    }
    end = unchecked(edgeTo.a[e]);
    length += reachOf(e);
    side = inside;
    if (op == SUBTRACT_EACH && inside == 1) {
      cuts++;
      clearRuns();
      startRuns();
      length = 0;
    } else addHalf(e * 2, 0);
  }
  writeChain(shape, end, length);
  if (cuts > 0) return;
  output.n = back;
  output.a[0] = before;
  writeUnchanged(shape, -1);
  countResult();
}

/** Returns the distance between the ends of an edge, summed over both axes. */
function reachOf(edge: i32): f64 {
  const v = unchecked(edgeFrom.a[edge]);
  const w = unchecked(edgeTo.a[edge]);
  return (
    abs(unchecked(vertexX.a[w]) - unchecked(vertexX.a[v])) +
    abs(unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]))
  );
}

/** Writes the collected stretch, unless it is too short to be visible. */
function writeChain(owner: i32, end: i32, length: f64): void {
  if (length < thinnest) {
    clearRuns();
    return;
  }
  const back = output.n;
  output.push(owner);
  output.push(0);
  output.push(0);
  endChain(end);
  if (writeRuns(0, false) > 0) countResult();
  else output.n = back;
  clearRuns();
}

function meetsCutter(vertex: i32): bool {
  const end = unchecked(spokeStart.a[vertex + 1]);
  for (let i = unchecked(spokeStart.a[vertex]); i < end; i++) {
    for (let e = unchecked(spokes.a[i]) >> 1; e >= 0; e = unchecked(edgeTwin.a[e])) {
      if (unchecked(edgeShape.a[e]) == CUTTER) return true;
    }
  }
  return false;
}

// Outline: writes the edges of all faces, with a separate result for each stretch between two meeting points.

const drawn = new Ints(1024);
/** The edges of each owner, as linked lists. */
const firstOf = new Ints(64);
const nextOf = new Ints(1024);

export function runOutline(tolerance: f64): bool {
  startResults();
  clearSegments();
  for (let s = 0; s < shapeCount; s++) takeShape(s, flagsOf(s));
  if (!solvePlane(tolerance, judgeCovered)) return false;
  sharePlaces(isDrawn, thinnest);
  const edges = edgeFrom.n;
  drawn.fill(edges, 0);
  firstOf.fill(shapeCount, -1);
  nextOf.resize(edges);
  for (let e = edges - 1; e >= 0; e--) {
    if (!isDrawn(e)) continue;
    const owner = ownerOf(e);
    unchecked((nextOf.a[e] = firstOf.a[owner]));
    unchecked((firstOf.a[owner] = e));
  }
  for (let owner = 0; owner < shapeCount; owner++) {
    for (let e = unchecked(firstOf.a[owner]); e >= 0; e = unchecked(nextOf.a[e])) {
      if (!unchecked(drawn.a[e])) drawChain(e, owner);
    }
  }
  return true;
}

function judgeCovered(face: i32): void {
  if (covering.n > 0) unchecked((faceClass.a[face] = 0));
}

function isDrawn(edge: i32): bool {
  if (unchecked(edgeHidden.a[edge])) return false;
  const left = unchecked(faceOf.a[edge * 2]);
  const right = unchecked(faceOf.a[edge * 2 + 1]);
  return left != right && (unchecked(faceClass.a[left]) == 0 || unchecked(faceClass.a[right]) == 0);
}

/** Returns the topmost shape whose outline runs along an edge. */
function ownerOf(edge: i32): i32 {
  let owner: i32 = -1;
  for (let e = edge; e >= 0; e = unchecked(edgeTwin.a[e])) owner = max(owner, unchecked(edgeShape.a[e]));
  return owner;
}

/** Returns the half-edge that continues this one, or -1 if anything else meets them at the vertex. */
function onward(half: i32, owner: i32): i32 {
  const v = originOf(half ^ 1);
  const first = unchecked(spokeStart.a[v]);
  if (unchecked(spokeStart.a[v + 1]) - first != 2) return -1;
  const h =
    unchecked(spokes.a[first]) == (half ^ 1) ? unchecked(spokes.a[first + 1]) : unchecked(spokes.a[first]);
  return ownerOf(h >> 1) == owner ? h : -1;
}

function drawChain(edge: i32, owner: i32): void {
  let start = edge * 2;
  let h = onward(start ^ 1, owner);
  while (h >= 0 && h >> 1 != edge) {
    start = h ^ 1;
    h = onward(h, owner);
  }
  clearRuns();
  startRuns();
  h = start;
  let end: i32 = -1;
  let length: f64 = 0;
  while (h >= 0 && !unchecked(drawn.a[h >> 1])) {
    unchecked((drawn.a[h >> 1] = 1));
    length += reachOf(h >> 1);
    addHalf(h, 0);
    end = originOf(h ^ 1);
    h = onward(h, owner);
  }
  writeChain(owner, end, length);
}
