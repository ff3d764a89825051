import { edgeFrom, edgeHidden, edgeTo, spokeStart } from './edges.as';
import { edgeArea, faceCount, faceOf } from './faces.as';
import { Floats, Ints } from './growable.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Finds the faces that are too thin to be visible, which remain where outlines run very close together. Each
 * one is merged into an adjacent face, so that there are no gaps when a drawing is divided.
 */

/** The face to which each face belongs, usually itself. */
export const faceHost = new Ints(1024);

const areas = new Floats(1024);
const borders = new Floats(1024);
/** Whether outlines meet on the border of a face. If not, it is a shape as it was drawn. */
const isMade = new Ints(1024);
/** The half-edges around each thin face, as linked lists. */
const firstHalf = new Ints(1024);
const nextHalf = new Ints(4096);
/** The length of the border that a thin face shares with each other face. */
const shared = new Floats(1024);

/** Finds a host for every face thinner than `thin`, among those with a class. Returns whether any is thin. */
export function findHosts(thin: f64, faceClass: Ints): bool {
  measureFaces();
  let found = false;
  faceHost.resize(faceCount);
  firstHalf.fill(faceCount, -1);
  for (let f = 0; f < faceCount; f++) {
    unchecked((faceHost.a[f] = f));
    const area = abs(unchecked(areas.a[f]));
    const length = unchecked(borders.a[f]);
    const isThin = unchecked(isMade.a[f]) && 2 * area < thin * length && area < 0.005 * length * length;
    if (!isThin || unchecked(faceClass.a[f]) < 0) continue;
    unchecked((firstHalf.a[f] = -2));
    found = true;
  }
  if (!found) return false;
  const halves = edgeFrom.n * 2;
  nextHalf.resize(halves);
  for (let h = 0; h < halves; h++) {
    if (unchecked(edgeHidden.a[h >> 1])) continue;
    const f = unchecked(faceOf.a[h]);
    if (unchecked(firstHalf.a[f]) == -1) continue;
    unchecked((nextHalf.a[h] = firstHalf.a[f]));
    unchecked((firstHalf.a[f] = h));
  }
  shared.resize(faceCount);
  shared.a.fill(0, 0, faceCount);
  for (let f = 0; f < faceCount; f++) {
    if (unchecked(firstHalf.a[f]) < 0) continue;
    const host = hostOf(longestNeighbour(f, faceClass));
    if (host != f) unchecked((faceHost.a[f] = host));
  }
  for (let f = 0; f < faceCount; f++) unchecked((faceHost.a[f] = hostOf(f)));
  return true;
}

export function hostOf(face: i32): i32 {
  while (unchecked(faceHost.a[face]) != face) face = unchecked(faceHost.a[face]);
  return face;
}

function measureFaces(): void {
  areas.resize(faceCount);
  borders.resize(faceCount);
  areas.a.fill(0, 0, faceCount);
  borders.a.fill(0, 0, faceCount);
  isMade.fill(faceCount, 0);
  const x = vertexX.n ? unchecked(vertexX.a[0]) : 0;
  const y = vertexX.n ? unchecked(vertexY.a[0]) : 0;
  for (let e = 0; e < edgeFrom.n; e++) {
    if (unchecked(edgeHidden.a[e])) continue;
    const left = unchecked(faceOf.a[e * 2]);
    const right = unchecked(faceOf.a[e * 2 + 1]);
    if (left == right) continue;
    const area = edgeArea(e, x, y);
    const length = chordOf(e);
    unchecked((areas.a[left] += area));
    unchecked((areas.a[right] -= area));
    unchecked((borders.a[left] += length));
    unchecked((borders.a[right] += length));
    const v = unchecked(edgeFrom.a[e]);
    if (unchecked(spokeStart.a[v + 1]) - unchecked(spokeStart.a[v]) <= 2) continue;
    unchecked((isMade.a[left] = 1));
    unchecked((isMade.a[right] = 1));
  }
}

function chordOf(e: i32): f64 {
  const v = unchecked(edgeFrom.a[e]);
  const w = unchecked(edgeTo.a[e]);
  const dx = unchecked(vertexX.a[w]) - unchecked(vertexX.a[v]);
  const dy = unchecked(vertexY.a[w]) - unchecked(vertexY.a[v]);
  return Math.sqrt(dx * dx + dy * dy);
}

/**
 * Returns the face with a class that shares most of a thin face's border. If that is only a small part of it,
 * returns the thin face itself.
 */
function longestNeighbour(face: i32, faceClass: Ints): i32 {
  let best = face;
  let most = unchecked(borders.a[face]) * 0.25;
  for (let h = unchecked(firstHalf.a[face]); h >= 0; h = unchecked(nextHalf.a[h])) {
    const other = unchecked(faceOf.a[h ^ 1]);
    if (other == face || unchecked(faceClass.a[other]) < 0) continue;
    const length = unchecked(shared.a[other]) + chordOf(h >> 1);
    unchecked((shared.a[other] = length));
    if (length <= most) continue;
    most = length;
    best = other;
  }
  for (let h = unchecked(firstHalf.a[face]); h >= 0; h = unchecked(nextHalf.a[h])) {
    unchecked((shared.a[faceOf.a[h ^ 1]] = 0));
  }
  return best;
}
