import { arrange } from './arrangement.as';
import { covering, visitFaces } from './cover.as';
import { wasTooMuch } from './cuts.as';
import { edgeFrom, edgeHidden, edgeShape, edgeTwin } from './edges.as';
import { faceCount, faceOf } from './faces.as';
import { Ints } from './growable.as';
import { forgetPlaces } from './joints.as';
import { faceRegion, gatherBorders, writeRegion } from './outlines.as';
import { faceHost, findHosts } from './slices.as';
import { output } from './subpaths.as';
import { STRING, segPoints, setShaking, shapeFlags } from './segments.as';

/** Groups the faces into the regions of an operation, and writes one result for each region. */

/** The class of a face, or -1, and the shape that owns it. Set by the function passed to `solvePlane`. */
export const faceClass = new Ints(1024);
export const faceOwner = new Ints(1024);

/** Slivers thinner than this are left out. */
export let thinnest: f64 = 0.01;

/**
 * Builds the plane of the segments added so far and calls `judge` for every face. If the result contradicts
 * itself, tries again with other tolerances and slightly moved points. Returns false if all attempts fail.
 */
export function solvePlane(tolerance: f64, judge: (face: i32) => void): bool {
  forgetPlaces();
  let reach: f64 = 1;
  let shake: f64 = 0;
  const p = segPoints.a;
  for (let i = 0; i < segPoints.n; i++) reach = max(reach, abs(unchecked(p[i])));
  let nearness = 1e-7 * max(1, reach / 1e4);
  thinnest = min(max(tolerance, nearness * 10), 0.1) / 2;
  for (let tried = 0; tried < 8; tried++) {
    setShaking(shake);
    if (arrange(nearness, thinnest)) {
      faceClass.fill(faceCount, -1);
      faceOwner.fill(faceCount, -1);
      if (visitFaces(judge)) return true;
    }
    if (wasTooMuch()) return false;
    // Usually, two outlines differ by about the distance that counts as near. Then a larger distance helps.
    nearness = tried == 3 ? nearness * 2e-4 : nearness * 20;
    if (tried >= 3) shake += thinnest * 0.05;
  }
  return false;
}

/** Makes each class a single region, even if its faces aren't connected. */
export function joinClasses(classes: i32): void {
  faceRegion.resize(faceCount);
  for (let f = 0; f < faceCount; f++) unchecked((faceRegion.a[f] = faceClass.a[f]));
  gatherBorders(classes, thinnest);
}

/**
 * Joins faces of the same class that share an edge into regions. With `stringsCut`, the edges of shapes that
 * only cut keep regions apart. Returns the number of regions.
 */
export function joinNeighbours(stringsCut: bool): i32 {
  const r = faceRegion;
  r.resize(faceCount);
  for (let f = 0; f < faceCount; f++) unchecked((r.a[f] = f));
  for (let e = 0; e < edgeFrom.n; e++) {
    if (unchecked(edgeHidden.a[e])) continue;
    const a = unchecked(faceOf.a[e << 1]);
    const b = unchecked(faceOf.a[(e << 1) + 1]);
    if (a == b || unchecked(faceClass.a[a]) != unchecked(faceClass.a[b])) continue;
    if (stringsCut && isCut(e)) continue;
    const i = root(a);
    const k = root(b);
    if (i != k) unchecked((r.a[max(i, k)] = min(i, k)));
  }
  let regions: i32 = 0;
  regionOwner.n = 0;
  regionFace.n = 0;
  // A root comes before all faces that refer to it, so its number is already known.
  for (let f = 0; f < faceCount; f++) {
    const lead = unchecked(r.a[f]);
    if (unchecked(faceClass.a[f]) < 0) unchecked((r.a[f] = -1));
    else if (lead == f) {
      unchecked((r.a[f] = regions++));
      regionOwner.push(unchecked(faceOwner.a[f]));
      regionFace.push(f);
    } else {
      const region = unchecked(r.a[lead]);
      unchecked((r.a[f] = region));
      unchecked((regionOwner.a[region] = max(regionOwner.a[region], faceOwner.a[f])));
    }
  }
  gatherBorders(regions, thinnest);
  return regions;
}

