import { clamp } from '../../base/numbers';
import type { Document } from '../../core/document/document';
import { insteadOf } from '../../core/document/in-place-of';
import type { Node, PathNode } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import { applyLiveCorners } from '../../core/geometry/corners';
import { subpathBounds } from '../../core/geometry/curves';
import type { Anchor, Rect } from '../../core/geometry/types';
import { type GradientColor, gradientColorAt, gradientGeometry, isGradientPaint } from '../paint/gradient';
import { type MeshOptions, meshFromPath } from './mesh-from-path';
import { type MeshNode, type MeshPoint, makeMeshNode } from './mesh-node';
import { meshColor, recoloredPoint } from './mesh-paints';

/** Whether a node is a path that can be converted to a mesh. */
export function isEditablePath(node: Node | null | undefined): node is PathNode {
  return node?.type === 'path' && node.anchors.length >= 2 && !node.locked;
}

/**
 * Replaces a path with a mesh in the colors of its fill, and returns it. Returns null for members of compound
 * paths and for clipping paths. Must run inside a transaction.
 */
export function convertPathToMesh(
  doc: Document,
  id: string,
  options: Omit<MeshOptions, 'color' | 'opacity'> = {},
): MeshNode | null {
  const node = doc.get(id);
  const parent = node && doc.parentOf(id);
  if (!isEditablePath(node) || parent?.type === 'compound') return null;
  if (parent?.type === 'group' && parent.clip && parent.children.at(-1) === id) return null;
  const outline = drawnOutline(node);
  const bounds = subpathBounds(outline, true);
  if (!bounds?.w || !bounds.h) return null;

  const { fill } = node;
  const solid = fill?.type === 'solid' ? fill : null;
  const grid = meshFromPath(outline, { ...options, color: solid?.color, opacity: solid?.opacity });
  const isFlat = (options.appearance ?? 'flat') === 'flat';
  const own = solid && meshColor(doc, solid);
  const points = grid.points.map((point): MeshPoint => {
    if (own && point.c === own.color) return recoloredPoint(point, own);
    if (!isGradientPaint(fill)) return point;
    const { color, opacity } = samplePaintAt(fill, bounds, point.x, point.y);
    return { ...point, a: opacity, ...(isFlat && { c: color }) };
  });
  const mesh = makeMeshNode(grid.rows, grid.cols, points, lookAsAWhole(node));
  const index = parent?.children?.indexOf(id) ?? -1;
  doc.remove(id);
  const made = insteadOf(node, { node: mesh, descendants: [] });
  return doc.insert(made.node, parent?.id ?? 'root', index < 0 ? undefined : index) as MeshNode;
}

/** Returns the color of a gradient at a position on an object with the given bounds. */
function samplePaintAt(paint: GradientPaint, bounds: Rect, x: number, y: number): GradientColor {
  const { x1, y1, x2, y2, r } = gradientGeometry(paint, bounds);
  const [dx, dy] = [x2 - x1, y2 - y1];
  const length = Math.hypot(dx, dy);
  const [ux, uy] = length ? [dx / length, dy / length] : [1, 0];
  const along = (x - x1) * ux + (y - y1) * uy;
  const across = (y - y1) * ux - (x - x1) * uy;
  if (paint.type === 'linear') return gradientColorAt(paint.stops, clamp(along / (length || 1), 0, 1));
  const aspect = paint.aspect && paint.aspect > 0 ? paint.aspect : 1;
  return gradientColorAt(paint.stops, clamp(Math.hypot(along, across / aspect) / Math.max(r, 1e-9), 0, 1));
}

/**
 * Returns the closed outline of a path's fill, with live corners applied. Open paths are closed with a
 * straight line.
 */
function drawnOutline({ anchors, closed }: PathNode): Anchor[] {
  const drawn = applyLiveCorners(anchors, closed);
  if (closed) return drawn;
  return drawn.map((anchor, i) => ({
    ...anchor,
    ...(i === 0 && { ix: anchor.x, iy: anchor.y }),
    ...(i === drawn.length - 1 && { ox: anchor.x, oy: anchor.y }),
  }));
}

/** Returns the properties that the mesh takes over from the path: all except paints and geometry. */
function lookAsAWhole(node: PathNode): Partial<MeshNode> {
  const { name, opacity, blendMode, effects, hidden, locked, frameAngle, opacityMask } = node;
  const { isolate, knockout, knockoutShape } = node;
  const given = { frameAngle, opacityMask, isolate, knockout, knockoutShape };
  return {
    name,
    opacity,
    blendMode,
    effects,
    hidden,
    locked,
    ...Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)),
  };
}
