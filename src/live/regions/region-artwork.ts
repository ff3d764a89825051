import { deepEqual } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Subpath } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { type EdgeLine, type FaceOutline, lineAlong } from '../../engines/geometry/planar-map/face-outlines';
import { faceSeams, type Seams } from './face-seams';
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
  return regionArtwork(doc, group, () => ({ lines: [], around: [] }));
}

function regionArtwork(
  doc: DocumentView,
  group: Node,
  seamsOf: (paint: RegionPaint) => Seams,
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
  const drawn = (chain: StrokeChain, parent: string): string =>
    add(chainShape(lineAlong(map.edges, chain.halves), chain, { source: chain.owner ?? group.id, parent }));
  const lines = strokeChains(map, strokes).map(chain => drawn(chain, strokesId));
  const plain = { parent: group.id, opacity: 1, blendMode: 'normal' as const, effects: [] };
  const { lines: seams, around } = seamsOf(paint);
  if (seams.length) {
    const subpaths = around.map(({ halves, closed }) => lineAlong(map.edges, halves).subpath(closed));
    const clip = newFaceShape(subpaths, null, { id: `${seamsId}~clip`, source: group.id, parent: seamsId });
    const members = [...seams.map(seam => drawn(seam, seamsId)), ...clip.map(add).slice(0, 1)];
    const kind = { name: 'Seams', clip: true, isSeams: true } as const;
    faces.unshift(add(createGroup(members, { ...plain, id: seamsId, parent: fillsId, ...kind })));
  }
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
  const nodes = newFaceShape(outline.subpaths, fill, { id: newRegionId(), source, parent });
  shapes.set(outline, { fill, parent, nodes });
  return nodes;
}

function newFaceShape(
  subpaths: readonly Subpath[],
  fill: Paint | null,
  place: { id: string; source: string; parent: string },
): Node[] {
  const painted = { ...NO_PAINT, fill };
  // The common outline of several faces, which has no fill, can touch itself.
  if (fill && subpaths.length === 1) return [createPath(subpaths[0].anchors, true, painted, place)];
  const members = subpaths.map(({ anchors }) =>
    createPath(anchors, true, NO_PAINT, { id: newRegionId(), parent: place.id }),
  );
  const ids = members.map(({ id }) => id);
  return [createCompound(ids, painted, { ...place, fillRule: 'evenodd' }), ...members];
}

interface KnownLine {
  style: EdgeStyle;
  shape: Node;
}

/** The shapes along each line by their parents: a stroke and its seam often run along the same line. */
const lineShapes = new WeakMap<EdgeLine, Map<string, KnownLine>>();

/** Returns the shape of a stroked line. Returns the same record until its look changes. */
function chainShape(
  line: EdgeLine,
  { closed, style }: StrokeChain,
  place: { source: string; parent: string },
): Node {
  const shapes = getOrMake(lineShapes, line, () => new Map<string, KnownLine>());
  const known = shapes.get(place.parent);
  if (known?.shape.source === place.source && deepEqual(known.style, style)) return known.shape;
  const { anchors } = line.subpath(closed);
  const shape = createPath(anchors, closed, { ...style, fill: null }, { id: newRegionId(), ...place });
  shapes.set(place.parent, { style, shape });
  return shape;
}