/** Makes every face of a class a separate region, with adjacent faces that are too thin to be visible. */
export function keepFaces(): i32 {
  const hosted = findHosts(thinnest, faceClass);
  faceRegion.resize(faceCount);
  regionOwner.n = 0;
  regionFace.n = 0;
  for (let f = 0; f < faceCount; f++) {
    const used = unchecked(faceClass.a[f]) >= 0 && (!hosted || unchecked(faceHost.a[f]) == f);
    unchecked((faceRegion.a[f] = used ? regionOwner.n : -1));
    if (!used) continue;
    regionOwner.push(unchecked(faceOwner.a[f]));
    regionFace.push(f);
  }
  if (hosted) for (let f = 0; f < faceCount; f++) unchecked((faceRegion.a[f] = faceRegion.a[faceHost.a[f]]));
  gatherBorders(regionOwner.n, thinnest);
  return regionOwner.n;
}

/** Merges faces that are too thin to be visible into adjacent ones. */
export function hideThinFaces(): void {
  if (!findHosts(thinnest, faceClass)) return;
  for (let f = 0; f < faceCount; f++) {
    const host = unchecked(faceHost.a[f]);
    unchecked((faceClass.a[f] = faceClass.a[host]));
    unchecked((faceOwner.a[f] = faceOwner.a[host]));
  }
}

/** The owner of each region, and one of its faces. */
const regionOwner = new Ints(256);
const regionFace = new Ints(256);

function root(f: i32): i32 {
  const r = faceRegion.a;
  while (unchecked(r[f]) != f) {
    unchecked((r[f] = r[r[f]]));
    f = unchecked(r[f]);
  }
  return f;
}

function isCut(edge: i32): bool {
  let e = edge;
  while (e >= 0) {
    if (unchecked(shapeFlags.a[edgeShape.a[e]]) & STRING) return true;
    e = unchecked(edgeTwin.a[e]);
  }
  return false;
}

// Records which shapes cover a face, for the operations that return it.

const coverStart = new Ints(1024);
const coverEnd = new Ints(1024);
const coverList = new Ints(1024);

export function clearCovers(): void {
  coverList.n = 0;
}

/** Records the shapes that cover the face being visited, in order. */
export function noteCover(face: i32): void {
  const first = coverList.n;
  for (let i = 0; i < covering.n; i++) {
    const shape = unchecked(covering.a[i]);
    coverList.push(shape);
    let k = coverList.n - 2;
    while (k >= first && unchecked(coverList.a[k]) > shape) {
      unchecked((coverList.a[k + 1] = coverList.a[k]));
      k--;
    }
    unchecked((coverList.a[k + 1] = shape));
  }
  coverStart.resize(faceCount);
  coverEnd.resize(faceCount);
  unchecked((coverStart.a[face] = first));
  unchecked((coverEnd.a[face] = coverList.n));
}

export function startResults(): void {
  output.n = 0;
  output.push(0);
}

/** Writes a region as a result. Returns false if it is too thin. `coverOf` is a recorded face, or -1. */
export function writeResult(region: i32, owner: i32, coverOf: i32): bool {
  const back = output.n;
  output.push(owner);
  output.push(0);
  if (coverOf < 0) output.push(0);
  else {
    const end = unchecked(coverEnd.a[coverOf]);
    output.push(end - unchecked(coverStart.a[coverOf]));
    for (let i = unchecked(coverStart.a[coverOf]); i < end; i++) output.push(unchecked(coverList.a[i]));
  }
  if (writeRegion(region, thinnest) == 0) {
    output.n = back;
    return false;
  }
  countResult();
  return true;
}

export function countResult(): void {
  output.a[0] += 1;
}

const ownerHead = new Ints(64);
const ownerNext = new Ints(256);

/** Writes all regions in the stacking order of their owners, the lowest first. */
export function writeByOwner(regions: i32, owners: i32, withCovers: bool): void {
  ownerHead.fill(owners, -1);
  ownerNext.resize(regions);
  for (let r = regions - 1; r >= 0; r--) {
    const owner = unchecked(regionOwner.a[r]);
    unchecked((ownerNext.a[r] = ownerHead.a[owner]));
    unchecked((ownerHead.a[owner] = r));
  }
  for (let owner = 0; owner < owners; owner++) {
    for (let r = unchecked(ownerHead.a[owner]); r >= 0; r = unchecked(ownerNext.a[r])) {
      writeResult(r, owner, withCovers ? unchecked(regionFace.a[r]) : -1);
    }
  }
}
