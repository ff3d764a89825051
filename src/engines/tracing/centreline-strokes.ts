import { type FitOptions, fitCurve } from './fit-curve';
import { segmentsToPathData, startToPathData } from './geometry';
import { chamferDistance, type Region, regionAdjacency, resolveRegionMap, thicknesses } from './region-map';
import { type Mask, skeletonBranches, thinSkeleton } from './skeleton';
import type { TracedStroke } from './trace-result';

/** Lines can be this many times wider than the maximum where they cross. Anything wider is a spot. */
const CROSSING = 1.6;

export interface CentrelineOptions {
  /** Maximum width of a line, in working pixels. */
  maxWidth: number;
  fit: FitOptions;
  /** Returns whether a region can consist of lines. */
  canBeLine(region: Region): boolean;
  /** Whether a region that covers most of the image is part of the drawing, rather than the background. */
  isGroundDrawn: boolean;
}

export interface Centrelines {
  strokes: TracedStroke[];
  anchors: number;
  /** Regions that could have been lines but aren't, such as the spots in a drawing. */
  spots: Set<number>;
}

/** Finds the regions that are lines and removes them from the map, so that the fills continue below them. */
export function traceCentrelines(
  region: Int32Array,
  regions: Region[],
  width: number,
  { maxWidth, fit, canBeLine, isGroundDrawn }: CentrelineOptions,
): Centrelines {
  const distances = chamferDistance(region, width);
  const thickness = thicknesses(region, distances, regions.length);
  const spots = new Set<number>();
  const strokes: TracedStroke[] = [];
  const isStroked = new Set<number>();
  let anchors = 0;
  for (const [n, each] of regions.entries()) {
    if (each.isVoid || each.area < 3 || !canBeLine(each)) continue;
    const isGround = each.area > region.length / 2;
    const isThin = !isGround && 2 * thickness[n] - 1 <= CROSSING * maxWidth;
    const line = isThin ? centrelineStrokes(region, distances, width, n, each, maxWidth, fit) : null;
    if (line) {
      isStroked.add(n);
      strokes.push(line.stroke);
      anchors += line.anchors;
    } else if (!isGround || isGroundDrawn) spots.add(n);
  }
  if (isStroked.size) giveToNeighbours(region, regions, width, isStroked);
  return { strokes, anchors, spots };
}

function centrelineStrokes(
  region: Int32Array,
  distances: Float32Array,
  width: number,
  n: number,
  { x0, y0, x1, y1, hex }: Region,
  maxWidth: number,
  fit: FitOptions,
): { stroke: TracedStroke; anchors: number } | null {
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
  const lineWidth = widths[widths.length >> 1];
  let d = '';
  let anchors = 0;
  for (const { pts, closed, freeStart, freeEnd } of skeletonBranches(mask)) {
    // A short branch with one free end is an artifact of a pixel corner. The limit is low, as the arms of a
    // bold T are only a little longer.
    if (freeStart !== freeEnd && pts.length / 2 < Math.max(2, 0.8 * lineWidth)) continue;
    const geometry = fitCurve(
      pts.map((value, i) => value + (i % 2 ? y0 : x0) + 0.5),
      closed,
      fit,
    );
    d += `${startToPathData(geometry)}${segmentsToPathData(geometry.segs)}${closed ? 'Z' : ''}`;
    anchors += geometry.segs.length + (closed ? 0 : 1);
  }
  return d ? { stroke: { s: hex, sw: Math.round(lineWidth * 100) / 100, d }, anchors } : null;
}

/** Gives the pixels of lines to the neighbor with the longest common border. */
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
  resolveRegionMap(region, targets);
  for (const n of isStroked) {
    regions[n].isVoid = true;
    if (targets[n] === n) continue;
    regions[targets[n]].area += regions[n].area;
    regions[n].area = 0;
  }
}
