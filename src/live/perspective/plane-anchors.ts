/*
 * Lets anchors, handles and segments of perspective art be edited where they are seen, although
 * the stored paths are flat. A press is tested against projected copies of the paths, first for
 * anchors and handles and then for segments. The pointer is then led back to the plane, and the
 * change is made to the stored path in flat coordinates. Leading back gives null where the pointer
 * does not meet the plane, and such positions are skipped.
 */
import { pointInRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength, hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { isSmoothAnchor, isStraightSegment, nearestOnSubpath, segmentAt } from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import {
  ANCHOR_REACH,
  type AnchorHit,
  alignOppositeHandle,
  anchorHandleAt,
  offsetAnchors,
} from '../../editing/gestures/anchor-handles';
import { alongDirections, type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { reshapePath } from '../../editing/gestures/reshape-path';
import type { DirectSelectionPlugin } from '../../tools/selection/direct-selection-hooks';
import { bendSegment } from '../../tools/selection/path-gestures';
import { dragWidget } from '../../tools/widgets/widget-drag';
import { attachmentFrame, isPerspectiveAttachment, perspectiveGroupOf } from './perspective-group';
import { type PlaneFrame, projectPlanePoint, unprojectToPlane } from './plane-frame';

/** Returns the visible paths of a node on a plane, with projected anchors and handles. */
export function seenPaths(doc: DocumentView, id: string): PathNode[] {
  const frame = frameOf(doc, id);
  const paths: PathNode[] = [];
  if (!frame) return paths;
  doc.walk(node => {
    // The group has a space of its own too, but it is the one that `frame` belongs to. Other live
    // objects of that sort are left out, since their contents are not laid out in the coordinates
    // of this plane.
    if (node.hidden || (liveGeneratorOf(node)?.ownSpace && !isPerspectiveAttachment(node))) return false;
    // The copies keep the id of their path, by which a hit finds the stored one. Their anchors are
    // places on the page and must not be written back.
    if (node.type === 'path')
      paths.push({ ...node, anchors: node.anchors.map(anchor => seenAnchor(frame, anchor)) });
    return true;
  }, id);
  return paths;
}

/** Lets the Direct Selection tool edit perspective art at its projected position. */
export const planeDirectSelection: DirectSelectionPlugin = {
  pointerDown({ editor }, event) {
    // Null means that no perspective gesture starts with this press.
    if (!editor || editor.doc.readOnly) return null;
    const paths = reachablePaths(editor);
    const reach = reachOf(event, ANCHOR_REACH);
    const hit = paths.length ? anchorHandleAt(editor, event.sx, event.sy, paths, { reach }) : null;
    // Anchors and handles come first, as they lie on or near segments that would otherwise take
    // the press.
    if (!hit) return pressSegment(editor, event, paths);
    return hit.part === 'anchor' ? pressAnchor(editor, event, hit) : dragHandle(editor, event, hit);
  },

  /** Selects the anchors inside a marquee that covers only part of a group. */
  marquee({ editor }, rect) {
    if (!editor) return;
    const { doc } = editor;
    for (const id of editor.selection) {
      if (!isPerspectiveAttachment(doc.get(id))) continue;
      const paths = seenPaths(doc, id);
      // The result has one list of anchor numbers for each path, in the same order as `paths`.
      const inside = paths.map(({ anchors }) =>
        anchors.flatMap((anchor, i) => (pointInRect(anchor, rect) ? i : [])),
      );
      // If all anchors are inside, the group stays selected as a whole. This also holds for a
      // group without visible paths. With one corner of a square inside, the group gives way to
      // that single anchor.
      const isWhole = inside.every((indexes, i) => indexes.length === paths[i].anchors.length);
      if (isWhole || !inside.some(({ length }) => length)) continue;
      // The group is selected at this point, so toggling takes it out before its anchors are
      // chosen.
      editor.select([id], { toggle: true });
      inside.forEach((indexes, i) => {
        if (indexes.length) editor.selectAnchors(paths[i].id, indexes, { add: true });
      });
    }
  },
};

/**
 * Replaces selected objects inside perspective groups with their whole groups. Tools for whole objects would
 * otherwise use their unprojected positions.
 */
export function selectWholeGroups(editor: Editor): void {
  const selected = [...editor.selection];
  // Objects outside any group stand for themselves, and two paths of one group become a single
  // entry.
  const whole = new Set(selected.map(id => perspectiveGroupOf(editor.doc, id)?.id ?? id));
  // If nothing has to be replaced, the selection is left untouched.
  if (selected.some(id => !whole.has(id))) editor.select(whole);
}

/** Returns the unlocked paths of all perspective groups that are hovered or at least partly selected. */
function reachablePaths(editor: Editor): PathNode[] {
  const { doc, selection, hover } = editor;
  // The set keeps a group from being tested twice when it is both hovered and selected, or when
  // several of its parts are.
  const groups = new Set<string>();
  for (const id of hover ? [...selection, hover] : selection) {
    const group = perspectiveGroupOf(doc, id);
    if (group && !doc.isHidden(group.id)) groups.add(group.id);
  }
  // Locks are checked for each path, so a locked path does not keep the rest of its group from
  // being edited.
  return [...groups].flatMap(id => seenPaths(doc, id)).filter(({ id }) => !doc.isLocked(id));
}

/** Selects the pressed anchor and drags all selected anchors. */
function pressAnchor(editor: Editor, press: ToolEvent, { path: { id }, index }: AnchorHit): Gesture {
  const chosen = editor.anchors.get(id);
  // An anchor that is not yet chosen is selected at once. For a chosen one the change waits as a
  // click, because a drag has to move the other chosen anchors with it. As a click, Shift takes
  // the anchor out, and without Shift it alone stays chosen.
  let click: (() => void) | undefined;
  if (!chosen?.has(index))
    editor.selectAnchors(id, [index], { add: press.shift && (!!chosen || !editor.selectedAnchors(id).size) });
  else if (press.shift) click = () => editor.selectAnchors(id, [index], { toggle: true });
  else click = () => editor.selectAnchors(id, [index]);
  return dragAnchors(editor, press, click);
}

/** Drags the segment under the pointer: curves are bent, straight segments are moved. */
function pressSegment(editor: Editor, press: ToolEvent, paths: readonly PathNode[]): Gesture | null {
  // The reach is turned into a distance in the document, as `nearest.d` is measured there.
  const reach = hitTolerance(editor, reachOf(press, 4));
  // Paths collected last are tried first.
  for (const { id, anchors, closed } of [...paths].reverse()) {
    const nearest = nearestOnSubpath(anchors, closed, press.x, press.y);
    if (!nearest || nearest.d > reach) continue;
    // Objects in front of the segment take precedence.
    const hit = hitTestDocument(editor.doc, press.x, press.y, reach);
    // The object hit must belong to the same group as the segment. Otherwise the press is given
    // up, without trying further paths.
    if (!hit || perspectiveGroupOf(editor.doc, hit.id) !== perspectiveGroupOf(editor.doc, id)) return null;
    const { index, t } = nearest;
    // The last segment of a closed path ends at the first anchor: with four anchors, segment 3
    // joins 3 and 0.
    editor.selectAnchors(id, [index, (index + 1) % anchors.length], {
      add: press.shift && !!editor.anchors.size,
    });
    const path = editor.doc.get(id) as PathNode;
    // A straight segment has nothing to bend, so its two ends, chosen just above, are dragged
    // instead.
    if (isStraightSegment(segmentAt(path.anchors, index))) return dragAnchors(editor, press);
    const frame = frameOf(editor.doc, id)!;
    // Bending works on the flat path, so it gets events whose x and y lie on the plane. The other
    // fields stay as they were.
    const onPlane = (event: ToolEvent): ToolEvent | null => {
      const at = unprojectToPlane(frame, event.x, event.y);
      return at && { ...event, ...at };
    };
    const start = onPlane(press);
    if (!start) return null;
    // A transaction is begun only if none is open yet.
    const bend = bendSegment(editor, start, path, index, t, label =>
      editor.doc.tx ? null : editor.doc.begin(label),
    );
    return {
      move(event) {
        const at = onPlane(event);
        // Where the pointer leaves the plane, the bend stays as it last was.
        if (at) bend.move(at);
      },
      end: event => bend.end(event),
      cancel: () => bend.cancel(),
    };
  }
  return null;
}

/** Moves the selected anchors on their planes, following the pointer. */
function dragAnchors(editor: Editor, press: ToolEvent, click?: () => void): Gesture {
  const { doc } = editor;
  // Chosen anchors can lie on different planes, so each path has its own frame and starting point.
  // The same way of the pointer then gives each its own flat offset.
  const targets = [...editor.anchors].flatMap(([id, indexes]) => {
    const [path, frame] = [doc.get(id), frameOf(doc, id)];
    const from = frame && unprojectToPlane(frame, press.x, press.y);
    return path?.type === 'path' && from ? { path, indexes: new Set(indexes), frame, from } : [];
  });
  let moved = false;
  return dragWidget(editor, {
    label: 'Move',
    click,
    follow(event) {
      // Once the pointer has gone far enough this stays true, so that anchors can also be brought
      // back close to where they began.
      moved ||= isDragged(editor, press, event);
      // The ways match `targets` by index, with null for a plane that the pointer does not meet.
      const ways = targets.map(({ frame, from }) => {
        const to = unprojectToPlane(frame, event.x, event.y);
        const way = to && { x: to.x - from.x, y: to.y - from.y };
        return way && event.shift ? alongDirections(editor, way.x, way.y) : way;
      });
      // The first path decides the label and whether anything moves. Without a way for it, the
      // whole step is left out.
      const [first] = ways;
      if (!moved || !first) return null;
      return {
        text: `dX: ${formatDocLength(editor, first.x)}\ndY: ${formatDocLength(editor, first.y)}`,
        // Offsets are added to the anchors as they were at the press, so repeated moves do not add
        // up.
        change: () =>
          targets.forEach(({ path, indexes }, i) => {
            const way = ways[i];
            if (way) reshapePath(doc, path, offsetAnchors(path.anchors, indexes, way.x, way.y));
          }),
      };
    },
  });
}

/** Drags one handle. At smooth anchors, the opposite handle rotates with it unless Alt is held. */
function dragHandle(editor: Editor, press: ToolEvent, { path: { id }, index, part }: AnchorHit): Gesture {
  const { doc } = editor;
  const [path, frame] = [doc.get(id) as PathNode, frameOf(doc, id)!];
  // The anchor as it was at the press decides whether it counts as smooth, so the answer cannot
  // change during the drag.
  const before = path.anchors[index];
  const side = part === 'in' ? 'in' : 'out';
  return dragWidget(editor, {
    label: 'Move Handle',
    follow(event) {
      // A threshold of 0 lets the handle follow much sooner than an anchor does.
      const at = isDragged(editor, press, event, 0) && unprojectToPlane(frame, event.x, event.y);
      if (!at) return null;
      const dragged = side === 'in' ? { ...before, ix: at.x, iy: at.y } : { ...before, ox: at.x, oy: at.y };
      const anchor = isSmoothAnchor(before) && !event.alt ? alignOppositeHandle(dragged, side) : dragged;
      return { text: '', change: () => reshapePath(doc, path, path.anchors.with(index, anchor)) };
    },
  });
}

/** Returns the frame of the plane that contains a node. */
function frameOf(doc: DocumentView, id: string): PlaneFrame | null {
  const group = perspectiveGroupOf(doc, id);
  // A node outside any perspective group has no frame and gives null.
  return group && attachmentFrame(doc, group);
}

function seenAnchor(frame: PlaneFrame, anchor: Anchor): Anchor {
  const seen = (x: number, y: number): Point => projectPlanePoint(frame, x, y);
  // The anchor and its two handles are projected as three separate points. A handle that lies on
  // its anchor therefore still lies on it afterwards.
  const [at, into, out] = [seen(anchor.x, anchor.y), seen(anchor.ix, anchor.iy), seen(anchor.ox, anchor.oy)];
  return { ...anchor, ...at, ix: into.x, iy: into.y, ox: out.x, oy: out.y };
}
