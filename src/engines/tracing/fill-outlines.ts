import type { OnProgress } from '../../base/long-work';
import { BoundaryChains, type Chain, type LoopStep, OUTSIDE } from './boundary-chains';
import { type FitOptions, fitCurve } from './fit-curve';
import { type Geometry, reverseGeometry, segmentsToPathData, startToPathData } from './geometry';
import { type Adjacency, type Region, regionAdjacency } from './region-map';
import { borderScale } from './trace-options';
import type { TracedFill, TracedStroke } from './trace-result';

export interface OutlineOptions {
  /** Working pixels per pixel of the image. */
  scale: number;
  fit: FitOptions;
  method: 'abutting' | 'overlapping';
  onProgress?: OnProgress;
}

export interface FillOutlines {
  fills: TracedFill[];
  seams: TracedStroke[];
  /**
   * Whether the first fill is a background that covers the whole image, including the area below all other
   * fills.
   */
  hasGround: boolean;
  anchors: number;
}

/**
 * Creates the outlines of all filled regions, largest first. Adjacent regions share exactly the same borders.
 */
export function outlineFills(
  region: Int32Array,
  regions: readonly Region[],
  size: { width: number; height: number },
  isFilled: (region: number) => boolean,
  options: OutlineOptions,
): FillOutlines {
  const borders = new BoundaryChains(region, size.width, size.height);
  const loops = borders.regionLoops(regions.length);
  const geometries = fitChains(borders, isFilled, options);
  const order = regions
    .flatMap((_, n) => (isFilled(n) ? n : []))
    .sort((a, b) => boxArea(regions[b]) - boxArea(regions[a]) || a - b);
  const neighbours =
    options.method === 'overlapping' ? regionAdjacency(region, regions.length, size.width) : null;
  const lines = geometries.map(geometry => geometry && lineOf(geometry));
  const fills: TracedFill[] = [];
  let anchors = 0;
  let hasGround = false;
  for (const n of order) {
    let d = '';
    let isRim = true;
    for (const loop of loops[n]) {
      if (
        neighbours &&
        borders.loopSignedArea(loop) > 0 &&
        isCovered(n, loop, borders.chains, neighbours, isFilled)
      )
        continue;
      for (const [i, { chain, forward }] of loop.entries()) {
        const line = forward ? lines[chain]! : lineOf(reverseGeometry(geometries[chain]!));
        d += i ? line.segments : line.start + line.segments;
        const { left, right } = borders.chains[chain];
        isRim &&= left === OUTSIDE || right === OUTSIDE;
        anchors += geometries[chain]!.segs.length;
      }
      d += 'Z';
    }
    if (d) fills.push({ f: regions[n].hex, d });
    if (n === order[0]) hasGround = isRim;
  }
  // The background continues below the other fills, so its borders can't have gaps.
  const apart = hasGround ? order.slice(1) : order;
  return { fills, seams: seamsBetween(borders.chains, lines, regions, apart), hasGround, anchors };
}

/** A border as path data. */
interface PathLine {
  start: string;
  segments: string;
}

function lineOf(geometry: Geometry): PathLine {
  return { start: startToPathData(geometry), segments: segmentsToPathData(geometry.segs) };
}

const boxArea = ({ x0, y0, x1, y1 }: Region) => (x1 - x0) * (y1 - y0);

function fitChains(
  borders: BoundaryChains,
  isFilled: (region: number) => boolean,
  { scale, fit, onProgress }: OutlineOptions,
): (Geometry | null)[] {
  const { chains, width, height } = borders;
  const rounding = Math.max(1, scale);
  const grown = borderScale(rounding);
  const isImageCorner = (x: number, y: number) => (x === 0 || x === width) && (y === 0 || y === height);
  return chains.map((chain, i) => {
    if (i % 256 === 0) onProgress?.(i / chains.length);
    if (![chain.left, chain.right].some(side => side !== OUTSIDE && isFilled(side))) return null;
    const { pts, closed } = chain;
    const last = pts.length / 2 - 1;
    const forced = new Set<number>();
    for (let point = closed ? 0 : 1; point < last; point++)
      if (isImageCorner(pts[2 * point], pts[2 * point + 1])) forced.add(point);
    const reach = Math.round(4 * grown);
    return fitCurve(pts, closed, { ...fit, forced, smoothing: 1.5 * grown, reach, rounding });
  });
}

/** Returns whether everything inside a hole is filled, so that the hole doesn't have to be cut out. */
function isCovered(
  own: number,
  loop: readonly LoopStep[],
  chains: readonly Chain[],
  neighbours: Adjacency,
  isFilled: (region: number) => boolean,
): boolean {
  const inside = new Set(
    loop.map(({ chain, forward }) => (forward ? chains[chain].right : chains[chain].left)),
  );
  // Iterating over a set includes elements that are added on the way.
  for (const region of inside) {
    if (region === OUTSIDE || !isFilled(region)) return false;
    for (const next of neighbours[region]) if (next.region !== own) inside.add(next.region);
  }
  return true;
}

/** Wide enough to cover a screen pixel when the image is displayed at a third of its size. */
const SEAM_WIDTH = 3;

/**
 * Creates a line for each border between two fills, to be drawn below both. It has the color of the lower
 * fill, which then shows through the antialiased edge of the upper fill. Lines that end at the outer edge of
 * the fills are thin, as their ends would stick out.
 */
function seamsBetween(
  chains: readonly Chain[],
  paths: readonly (PathLine | null)[],
  regions: readonly Region[],
  order: readonly number[],
): TracedStroke[] {
  const places = new Map(order.map((region, place) => [region, place]));
  const rim = new Set<number>();
  for (const { left, right, start, end } of chains)
    if (!places.has(left) || !places.has(right)) rim.add(start).add(end);
  const lines = new Map<string, { s: string; sw: number; parts: string[] }>();
  for (const [i, { left, right, closed, start, end }] of chains.entries()) {
    const [a, b] = [places.get(left), places.get(right)];
    if (a === undefined || b === undefined) continue;
    const s = regions[a < b ? left : right].hex;
    const sw = rim.has(start) || rim.has(end) ? 1 : SEAM_WIDTH;
    const line = `${paths[i]!.start}${paths[i]!.segments}${closed ? 'Z' : ''}`;
    const known = lines.get(`${s} ${sw}`);
    if (known) known.parts.push(line);
    else lines.set(`${s} ${sw}`, { s, sw, parts: [line] });
  }
  return Array.from(lines.values(), ({ s, sw, parts }) => ({ s, sw, d: parts.join('') }));
}
