import { frameAngleOf } from '../../core/bounds/frame-angle';
import { normalizeAngle } from '../../core/bounds/rects';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { liveShapeOutlineKeepingCorners } from '../../core/geometry/shapes';
import type { CornerRecord, LiveShape } from '../../core/geometry/types';
import { changeInStep } from '../../editing/operations/held-step';

export type LiveShapeKind = LiveShape['kind'];

/** A path that is a live shape. */
export type ShapedPath<Shape extends LiveShape = LiveShape> = PathNode & { shape: Shape };

type FieldsOf<Shape> = Shape extends Shape ? Partial<Omit<Shape, 'kind'>> : never;
type UnionToIntersection<T> = (T extends T ? (each: T) => void : never) extends (all: infer All) => void
  ? All
  : never;
/** Changes to a shape of any kind. Undefined removes a field. */
export type ShapePatch = Partial<UnionToIntersection<FieldsOf<LiveShape>>>;

const KINDS: ReadonlySet<string> = new Set(['rect', 'ellipse', 'polygon', 'star', 'line']);

/** Returns the selected live shape, or null unless it is the only selected node. */
export function liveShapeTarget(editor: Editor | null): ShapedPath | null {
  if (editor?.selection.size !== 1) return null;
  const [id] = editor.selection;
  const node = editor.doc.get(id!);
  return node?.type === 'path' && node.shape && KINDS.has(node.shape.kind) ? (node as ShapedPath) : null;
}

/** Changes a shape and updates its path, in one undo step. `live` steps of the same gesture merge. */
export function changeShape({ doc }: Editor, id: string, patch: ShapePatch, live = false): void {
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
export function changeCorners({ doc }: Editor, id: string, patch: Partial<CornerRecord>, live = false): void {
  const node = doc.get(id);
  if (node?.type !== 'path') return;
  const { r, type, rounding } = { ...firstCorner(node), ...patch };
  const corner: CornerRecord = { r, type, ...(rounding === 'relative' && { rounding }) };
  const anchors = node.anchors.map(({ corner: _, ...anchor }) =>
    r > 0 || type !== 'round' ? { ...anchor, corner: { ...corner } } : anchor,
  );
  changeInStep(doc, 'Round Corners', live ? `corners-${id}` : null, () => doc.update(id, { anchors }));
}

export function firstCorner(node: PathNode): CornerRecord & { type: NonNullable<CornerRecord['type']> } {
  return { r: 0, ...node.anchors[0]?.corner, type: node.anchors[0]?.corner?.type ?? 'round' };
}

/** Converts a live shape to a plain path without changing its appearance. */
export function expandShape({ doc }: Editor, id: string): void {
  if (doc.has(id)) doc.transact('Expand Shape', () => doc.update(id, { shape: undefined }));
}

function angleOf(shape: LiveShape): number {
  return ('angle' in shape && shape.angle) || 0;
}
