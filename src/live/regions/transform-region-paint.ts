import { getOrMake } from '../../base/get-or-make';
import { roundTo } from '../../base/numbers';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { DocumentView } from '../../core/document/document-view';
import type { NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { applyLinear, applyMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { type Pair, PLANAR_EPS } from '../../engines/geometry/planar-map/planar-types';
import {
  type RegionGapOptions,
  regionGapSize,
  withGapSize,
} from '../../engines/geometry/planar-map/region-gaps';
import { onlyMoves, placedOn, transformPaint } from '../../engines/paint/transform-paint';
import { closedGaps, regionMap } from './region-map';
import { entryFaces } from './region-paint';
import {
  type FaceEntry,
  type PaintRegionsNode,
  type PaintRegionsRecord,
  regionGapsOf,
} from './region-records';

/** Transforms the stored paint together with the sources, including gradients placed on faces. */
export function transformRegionPaint(
  group: PaintRegionsNode,
  matrix: Matrix,
  options: TransformOptions,
  doc: DocumentView,
): NodePatch {
  const move = ([x, y]: Pair): Pair => {
    const moved = applyMatrix(matrix, x, y);
    return [roundTo(moved.x, 3), roundTo(moved.y, 3)];
  };
  const follow = (paint: Paint | null) => transformPaint(paint, matrix, null, options);
  const scale = options.scaleStrokes ? matrixScaleFactor(matrix) : 1;
  const { live } = group;
  const moved: PaintRegionsRecord = {
    ...live,
    faces: (onlyMoves(matrix) ? live.faces : placedFaces(doc, group)).map(entry => ({
      ...entry,
      fill: follow(entry.fill),
      pts: entry.pts.map(move),
    })),
    edges: live.edges.map(entry => ({
      ...entry,
      stroke: follow(entry.stroke),
      strokeWidth: entry.strokeWidth * scale,
      ...(entry.dash && { dash: entry.dash.map(length => length * scale) }),
      ...(entry.dashOffset && { dashOffset: entry.dashOffset * scale }),
      pts: entry.pts.map(move),
    })),
    ...(!onlyMoves(matrix) && { gaps: scaledGaps(doc, group, matrix) }),
  };
  return { live: moved };
}

/** Cached, because it is needed at each step of a drag. */
const closed = new WeakMap<PaintRegionsNode, ReturnType<typeof closedGaps>>();

/**
 * Scales the gap size with the artwork. All closed gaps stay closed; otherwise the paint of their faces would
 * be lost.
 */
function scaledGaps(
  doc: DocumentView,
  group: PaintRegionsNode,
  matrix: Matrix,
): Partial<RegionGapOptions> | undefined {
  const size = regionGapSize(group.live);
  if (!size) return group.live.gaps;
  const gaps = getOrMake(closed, group, () => closedGaps(doc, group));
  const lengths = gaps.map(({ c }) => {
    const { x, y } = applyLinear(matrix, c[6] - c[0], c[7] - c[1]);
    return Math.hypot(x, y) + PLANAR_EPS;
  });
  const needed = lengths.reduce((most, length) => Math.max(most, length), size * matrixScaleFactor(matrix));
  if (Math.abs(needed - size) < 1e-6) return group.live.gaps;
  return withGapSize(regionGapsOf(group), Math.ceil(needed * 100 - 1e-4) / 100);
}

/** Cached, because each step of a drag starts from the same group. */
const placed = new WeakMap<PaintRegionsNode, readonly FaceEntry[]>();

/**
 * Returns the fills with gradients placed on their faces. An entry for several faces is split, because each
 * needs its own gradient.
 */
function placedFaces(doc: DocumentView, group: PaintRegionsNode): readonly FaceEntry[] {
  return getOrMake(placed, group, () => group.live.faces.flatMap(entry => placedEntry(doc, group, entry)));
}

function placedEntry(doc: DocumentView, group: PaintRegionsNode, entry: FaceEntry): FaceEntry[] {
  const { fill, pts } = entry;
  if (!fill || fill.type === 'solid' || fill.type === 'pattern') return [entry];
  const map = regionMap(doc, group);
  const points = new Map<number, Pair[]>();
  entryFaces(map, entry).forEach((face, i) => {
    points.set(face, [...(points.get(face) ?? []), pts[i]]);
  });
  return Array.from(points, ([face, own]) => {
    const bounds = map.faces[face]?.bounds;
    return { pts: own, fill: bounds ? placedOn(fill, bounds) : fill };
  });
}
