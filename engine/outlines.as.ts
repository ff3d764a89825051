import { follow } from './angles.as';
import { edgeFrom, edgeHidden, originOf } from './edges.as';
import { faceOf } from './faces.as';
import { Ints } from './growable.as';
import { sharePlaces } from './joints.as';
import { addHalf, clearRuns, endLoop, reserveRuns, startRuns } from './runs.as';
import { writeRuns } from './subpaths.as';
import { vertexX } from './vertices.as';

/** Finds the borders around sets of faces. */

/** The region that each face belongs to, or -1. */
export const faceRegion = new Ints(1024);

const regionHead = new Ints(256);
const regionNext = new Ints(8192);
const walked = new Ints(8192);
const walk = new Ints(1024);
const placeInWalk = new Ints(2048);

/** Lists the half-edges around every region in `faceRegion`. Merges anchors closer together than `thin`. */
export function gatherBorders(regions: i32, thin: f64): void {
  sharePlaces(isBorder, thin);
  const halves = edgeFrom.n * 2;
  regionHead.fill(regions, -1);
  regionNext.resize(halves);
  walked.fill(halves, 0);
  placeInWalk.fill(vertexX.n, -1);
  walk.reserve(edgeFrom.n);
  reserveRuns(edgeFrom.n);
  for (let h = halves - 1; h >= 0; h--) {
    if (unchecked(edgeHidden.a[h >> 1])) continue;
    const region = unchecked(faceRegion.a[faceOf.a[h]]);
    if (region < 0 || region == unchecked(faceRegion.a[faceOf.a[h ^ 1]])) continue;
    unchecked((regionNext.a[h] = regionHead.a[region]));
    unchecked((regionHead.a[region] = h));
  }
}

function isBorder(edge: i32): bool {
  return unchecked(faceRegion.a[faceOf.a[edge * 2]]) != unchecked(faceRegion.a[faceOf.a[edge * 2 + 1]]);
}

/** Writes the subpaths around a region, after their number, which it returns. Skips loops below `thin`. */
export function writeRegion(region: i32, thin: f64): i32 {
  clearRuns();
  for (let h = unchecked(regionHead.a[region]); h >= 0; h = unchecked(regionNext.a[h])) {
    if (!unchecked(walked.a[h])) walkBorder(h, region);
  }
  return writeRuns(thin, true);
}

function walkBorder(start: i32, region: i32): void {
  walk.n = 0;
  let h = start;
  do {
    const v = originOf(h);
    const place = unchecked(placeInWalk.a[v]);
    if (place >= 0) closeLoop(place);
    unchecked((placeInWalk.a[v] = walk.n));
    unchecked((walked.a[h] = 1));
    walk.push(h);
    h = follow(h);
    while (unchecked(faceRegion.a[faceOf.a[h ^ 1]]) == region) h = follow(h ^ 1);
  } while (h != start);
  closeLoop(0);
}

/** Removes a loop from the end of the walk, so that outlines that touch themselves are separated there. */
function closeLoop(place: i32): void {
  const first = startRuns();
  for (let i = place; i < walk.n; i++) {
    const h = unchecked(walk.a[i]);
    unchecked((placeInWalk.a[originOf(h)] = -1));
    addHalf(h, first);
  }
  walk.n = place;
  endLoop(first);
}
