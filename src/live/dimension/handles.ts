import type { NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { squaredDistanceToSpan } from '../../core/geometry/fit-curves';
import type { Point } from '../../core/geometry/types';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import type { App } from '../../shell/app/app';
import { dragWidget } from '../../tools/widgets/widget-drag';
import { dimensionToolSettings, selectedDimensions } from './dimension-choices';
import { dimensionLayout } from './dimension-layout';
import type { DimensionNode, HeldPoint } from './dimension-record';
import {
  add,
  angleFrom,
  bisector,
  dimensionDirection,
  distance,
  dot,
  middle,
  normalAngle,
  normalOf,
  subtract,
  towards,
  unit,
} from './dimension-vectors';
import { attachmentOf, dimensionGeometry, holdsOf } from './held-points';
import type { DimensionLayout } from './layout-parts';
import { dimensionSnapContext, pickDimensionPoint } from './pick-point';

/** A part of a selected dimension that can be dragged. */
export interface DimensionHandle {
  node: DimensionNode;
  part: HeldPoint | 'label' | 'line';
  layout: DimensionLayout;
}

/** Returns the draggable points of a dimension, in the order in which they were added. */
export function pointHandles({ kind }: DimensionNode): readonly HeldPoint[] {
  return kind === 'angular' ? ['vertex', 'p1', 'p2'] : ['p1', 'p2'];
}

/**
 * Returns the topmost handle of the selected dimensions under the pointer. Returns null in read-only
 * documents.
 */
export function hitDimensionHandle(editor: Editor, event: ToolEvent): DimensionHandle | null {
  if (editor.doc.readOnly) return null;
  for (const node of selectedDimensions(editor).reverse()) {
    const layout = dimensionGeometry(editor.doc, node);
    const part = partAt(editor, event, node, layout);
    if (part) return { node, part, layout };
  }
  return null;
}

function partAt(
  editor: Editor,
  event: ToolEvent,
  node: DimensionNode,
  { effective, label, track }: DimensionLayout,
): DimensionHandle['part'] | null {
  const point = pointHandles(node).find(part => {
    const place = effective[part];
    const at = place && editor.view.toScreen(place.x, place.y);
    return at && distance(at, { x: event.sx, y: event.sy }) <= reachOf(event, 6);
  });
  if (point) return point;
  const along = towards(label.angle);
  const fromLabel = subtract(event, label);
  const room = hitTolerance(editor, reachOf(event, 2));
  const isOnLabel =
    Math.abs(dot(fromLabel, along)) <= label.w / 2 + room &&
    Math.abs(dot(fromLabel, normalOf(along))) <= label.h / 2 + room;
  if (isOnLabel) return 'label';
  const reach = hitTolerance(editor, reachOf(event, 4)) ** 2;
  const isOnLine = track.some((to, i) => i > 0 && squaredDistanceToSpan(event, track[i - 1], to) <= reach);
  return isOnLine ? 'line' : null;
}

/** Drags a part of a dimension as a single undo step. Each move is calculated from the original dimension. */
export function dimensionHandleDrag(
  app: Pick<App, 'prefs'>,
  editor: Editor,
  { node, part, layout }: DimensionHandle,
  press: ToolEvent,
): Gesture {
  const { doc } = editor;
  const { associative } = dimensionToolSettings(app);
  const from: DimensionNode = { ...node, ...layout.effective };
  const follow =
    part === 'line' || (part === 'label' && node.kind === 'radial')
      ? (event: ToolEvent) => ({ at: { x: event.x, y: event.y } })
      : part === 'label'
        ? (event: ToolEvent) => ({ labelShift: (node.labelShift ?? 0) + slideOf(layout, press, event) })
        : followPoint(editor, from, part, associative);
  return dragWidget(editor, {
    label: 'Edit Dimension',
    follow(event) {
      const patch: Partial<DimensionNode> = { ...layout.effective, ...follow(event) };
      return {
        text: dimensionGeometry(doc, { ...node, ...patch }).text,
        change: () => doc.update(node.id, patch as NodePatch),
      };
    },
  });
}

/** Returns how far a label moves along its line or arc when the pointer moves. */
function slideOf({ effective: { vertex }, radius, dir }: DimensionLayout, from: Point, to: Point): number {
  if (vertex && radius) return normalAngle(angleFrom(vertex, to) - angleFrom(vertex, from)) * radius;
  return dir ? dot(subtract(to, from), dir) : 0;
}

/**
 * Moves a point like the Dimension tool: it snaps, and is attached to the object it is dropped on instead of
 * its previous one.
 */
function followPoint(
  editor: Editor,
  from: DimensionNode,
  part: HeldPoint,
  associative: boolean,
): (event: ToolEvent) => Partial<DimensionNode> {
  const snap = dimensionSnapContext(editor);
  const others = holdsOf(from).filter(([held]) => held !== part);
  const base = shiftBase(from, part);
  return event => {
    const { ref, guides, x, y } = pickDimensionPoint(editor, event, snap, base, associative);
    editor.alignmentGuides = guides;
    return {
      ...moveDimensionPoint(from, part, { x, y }),
      attach: attachmentOf(from.id, ref ? [...others, [part, ref]] : others),
    };
  };
}

/** Returns the point relative to which Shift constrains the drag to multiples of 45°. */
function shiftBase({ kind, p1, p2, vertex }: DimensionNode, part: HeldPoint): Point | null {
  if (kind === 'linear') return part === 'p1' ? p2 : p1;
  if (kind === 'angular') return part === 'vertex' ? null : (vertex ?? null);
  return part === 'p2' ? p1 : null;
}

/** Moves a point of a dimension with up-to-date points. Keeps the distance of the line, arc or label. */
function moveDimensionPoint(dimension: DimensionNode, part: HeldPoint, point: Point): Partial<DimensionNode> {
  const moved = { ...dimension, [part]: point };
  return { [part]: point, at: placeAfter(dimension, moved) };
}

function placeAfter(old: DimensionNode, now: DimensionNode): Point | undefined {
  const { at, vertex } = old;
  if (!at) return undefined;
  if (old.kind === 'angular' && vertex && now.vertex) {
    const isReflex = dimensionLayout(old).value > 180 + 1e-9;
    const direction = bisector(now.vertex, now.p1, now.p2) + (isReflex ? Math.PI : 0);
    return add(now.vertex, towards(direction), distance(at, vertex));
  }
  if (old.kind === 'radial') {
    const dir = unit(subtract(old.p2, old.p1));
    return add(now.p2, unit(subtract(now.p2, now.p1), dir), dot(subtract(at, old.p2), dir));
  }
  const normal = (of: DimensionNode) => normalOf(dimensionDirection(of, of.p1, of.p2));
  const offset = dot(subtract(at, middle(old.p1, old.p2)), normal(old));
  return add(middle(now.p1, now.p2), normal(now), offset);
}
