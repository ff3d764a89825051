import { roundTo } from '../../base/numbers';
import type { TransformOptions } from '../../core/bounds/transform-options';
import { transformPaint } from '../../core/bounds/transform-paint';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { applyMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { faceSubpaths, subpathThrough } from '../../geometry/engine/planar-map/planar-lookup';
import type { Pair, PlanarFace, PlanarMap } from '../../geometry/engine/planar-map/planar-types';
import { resolveRegionPaint } from './region-paint';
import { isPaintRegions, type PaintRegionsNode, type PaintRegionsRecord } from './region-records';
import { strokeChains } from './stroke-chains';

const NO_PAINT = { fill: null, stroke: null, strokeWidth: 0 };
const newRegionId = () => newVirtualId('rg');

/** The painted faces, and above them the stroked edges. The sources themselves aren't drawn. */
export function generatePaintRegions(doc: DocumentView, group: Node): GeneratedArtwork {
  if (!isPaintRegions(group)) return { items: [] };
  const { map, fills, strokes } = resolveRegionPaint(doc, group);
  const extra = new Map<string, Node>();
  const add = (node: Node): string => {
    extra.set(node.id, node);
    return node.id;
  };
  const faces = map.faces.flatMap(face => {
    const fill = fills[face.id];
    return fill ? add(faceShape(map, face, fill, group.id, add)) : [];
  });
  const lines = strokeChains(map, strokes).map(({ cubics, closed, style, owner }) => {
    const { anchors } = subpathThrough(cubics, closed);
    const source = owner ?? group.id;
    return add(createPath(anchors, closed, { ...style, fill: null }, { id: newRegionId(), source }));
  });
  const items = [
    { name: 'Fills', children: faces },
    { name: 'Strokes', children: lines },
  ].flatMap(({ name, children }) => {
    if (!children.length) return [];
    const id = newRegionId();
    for (const child of children) extra.set(child, { ...extra.get(child)!, parent: id } as Node);
    const plain = { opacity: 1, blendMode: 'normal' as const, effects: [] };
    return add(createGroup(children, { id, name, parent: group.id, ...plain }));
  });
  return { items, extra };
}

function faceShape(
  map: PlanarMap,
  face: PlanarFace,
  fill: Paint,
  source: string,
  add: (node: Node) => string,
): Node {
  const subpaths = faceSubpaths(map, face);
  const id = newRegionId();
  const painted = { ...NO_PAINT, fill };
  if (subpaths.length === 1) return createPath(subpaths[0].anchors, true, painted, { id, source });
  const children = subpaths.map(({ anchors }) =>
    add(createPath(anchors, true, NO_PAINT, { id: newRegionId(), parent: id })),
  );
  return createCompound(children, painted, { id, source, fillRule: 'evenodd' });
}

/** Has the stored paint follow the sources through a matrix. */
export function transformRegionPaint(
  group: PaintRegionsNode,
  matrix: Matrix,
  options: TransformOptions,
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
    faces: live.faces.map(entry => ({ ...entry, fill: follow(entry.fill), pts: entry.pts.map(move) })),
    edges: live.edges.map(entry => ({
      ...entry,
      stroke: follow(entry.stroke),
      strokeWidth: entry.strokeWidth * scale,
      pts: entry.pts.map(move),
    })),
  };
  return { live: moved };
}
