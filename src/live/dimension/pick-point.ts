import { geometricBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import { leftOut } from '../../core/document/edited-in-place';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { AlignmentGuides } from '../../core/editor/editor-types';
import { constrainAngle, constrainTo45, hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point, Rect } from '../../core/geometry/types';
import { showsChildrenInPlace } from '../../core/live/live-kinds';
import { reachOf } from '../../editing/gestures/gesture';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints, isDot, type SnapContext } from '../../editing/gestures/snap-points';
import { type DimensionRef, dimensionsIn, isDimension } from './dimension-record';
import { resolveDimensionAttachment } from './held-points';

/** A measured point and the object that it is attached to. */
export interface PickedPoint extends Point {
  ref: DimensionRef | null;
}

/** Returns the snap targets for dimensions, which exclude other dimensions. */
export function dimensionSnapContext(editor: Editor): SnapContext {
  const dimensions = dimensionsIn(editor.doc).map(({ id }) => id);
  return collectSnapPoints(editor, new Set(dimensions));
}

/**
 * Returns the point under the pointer after snapping. Shift constrains it to multiples of 45° from `base` and
 * doesn't attach it.
 */
export function pickDimensionPoint(
  editor: Editor,
  event: ToolEvent,
  snap: SnapContext,
  base: Point | null,
  associative: boolean,
): PickedPoint & { guides: AlignmentGuides } {
  if (event.shift && base) {
    const at = constrainTo45(base.x, base.y, event.x, event.y, constrainAngle(editor));
    return { ...at, ref: null, guides: { lines: [], labels: [] } };
  }
  const { x, y, lines, labels, snapped } = snapPoint(editor, event.x, event.y, snap);
  const guides = { lines, labels };
  const reach = snapped ? 0.001 : hitTolerance(editor, reachOf(event, 3));
  const ref = associative ? nearestAttachPoint(editor, { x, y }, reach) : null;
  const held = ref && resolveDimensionAttachment(editor.doc, ref);
  return held ? { ...held, ref, guides } : { x, y, ref: null, guides };
}

/** Returns the nearest point that a dimension can be attached to, also of locked objects. */
function nearestAttachPoint(editor: Editor, point: Point, reach: number): DimensionRef | null {
  const { doc } = editor;
  let found: DimensionRef | null = null;
  let least = reach;
  const absent = leftOut(doc);
  doc.walk(node => {
    if (node.hidden || isDimension(node) || absent.has(node.id)) return false;
    if (node.type === 'layer' || node.type === 'compound') return true;
    if (node.type === 'group') return showsChildrenInPlace(node);
    const bounds = geometricBounds(doc, node);
    if (!bounds || !isNear(bounds, point, least)) return false;
    const dot = isDot(node, bounds, editor);
    if (node.type === 'path' && !dot)
      node.anchors.forEach((anchor, i) => {
        const away = Math.hypot(anchor.x - point.x, anchor.y - point.y);
        if (away > least) return;
        least = away;
        found = { id: node.id, anchor: i };
      });
    if (!hasBox(doc, node) || bounds.w + bounds.h <= 0) return false;
    const places = dot ? [0.5] : [0, 0.5, 1];
    for (const fx of places)
      for (const fy of places) {
        const away = Math.hypot(bounds.x + fx * bounds.w - point.x, bounds.y + fy * bounds.h - point.y);
        if (away >= least - 1e-9) continue;
        least = away;
        found = { id: node.id, box: [fx, fy] };
      }
    return false;
  });
  return found;
}

/** Returns the center of the pressed ellipse and the pressed point on it. */
export function pickCirclePoints(
  editor: Editor,
  event: ToolEvent,
  associative: boolean,
): [PickedPoint, PickedPoint] | null {
  const { doc } = editor;
  const node = hitTestDocument(doc, event.x, event.y, hitTolerance(editor, reachOf(event, 3)));
  const bounds = node && isEllipse(doc, node) ? geometricBounds(doc, node) : null;
  if (!node || !bounds) return null;
  const { x, y, w, h } = bounds;
  const center = { x: x + w / 2, y: y + h / 2 };
  if (Math.hypot(event.x - center.x, event.y - center.y) <= hitTolerance(editor, reachOf(event, 6)))
    return null;
  const turn = Math.atan2((event.y - center.y) / (h / 2), (event.x - center.x) / (w / 2));
  const [u, v] = [0.5 + 0.5 * Math.cos(turn), 0.5 + 0.5 * Math.sin(turn)];
  const hold = (fx: number, fy: number): DimensionRef | null =>
    associative ? { id: node.id, box: [fx, fy] } : null;
  return [
    { ...center, ref: hold(0.5, 0.5) },
    { x: x + u * w, y: y + v * h, ref: hold(u, v) },
  ];
}

function isEllipse(doc: DocumentView, node: Node): boolean {
  const bounds = geometricBounds(doc, node);
  if (node.type !== 'path' || !node.closed || !bounds || bounds.w < 1e-6 || bounds.h < 1e-6) return false;
  if (node.shape?.kind === 'ellipse') return true;
  const { x, y, w, h } = bounds;
  const far = (at: Point) => Math.hypot((at.x - x - w / 2) / (w / 2), (at.y - y - h / 2) / (h / 2));
  return node.anchors.length >= 4 && node.anchors.every(anchor => Math.abs(far(anchor) - 1) < 0.02);
}

function hasBox(doc: DocumentView, node: Node): boolean {
  if (node.type === 'path') return doc.get(node.parent ?? '')?.type !== 'compound';
  return ['text', 'image', 'instance'].includes(node.type);
}

const isNear = ({ x, y, w, h }: Rect, point: Point, reach: number): boolean =>
  point.x >= x - reach && point.x <= x + w + reach && point.y >= y - reach && point.y <= y + h + reach;
