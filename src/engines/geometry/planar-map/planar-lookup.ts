import { clamp, roundTo } from '../../../base/numbers';
import { cubicPoint } from '../../../core/geometry/curves';
import type { Rect, Subpath } from '../../../core/geometry/types';
import { BoxGrid } from './box-grid';
import { distanceToPiece, edgePolyline } from './edge-curves';
import { crossLevel, isInside } from './inside';
import type { Pair, PlanarEdge, PlanarFace, PlanarMap } from './planar-types';
import { controlBox, controlRect } from './segment-parts';

const NARROWEST_SPAN = 1e-6;

interface Grids {
  faces?: BoxGrid;
  edges?: BoxGrid;
}

/** Spatial indexes of maps, created on the first lookup. */
const grids = new WeakMap<PlanarMap, Grids>();

function gridsOf(map: PlanarMap): Grids {
  const known = grids.get(map) ?? {};
  grids.set(map, known);
  return known;
}

/** Returns the smallest face at a point, or null. */
export function faceAt(map: PlanarMap, x: number, y: number): PlanarFace | null {
  const known = gridsOf(map);
  known.faces ??= new BoxGrid(map.faces.map(({ bounds }) => bounds));
  const near = known.faces.near({ x, y, w: 0, h: 0 });
  let found: PlanarFace | null = null;
  for (let i = 0; i < near.length; i++) {
    const face = map.faces[near[i]];
    const { bounds } = face;
    if (x < bounds.x || x > bounds.x + bounds.w || y < bounds.y || y > bounds.y + bounds.h) continue;
    if (found && face.area >= found.area) continue;
    if (isWithin(face, x, y)) found = face;
  }
  return found;
}

const isWithin = ({ polys }: PlanarFace, x: number, y: number) =>
  polys.filter(poly => isInside(poly, x, y)).length % 2 > 0;

/** Returns the nearest edge within `tolerance` of a point, or null. Closed gaps don't count. */
export function edgeAt(map: PlanarMap, x: number, y: number, tolerance: number): PlanarEdge | null {
  const known = gridsOf(map);
  known.edges ??= new BoxGrid(map.edges.map(({ c }) => controlRect(c)));
  const near = known.edges.near({ x, y, w: 0, h: 0 }, tolerance);
  let found: PlanarEdge | null = null;
  let least = tolerance;
  for (let i = 0; i < near.length; i++) {
    const edge = map.edges[near[i]];
    if (edge.owner === null) continue;
    const [left, top, right, bottom] = controlBox(edge.c);
    if (x < left - tolerance || x > right + tolerance || y < top - tolerance || y > bottom + tolerance)
      continue;
    const gap = distanceToLine(edgePolyline(edge), x, y);
    if (gap > least || (gap === least && found && found.id > edge.id)) continue;
    least = gap;
    found = edge;
  }
  return found;
}

function distanceToLine(line: readonly Pair[], x: number, y: number): number {
  let least = Number.POSITIVE_INFINITY;
  for (let i = 1; i < line.length; i++) least = Math.min(least, distanceToPiece(line[i - 1], line[i], x, y));
  return least;
}

/**
 * Returns points inside an area that still find it after its outlines were edited: the center of its widest
 * span, then `perLine` points on each of `lines` horizontal lines.
 */
function interiorSamplePoints(polys: readonly Pair[][], bounds: Rect): Pair[] {
  const lines = 5;
  const perLine = 3;
  if (!bounds.w || !bounds.h) return [];
  const points: Pair[] = [];
  let widest: { width: number; point: Pair } | null = null;
  for (let line = 0; line < lines; line++) {
    // The small offset keeps the line off vertices, which are often at round coordinates.
    const y = bounds.y + (bounds.h * (line + 0.5)) / lines + bounds.h * 1e-7 * Math.SQRT2;
    const spans = spansAt(polys, y);
    for (const [from, to] of spans) {
      if (!widest || to - from > widest.width) widest = { width: to - from, point: [(from + to) / 2, y] };
    }
    const total = spans.reduce((sum, [from, to]) => sum + to - from, 0);
    for (let k = 0; k < perLine && total > 0; k++) {
      let along = (total * (2 * k + 1)) / (2 * perLine);
      const span = spans.find(([from, to]) => {
        if (along <= to - from) return true;
        along -= to - from;
        return false;
      });
      if (!span) continue;
      // Keeps points off the ends of a span. In a ring, the middle of a line is the border of the hole.
      const width = span[1] - span[0];
      points.push([span[0] + clamp(along, 0.1 * width, 0.9 * width), y]);
    }
  }
  return widest ? [widest.point, ...points] : [];
}

function spansAt(polys: readonly Pair[][], y: number): Pair[] {
  const crossings: number[] = [];
  for (const poly of polys) crossLevel(poly, y, x => void crossings.push(x));
  crossings.sort((a, b) => a - b);
  const spans: Pair[] = [];
  for (let i = 1; i < crossings.length; i += 2) {
    if (crossings[i] - crossings[i - 1] > NARROWEST_SPAN) spans.push([crossings[i - 1], crossings[i]]);
  }
  return spans;
}

const rounded = (x: number, y: number): Pair => [roundTo(x, 3), roundTo(y, 3)];

/**
 * Returns sample points in a face. In very thin faces, rounding can move a point out; those are dropped,
 * since they would paint the neighboring face.
 */
export function faceSamplePoints(face: PlanarFace, limit = Number.POSITIVE_INFINITY): Pair[] {
  return interiorSamplePoints(face.polys, face.bounds)
    .map(([x, y]) => rounded(x, y))
    .filter(([x, y]) => isWithin(face, x, y))
    .slice(0, limit);
}

export function edgeSamplePoints(edge: PlanarEdge): Pair[] {
  return [0.3, 0.5, 0.7].map(t => {
    const { x, y } = cubicPoint(edge.c, t);
    return rounded(x, y);
  });
}

/** Returns a face as closed subpaths, with the outer boundary first. */
export function faceSubpaths({ outline }: PlanarFace): readonly Subpath[] {
  return outline.subpaths;
}
