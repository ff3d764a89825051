import { frameAngleOf } from '../../core/bounds/frame-angle';
import { normalizeAngle } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { liveShapeOutlineKeepingCorners } from '../../core/geometry/shapes';
import type {
  Anchor,
  CornerRecord,
  CornerType,
  EllipseShape,
  LineShape,
  LiveShape,
  PolygonShape,
  RectShape,
  StarShape,
} from '../../core/geometry/types';
import { changeInStep } from '../../editing/operations/held-step';

export type LiveShapeKind = LiveShape['kind'];

/** A path that is a live shape. */
export type ShapedPath<Shape extends LiveShape = LiveShape> = PathNode & { shape: Shape };

type Fields<Shape> = Partial<Omit<Shape, 'kind'>>;
/** Changes to a shape of any kind. Undefined removes a field. */
export type ShapePatch = Fields<RectShape> &
  Fields<EllipseShape> &
  Fields<PolygonShape> &
  Fields<StarShape> &
  Fields<LineShape>;

/** Returns the selected live shape, or null unless it is the only selected node. */
export function liveShapeTarget(editor: Editor | null): ShapedPath | null {
  if (editor?.selection.size !== 1) return null;
  const [id] = editor.selection;
  const node = editor.doc.get(id);
  return node?.type === 'path' && node.shape ? (node as ShapedPath) : null;
}

/** Changes a shape and updates its path, in one undo step. `live` steps of the same gesture merge. */
export function updateLiveShape(doc: Document, id: string, patch: ShapePatch, live = false): void {
  const change = reshaped(doc.get(id), patch);
  if (change) changeInStep(doc, 'Change Shape', live ? `shape-${id}` : null, () => doc.update(id, change));
}

function reshaped(node: Node | undefined, patch: ShapePatch): NodePatch | null {
  if (node?.type !== 'path' || !node.shape) return null;
  const old = node.shape;
  const entries = Object.entries({ ...old, ...patch }).filter(([, value]) => value !== undefined);
  const shape = Object.fromEntries(entries) as unknown as LiveShape;
  const anchors = liveShapeOutlineKeepingCorners(shape, node.anchors);
  if (!anchors) return null;
  const change: NodePatch = { shape, anchors };
  const turned = angleOf(shape) - angleOf(old);
  if (turned) change.frameAngle = normalizeAngle(frameAngleOf(node) + turned);
  return change;
}

/**
 * Applies the same rounding to all corners of a polygon or star: that of the first corner, with the given
 * changes.
 */
export function changeCorners(doc: Document, id: string, patch: Partial<CornerRecord>, live = false): void {
  const node = doc.get(id);
  if (node?.type !== 'path') return;
  const corner = { ...cornerOf(node.anchors[0]), ...patch };
  const anchors = node.anchors.map(anchor => withCorner(anchor, corner));
  changeInStep(doc, 'Round Corners', live ? `corners-${id}` : null, () => doc.update(id, { anchors }));
}

/** A corner record with its type. */
type Corner = CornerRecord & { type: CornerType };

export function cornerOf(anchor: Anchor | undefined): Corner {
  return { r: 0, ...anchor?.corner, type: anchor?.corner?.type ?? 'round' };
}

/** Returns the anchor with another corner. Sharp corners have no record. */
export function withCorner({ corner: _, ...anchor }: Anchor, { r, type, rounding }: Corner): Anchor {
  if (r <= 0 && type === 'round') return anchor;
  const corner: CornerRecord = { r: Math.max(0, r), type };
  if (rounding === 'relative') corner.rounding = rounding;
  return { ...anchor, corner };
}

function angleOf(shape: LiveShape): number {
  return ('angle' in shape && shape.angle) || 0;
}
