import { getOrMake } from '../../base/get-or-make';
import { clamp } from '../../base/numbers';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { frameAnglePatch } from '../../core/bounds/transform-nodes';
import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import { type ArcLengthSampler, drawnPathSampler } from '../../core/geometry/arc-length';
import {
  applyMatrix,
  matrixScaleFactor,
  multiplyMatrix,
  rotateMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import {
  isGuide,
  isOnPath,
  MIN_DISTANCE,
  type OnPathNode,
  type OnPathOptions,
  onPathOptionsOf,
} from './on-path-options';

/** An object and the matrix that moves it to its place. Null if the group has no usable path. */
export interface Placement {
  node: Node;
  matrix: Matrix | null;
}

const samplers = new WeakMap<PathNode, ArcLengthSampler>();

/** Returns the path of a group, which must be one of its children. */
export function guideOf(doc: DocumentView, { live, children }: OnPathNode): PathNode | null {
  // In generated copies, the path has a new id and is found by its source.
  const id = children.find(child => child === live.path || doc.get(child)?.source === live.path);
  const path = id ? doc.get(id) : null;
  return isGuide(path) ? path : null;
}

export function onPathSampler(doc: DocumentView, group: OnPathNode): ArcLengthSampler | null {
  const path = guideOf(doc, group);
  if (!path) return null;
  return getOrMake(samplers, path, () => drawnPathSampler(path));
}

/** Returns the positions of objects as distances along the path. Omits those that don't fit. */
export function onPathPositions(
  options: Partial<OnPathOptions>,
  length: number,
  closed: boolean,
  count: number,
): number[] {
  if (!count || !(length > 0)) return [];
  const { spacing, distance, offset } = onPathOptionsOf(options);
  const start = clamp(offset, 0, 1) * length;
  if (spacing === 'distance') {
    const step = Math.max(MIN_DISTANCE, distance);
    const room = closed ? length - 1e-6 : length - start + 1e-6;
    const positions: number[] = [];
    for (let k = 0; k < count; k++) {
      const way = k * step;
      if (closed ? way >= room : way > room) break;
      positions.push(start + way);
    }
    return positions;
  }
  if (closed) return Array.from({ length: count }, (_, k) => start + (k * length) / count);
  const rest = length - start;
  if (count === 1) return [start + rest / 2];
  return Array.from({ length: count }, (_, k) => start + (k * rest) / (count - 1));
}

/** Returns the placements of the visible objects, in the order of the children. */
export function onPathPlacements(doc: DocumentView, group: OnPathNode): Placement[] {
  const guide = guideOf(doc, group);
  const objects = childRecords(doc, group).filter(node => node !== guide && !node.hidden);
  const sampler = onPathSampler(doc, group);
  if (!sampler) return objects.map(node => ({ node, matrix: null }));
  const options = onPathOptionsOf(group.live);
  const positions = onPathPositions(options, sampler.length, sampler.closed, objects.length);
  return objects.flatMap((node, i) => {
    const position = positions[options.reverse ? objects.length - 1 - i : i];
    const matrix = position === undefined ? null : placeMatrix(doc, node, sampler, position, options);
    return matrix ? { node, matrix } : [];
  });
}

/** Generates the path with the objects in front of it. */
export function generateOnPath(doc: DocumentView, group: Node): GeneratedArtwork {
  if (!isOnPath(group)) return { items: [] };
  const extra = new Map<string, Node>();
  const path = guideOf(doc, group);
  const items = path && !path.hidden ? [path.id] : [];
  for (const { node, matrix } of onPathPlacements(doc, group)) {
    if (!matrix) {
      items.push(node.id);
      continue;
    }
    const copy = transformIntoVirtual(doc, node, matrix, extra, { base: 'oop', patch: { parent: group.id } });
    extra.set(copy.id, copy);
    items.push(copy.id);
  }
  return { items, extra };
}

/**
 * Transforms the path and the objects. Objects that rotate with the path get the matrix without its rotation;
 * otherwise they would rotate twice. Reflections move them to the other side of the path.
 */
export function transformOnPath(
  doc: DocumentView,
  group: Node,
  matrix: Matrix,
): { patch: NodePatch; matrix?: (child: string) => Matrix } | null {
  if (!isOnPath(group)) return null;
  const { live } = group;
  const options = onPathOptionsOf(live);
  const change: Partial<OnPathOptions> = {};
  const scale = matrixScaleFactor(matrix);
  if (options.spacing === 'distance' && Math.abs(scale - 1) > 1e-9)
    change.distance = options.distance * scale;
  const guide = options.rotate && guideOf(doc, group);
  const patch = (): NodePatch => ({
    ...frameAnglePatch(group, matrix),
    ...(Object.keys(change).length && { live: { ...live, ...change } }),
  });
  if (!guide) return { patch: patch() };
  if (matrix[0] * matrix[3] - matrix[1] * matrix[2] < 0) {
    change.align = options.align === 'center' ? 'center' : options.align === 'above' ? 'below' : 'above';
    change.angle = 0 - options.angle;
  }
  const { x, y } = applyMatrix(matrix, guide.anchors[0].x, guide.anchors[0].y);
  const turn = (Math.atan2(matrix[1], matrix[0]) * 180) / Math.PI;
  const unturned = turn ? multiplyMatrix(rotateMatrix(-turn, x, y), matrix) : matrix;
  return { patch: patch(), matrix: child => (child === guide.id ? matrix : unturned) };
}

function placeMatrix(
  doc: DocumentView,
  node: Node,
  sampler: ArcLengthSampler,
  position: number,
  { align, rotate, angle }: OnPathOptions,
): Matrix | null {
  const bounds = geometricBounds(doc, node);
  if (!bounds) return null;
  const place = sampler.at(position);
  const shift = align === 'above' ? -bounds.h / 2 : align === 'below' ? bounds.h / 2 : 0;
  let matrix = translateMatrix(-bounds.x - bounds.w / 2, -bounds.y - bounds.h / 2);
  if (angle) matrix = multiplyMatrix(rotateMatrix(-angle), matrix);
  matrix = multiplyMatrix(translateMatrix(0, shift), matrix);
  if (rotate) matrix = multiplyMatrix(rotateMatrix((place.angle * 180) / Math.PI), matrix);
  return multiplyMatrix(translateMatrix(place.x, place.y), matrix);
}
