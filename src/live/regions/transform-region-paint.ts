import { roundTo } from '../../base/numbers';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { DocumentView } from '../../core/document/document-view';
import type { NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { applyMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { Pair } from '../../geometry/engine/planar-map/planar-types';
import { regionMap } from '../../geometry/engine/planar-map/region-map';
import { onlyMoves, placedOn, transformPaint } from '../../paint/model/transform-paint';
import { entryFaces } from './region-paint';
import type { FaceEntry, PaintRegionsNode, PaintRegionsRecord } from './region-records';

/** Has the stored paint follow the sources through a matrix; what lies on a face turns and stretches with it. */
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
  };
  return { live: moved };
}

/** Asked for with each step of a drag, which goes on from the same group. */
const placed = new WeakMap<PaintRegionsNode, readonly FaceEntry[]>();

/** The fills with gradients that say where they lie: of several faces, each has its own then. */
function placedFaces(doc: DocumentView, group: PaintRegionsNode): readonly FaceEntry[] {
  let faces = placed.get(group);
  if (!faces) placed.set(group, (faces = group.live.faces.flatMap(entry => placedEntry(doc, group, entry))));
  return faces;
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
