import type { RasterImage } from '../../base/raster-image';
import { type FitOptions, fitCurve } from './fit-curve';
import { segmentsToPathData, startToPathData } from './geometry';
import { labelComponents } from './merge-regions';
import {
  distancesFrom,
  edgeDistances,
  measureRegions,
  moveRegions,
  type Region,
  regionAdjacency,
} from './region-map';
import { type Mask, skeletonBranches, thinSkeleton } from './skeleton';
import type { TracedStroke } from './trace-result';

/** A place may be this much wider than the widest line before it counts as a spot: lines are wider where they cross. */
const SPOT = 1.6;

export interface CentrelineOptions {
  /** Of a line, in working pixels. */
  maxWidth: number;
  fit: FitOptions;
  /** Whether a region can consist of lines at all. */
  canBeLine(region: Region): boolean;
  /** Whether one that takes up most of the picture was drawn, too, and isn't the paper. */
  isGroundDrawn: boolean;
}

export interface Centrelines {
  strokes: TracedStroke[];
  anchors: number;
  /** The regions that could have been lines and aren't, such as the spots of a drawing. */
  spots: Set<number>;
}

/**
 * Finds the lines among the regions, and takes them out of the map, so that the fills go on beneath them. Spots that touch
 * lines become regions of their own.
 */
export function traceCentrelines(
  region: Int32Array,
  regions: Region[],
  image: RasterImage,
  { maxWidth, fit, canBeLine, isGroundDrawn }: CentrelineOptions,
): Centrelines {
  const { width } = image;
  const distances = edgeDistances(region, width);
  const isGround = (each: Region) => each.area > region.length / 2;
  const isCandidate = (each: Region) => !each.isVoid && each.area >= 3 && !isGround(each) && canBeLine(each);
  const spots = cutOutSpots(region, regions, image, distances, maxWidth, isCandidate);
  for (const [n, each] of regions.entries())
    if (isGroundDrawn && isGround(each) && !each.isVoid && canBeLine(each)) spots.add(n);
  const strokes: TracedStroke[] = [];
  const isStroked = new Set<number>();
  let anchors = 0;
  for (const [n, each] of regions.entries()) {
    if (spots.has(n) || !isCandidate(each)) continue;
    const lines = linesOf(region, distances, width, n, each, maxWidth, fit);
    if (!lines) {
      spots.add(n);
      continue;
    }
    isStroked.add(n);
    strokes.push(...lines.strokes);
    anchors += lines.anchors;
  }
  if (isStroked.size) giveToNeighbours(region, regions, width, isStroked);
  return { strokes, anchors, spots };
}

/** What is left of a region when everything thin is worn away, and grown back, becomes one of its own. */
function cutOutSpots(
  region: Int32Array,
  regions: Region[],
  image: RasterImage,
  distances: Float32Array,
  maxWidth: number,
  isCandidate: (region: Region) => boolean,
): Set<number> {
  const depth = (SPOT * maxWidth + 1) / 2;
  const candidates = regions.map(isCandidate);
  const cores = Uint8Array.from(distances, (distance, pixel) =>
    distance > depth && candidates[region[pixel]] ? 1 : 0,
  );
  const spots = new Set<number>();
  if (!cores.includes(1)) return spots;
  const fromCore = distancesFrom(region, image.width, cores);
  // These distances make rather an octagon than a circle: nothing of its edge may be left over as a line.
  const reach = 1.1 * depth + 1;
  const numbers = new Map<number, number>();
  for (let pixel = 0; pixel < region.length; pixel++) {
    const own = region[pixel];
    if (fromCore[pixel] > reach || !candidates[own]) continue;
    let spot = numbers.get(own);
    if (spot === undefined) {
      spot = regions.push({ ...regions[own] }) - 1;
      numbers.set(own, spot);
      spots.add(spot);
    }
    region[pixel] = spot;
  }
  // What is left of its corners is no line either.
  const { comp, area } = labelComponents(region, image.width, image.height);
  for (let pixel = 0; pixel < region.length; pixel++)
    if (area[comp[pixel]] < depth * depth) region[pixel] = numbers.get(region[pixel]) ?? region[pixel];
  measureRegions(region, regions, image);
  return spots;
}

function linesOf(
  region: Int32Array,
  distances: Float32Array,
  width: number,
  n: number,
  { x0, y0, x1, y1, hex }: Region,
  maxWidth: number,
  fit: FitOptions,
): { strokes: TracedStroke[]; anchors: number } | null {
  const mask: Mask = { data: new Uint8Array((x1 - x0) * (y1 - y0)), width: x1 - x0, height: y1 - y0 };
  for (let y = y0, i = 0; y < y1; y++)
    for (let x = x0; x < x1; x++) mask.data[i++] = region[y * width + x] === n ? 1 : 0;
  thinSkeleton(mask);
  const widthAt = (x: number, y: number) => Math.max(1, 2 * distances[(y + y0) * width + x + x0] - 1);
  const widths: number[] = [];
  for (const [i, isSet] of mask.data.entries())
    if (isSet) widths.push(widthAt(i % mask.width, Math.floor(i / mask.width)));
  widths.sort((a, b) => a - b);
  if (!widths.length || widths[Math.floor(widths.length * 0.9)] > maxWidth) return null;
  const usual = widths[widths.length >> 1];
  const lines = new Map<number, string>();
  let anchors = 0;
  for (const { pts, closed, freeStart, freeEnd } of skeletonBranches(mask)) {
    // A short line with one free end is a corner of the pixels; the arms of a bold T are little longer.
    if (freeStart !== freeEnd && pts.length / 2 < Math.max(2, 0.8 * usual)) continue;
    const own: number[] = [];
    for (let i = 0; i < pts.length; i += 2) own.push(widthAt(pts[i], pts[i + 1]));
    const lineWidth = own.sort((a, b) => a - b)[own.length >> 1];
    const geometry = fitCurve(
      pts.map((value, i) => value + (i % 2 ? y0 : x0) + 0.5),
      closed,
      fit,
    );
    const d = `${startToPathData(geometry)}${segmentsToPathData(geometry.segs)}${closed ? 'Z' : ''}`;
    lines.set(lineWidth, (lines.get(lineWidth) ?? '') + d);
    anchors += geometry.segs.length + (closed ? 0 : 1);
  }
  if (!lines.size) return null;
  const strokes = Array.from(lines, ([sw, d]) => ({ s: hex, sw: Math.round(sw * 100) / 100, d }));
  return { strokes, anchors };
}

/** The pixels of lines go to the neighbour that surrounds them most. */
function giveToNeighbours(
  region: Int32Array,
  regions: readonly Region[],
  width: number,
  isStroked: ReadonlySet<number>,
): void {
  const tables = regionAdjacency(region, regions.length, width);
  const targets = regions.map((_, n) => {
    if (!isStroked.has(n)) return n;
    const [first] = tables[n].filter(other => !isStroked.has(other.region)).sort((a, b) => b.edges - a.edges);
    return first?.region ?? n;
  });
  moveRegions(region, targets);
  for (const n of isStroked) {
    regions[n].isVoid = true;
    if (targets[n] === n) continue;
    regions[targets[n]].area += regions[n].area;
    regions[n].area = 0;
  }
}
