import { deepEqual } from '../../base/equal';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { type EdgeLine, type FaceOutline, lineAlong } from '../../engines/geometry/planar-map/face-outlines';
import { trimPathEnds } from '../../engines/paint/arrowheads';
import { faceSeams, type Seam } from './face-seams';
import { type RegionPaint, resolveRegionPaint } from './region-paint';
import { type EdgeStyle, isPaintRegions } from './region-records';
import { type StrokeChain, strokeChains } from './stroke-chains';

export { transformRegionPaint } from './transform-region-paint';

const NO_PAINT = { fill: null, stroke: null, strokeWidth: 0 };
const newRegionId = () => newVirtualId('rg');

/** Generates the painted faces, with the strokes of the edges in front. */
export function generatePaintRegions(doc: DocumentView, group: Node): GeneratedArtwork {
  return regionArtwork(doc, group, faceSeams);
}

/**
 * Like `generatePaintRegions`, but without seams, which would stay behind when a shape is moved or deleted.
 */
export function expandedRegions(doc: DocumentView, group: Node): GeneratedArtwork {
  return regionArtwork(doc, group, () => []);
}

function regionArtwork(
  doc: DocumentView,
  group: Node,
  seamsOf: (paint: RegionPaint) => Seam[],
): GeneratedArtwork {
  if (!isPaintRegions(group)) return { items: [] };
  const paint = resolveRegionPaint(doc, group);
  const { map, fills, strokes } = paint;
  const extra = new Map<string, Node>();
  const add = (node: Node): string => {
    extra.set(node.id, node);
    return node.id;
  };
  // Constant ids, so that unchanged shapes can keep their parent.
  const [fillsId, strokesId, seamsId] = ['fills', 'strokes', 'seams'].map(part => `${group.id}~${part}`);
  const faces = map.faces.flatMap(face => {
    const fill = fills[face.id];
    if (!fill) return [];
    const [shape, ...members] = faceShape(face.outline, fill, group.id, fillsId);
    members.forEach(add);
    return add(shape);
  });
  const drawn = (chain: StrokeChain | Seam, parent: string): string =>
    add(chainShape(lineAlong(map.edges, chain.halves), chain, { source: chain.owner ?? group.id, parent }));
  const lines = strokeChains(map, strokes).map(chain => drawn(chain, strokesId));
  const seams = seamsOf(paint).map(seam => drawn(seam, seamsId));
  const plain = { parent: group.id, opacity: 1, blendMode: 'normal' as const, effects: [] };
  if (seams.length)
    faces.unshift(
      add(createGroup(seams, { ...plain, id: seamsId, name: 'Seams', parent: fillsId, isSeams: true })),
    );
  const items: string[] = [];
  if (faces.length) items.push(add(createGroup(faces, { id: fillsId, name: 'Fills', ...plain })));
  if (lines.length) items.push(add(createGroup(lines, { id: strokesId, name: 'Strokes', ...plain })));
  return { items, extra };
}

interface KnownShape {
  fill: Paint;
  parent: string;
  nodes: readonly Node[];
}

const shapes = new WeakMap<FaceOutline, KnownShape>();

/** Returns the shape of a face and its members, if any. Returns the same records until its look changes. */
function faceShape(outline: FaceOutline, fill: Paint, source: string, parent: string): readonly Node[] {
  const known = shapes.get(outline);
  if (known?.fill === fill && known.parent === parent) return known.nodes;
  const nodes = newFaceShape(outline, fill, { id: newRegionId(), source, parent });
  shapes.set(outline, { fill, parent, nodes });
  return nodes;
}

function newFaceShape(
  { subpaths }: FaceOutline,
  fill: Paint,
  place: { id: string; source: string; parent: string },
): Node[] {
  const painted = { ...NO_PAINT, fill };
  if (subpaths.length === 1) return [createPath(subpaths[0].anchors, true, painted, place)];
  const members = subpaths.map(({ anchors }) =>
    createPath(anchors, true, NO_PAINT, { id: newRegionId(), parent: place.id }),
  );
  const ids = members.map(({ id }) => id);
  return [createCompound(ids, painted, { ...place, fillRule: 'evenodd' }), ...members];
}

interface KnownLine {
  style: EdgeStyle;
  insets: Seam['insets'];
  shape: Node;
}

const lineShapes = new WeakMap<EdgeLine, KnownLine>();
const WHOLE: Seam['insets'] = [0, 0];

/** Returns the shape of a stroked line. Returns the same record until its look changes. */
function chainShape(
  line: EdgeLine,
  { closed, style, insets = WHOLE }: StrokeChain & Partial<Seam>,
  place: { source: string; parent: string },
): Node {
  const known = lineShapes.get(line);
  const isSame = known?.shape.source === place.source && known.shape.parent === place.parent;
  if (isSame && deepEqual(known.insets, insets) && deepEqual(known.style, style)) return known.shape;
  const { anchors } = line.subpath(closed);
  const shown = insets[0] || insets[1] ? trimPathEnds(anchors, ...insets) : anchors;
  const shape = createPath(shown, closed, { ...style, fill: null }, { id: newRegionId(), ...place });
  lineShapes.set(line, { style, insets, shape });
  return shape;
}
