import { frameAngleOf } from '../../core/bounds/frame-angle';
import { normalizeAngle } from '../../core/bounds/rects';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { liveShapeOutlineKeepingCorners } from '../../core/geometry/shapes';
import type { CornerRecord, LiveShape } from '../../core/geometry/types';
import { changeInStep } from '../../editing/operations/held-step';

export type LiveShapeKind = LiveShape['kind'];

/** A path that still knows the shape it was drawn as. */
export type ShapedPath<Shape extends LiveShape = LiveShape> = PathNode & { shape: Shape };

type FieldsOf<Shape> = Shape extends Shape ? Partial<Omit<Shape, 'kind'>> : never;
type UnionToIntersection<T> = (T extends T ? (each: T) => void : never) extends (all: infer All) => void
  ? All
  : never;
/** Changed fields of a shape of any kind; a field set to undefined is removed. */
export type ShapePatch = Partial<UnionToIntersection<FieldsOf<LiveShape>>>;

const KINDS: ReadonlySet<string> = new Set(['rect', 'ellipse', 'polygon', 'star', 'line']);

/** The live shape that numbers can edit: the only selected node. */
export function liveShapeTarget(editor: Editor | null): ShapedPath | null {
  if (editor?.selection.size !== 1) return null;
  const [id] = editor.selection;
  const node = editor.doc.get(id!);
  return node?.type === 'path' && node.shape && KINDS.has(node.shape.kind) ? (node as ShapedPath) : null;
}

/** Changes a shape and draws its path anew, in one undo step; `live` steps of one gesture merge. */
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

/** Gives all corners of a polygon or star the same rounding, that of the first one with the changes laid over it. */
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

/** Makes a plain path of a shape; it looks the same. */
export function expandShape({ doc }: Editor, id: string): void {
  if (doc.has(id)) doc.transact('Expand Shape', () => doc.update(id, { shape: undefined }));
}

function angleOf(shape: LiveShape): number {
  return ('angle' in shape && shape.angle) || 0;
}
