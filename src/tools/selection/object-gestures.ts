import { geometricBounds } from '../../core/bounds/node-bounds';
import { fromFramePoint } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { AlignmentGuides } from '../../core/editor/editor-types';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { rotateMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Frame, Point } from '../../core/geometry/types';
import { boundingBoxHandles, type HandleName } from '../../core/render/bounding-box';
import { ANCHOR_REACH } from '../../editing/gestures/anchor-handles';
import {
  alongDirections,
  formatAngle,
  type Gesture,
  isDragged,
  reachOf,
  showDistance,
  showSize,
} from '../../editing/gestures/gesture';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { reachableInRect } from '../../editing/gestures/marquee';
import { marqueeGesture } from '../../editing/gestures/marquee-gesture';
import { snapAlong, snapMove, snapPoint } from '../../editing/gestures/snap';
import { scaleFrameSnapped } from '../../editing/gestures/snap-frame-handle';
import {
  addAnchors,
  collectSnapPoints,
  isDot,
  type SnapContext,
  type SnapPoint,
  SnapPointIndex,
} from '../../editing/gestures/snap-points';
import type { TransformSession } from '../../editing/gestures/transform-session';
import { transformSectionState } from '../properties/transform-section';

/**
 * Creates a gesture that moves the selection, or copies of it while Alt is held. `open` starts the change
 * once the pointer has moved far enough. `click` is called if it hasn't moved.
 */
export function moveObjects(
  editor: Editor,
  press: ToolEvent,
  open: (duplicate: boolean) => TransformSession | null,
  click?: () => void,
): Gesture {
  const box = editor.selectionBounds(false);
  const picked = placeUnder(editor, press);
  let session: TransformSession | null = null;
  let snap: SnapContext | null = null;
  let moved = false;

  /** Snaps the picked point of the object to another point, or otherwise aligns the bounding box. */
  const snapped = ({ x, y }: Point): Point & AlignmentGuides => {
    const at = picked && snapPoint(editor, picked.x + x, picked.y + y, snap);
    // For centers, aligning the bounding box is better, since it includes the edges.
    if (at?.place || (at?.snapped && picked?.kind === 'anchor'))
      return { ...at, x: at.x - picked!.x, y: at.y - picked!.y };
    if (!box) return { x, y, lines: [], labels: [] };
    const { dx, dy, lines, labels } = snapMove(editor, box, x, y, snap);
    return { x: dx, y: dy, lines, labels };
  };
  const displacement = ({ x, y, shift }: ToolEvent): Point => {
    const free = { x: x - press.x, y: y - press.y };
    const along = shift && alongDirections(editor, free.x, free.y);
    const { lines, labels, ...by } = along ? snapAlong(along, along, snapped(along)) : snapped(free);
    editor.alignmentGuides = { lines, labels };
    return by;
  };

  return {
    get movesObjects() {
      return !!session;
    },
    move(event) {
      if (!moved) {
        if (!isDragged(editor, press, event)) return;
        moved = true;
        session = open(event.alt || press.alt);
        // Copies also snap to their originals.
        if (session) snap = collectSnapPoints(editor, new Set(session.ids));
      } else session?.setDuplicate(event.alt);
      if (!session) return;
      const by = displacement(event);
      session.apply(translateMatrix(by.x, by.y));
      showDistance(editor, event, by.x, by.y);
    },
    end() {
      if (moved) session?.commit();
      else click?.();
    },
    cancel: () => session?.cancel(),
  };
}

/**
 * Returns the point by which the selection is dragged: the anchor or center nearest to the pointer, even if
 * other objects cover it.
 */
function placeUnder(editor: Editor, event: ToolEvent): SnapPoint | null {
  const reach = hitTolerance(editor, reachOf(event, ANCHOR_REACH));
  const places: SnapPoint[] = [];
  const seen = new Set<string>();
  const gather = (node: Node | undefined): false => {
    if (!node || seen.has(node.id) || !editor.isInSelection(node.id)) return false;
    seen.add(node.id);
    const bounds = geometricBounds(editor.doc, node);
    if (bounds) {
      const { x, y, w, h } = bounds;
      const dot = isDot(node, bounds, editor);
      // In small objects, every press is near the center, so it doesn't count.
      if (dot || Math.min(w, h) > 4 * reach) places.push({ x: x + w / 2, y: y + h / 2, kind: 'center' });
      if (!dot) addAnchors(places, node);
    }
    // Groups also have a center.
    return gather(editor.doc.get(node.parent ?? ''));
  };
  hitTestDocument(editor.doc, event.x, event.y, reach, { intoCompound: true, filter: gather });
  return new SnapPointIndex(places).nearest(event.x, event.y, reach);
}

/**
 * Creates a gesture that scales the selection by a handle: from the center with Alt, proportionally with
 * Shift.
 */
export function scaleObjects(
  editor: Editor,
  press: ToolEvent,
  session: TransformSession,
  frame: Frame,
  handle: HandleName,
): Gesture {
  const { dx, dy } = boundingBoxHandles(editor, frame)[handle];
  const snap = collectSnapPoints(editor, new Set(session.ids));
  return {
    move(event) {
      // Keep the initial distance between pointer and handle, so that nothing jumps.
      const pointer = { x: event.x - press.x + dx, y: event.y - press.y + dy };
      const proportional = event.shift || (transformSectionState.link && handle.length === 2);
      const options = { fromCenter: event.alt, proportional };
      const { matrix, w, h } = scaleFrameSnapped(editor, frame, handle, pointer, options, snap);
      session.apply(matrix);
      showSize(editor, event, { w, h });
    },
    end: () => session.commit(),
    cancel: () => session.cancel(),
  };
}

/**
 * Creates a gesture that rotates the selection about the center of its frame, in steps of 45 degrees with
 * Shift. `click` is called if the pointer hasn't moved.
 */
export function rotateObjects(
  editor: Editor,
  press: ToolEvent,
  session: TransformSession,
  frame: Frame,
  click?: () => void,
): Gesture {
  const center = fromFramePoint(frame, frame.x + frame.w / 2, frame.y + frame.h / 2);
  const angleAt = ({ x, y }: Point) => (Math.atan2(y - center.y, x - center.x) * 180) / Math.PI;
  const start = angleAt(press);
  let moved = !click;
  return {
    move(event) {
      moved ||= isDragged(editor, press, event);
      if (!moved) return;
      const turned = angleAt(event) - start;
      const angle = event.shift ? Math.round(turned / 45) * 45 : turned;
      session.apply(rotateMatrix(angle, center.x, center.y));
      editor.feedback = { sx: event.sx, sy: event.sy, text: formatAngle(angle) };
    },
    end() {
      if (moved) session.commit();
      else {
        session.cancel();
        click?.();
      }
    },
    cancel: () => session.cancel(),
  };
}

/**
 * Creates a gesture that selects the objects in a marquee. If Shift was held at the press, it toggles them.
 */
export function marqueeObjects(editor: Editor, press: ToolEvent): Gesture {
  return marqueeGesture(editor, press, rect => {
    const targets = new Set<string>();
    for (const { id } of reachableInRect(editor, rect)) {
      const target = editor.selectionTarget(id);
      if (target) targets.add(target.id);
    }
    editor.select(targets, { toggle: press.shift });
  });
}
