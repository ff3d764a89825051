import type { CompoundNode, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { reachOf } from '../../editing/gestures/gesture';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { isUniformProfile, normalizeWidthProfile } from '../../engines/brushes/width-profile';
import { hasEditableWidths, placeOnStroke, pointPlaces, type WidthSide, widthLines } from './width-strokes';

/**
 * A part of a stroke that the Width tool can drag: a width point, one of its sides, or the stroke in between.
 */
export type WidthPart = { node: PathNode | CompoundNode; line: number } & (
  | { kind: 'side'; index: number; side: WidthSide }
  | { kind: 'center'; index: number }
  | { kind: 'stroke'; t: number }
);

/** In screen pixels. */
const HANDLE_REACH = 6;
const OBJECT_REACH = 3;
const STROKE_MARGIN = 4;

/** Returns the part under the pointer. Width points are visible, and can be hit, on the nodes in `shown`. */
export function widthPartAt(editor: Editor, event: ToolEvent, shown: Iterable<string>): WidthPart | null {
  const { doc } = editor;
  for (const id of shown) {
    const node = doc.get(id);
    const part = hasEditableWidths(node) && !doc.isLocked(id) && pointPartAt(editor, event, node);
    if (part) return part;
  }
  const reach = (pixels: number) => hitTolerance(editor, reachOf(event, pixels));
  const node = hitTestDocument(doc, event.x, event.y, reach(OBJECT_REACH), {
    filter: each => hasEditableWidths(each) && editor.inIsolation(each.id),
  });
  if (!hasEditableWidths(node)) return null;
  // With touch input, there is no hover that would have shown the points before.
  const held = pointPartAt(editor, event, node);
  if (held) return held;
  const place = placeOnStroke(doc, node, event, reach(STROKE_MARGIN));
  if (!place) return null;
  const { length } = widthLines(doc, node)[place.line].spine;
  const near = Math.min(reach(HANDLE_REACH) / length, 0.1);
  return { kind: 'stroke', node, line: place.line, t: endNear(place.t, near) };
}

/**
 * Returns the position, or the nearby end of the path. Profiles always have points at both ends, even if they
 * aren't shown.
 */
function endNear(t: number, near: number): number {
  if (t <= near) return 0;
  return t >= 1 - near ? 1 : t;
}

function pointPartAt(editor: Editor, event: ToolEvent, node: PathNode | CompoundNode): WidthPart | null {
  if (isUniformProfile(node.widthProfile)) return null;
  const reach = hitTolerance(editor, reachOf(event, HANDLE_REACH));
  const isNear = ({ x, y }: Point) => Math.hypot(x - event.x, y - event.y) <= reach;
  const points = normalizeWidthProfile(node.widthProfile);
  const lines = widthLines(editor.doc, node);
  for (let line = 0; line < lines.length; line++)
    for (let index = points.length - 1; index >= 0; index--) {
      const places = pointPlaces(lines[line], points[index]);
      if (isNear(places.l)) return { kind: 'side', node, line, index, side: 'l' };
      if (isNear(places.r)) return { kind: 'side', node, line, index, side: 'r' };
      if (isNear(places.center)) return { kind: 'center', node, line, index };
    }
  return null;
}
