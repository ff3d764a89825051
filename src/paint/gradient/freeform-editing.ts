/*
 * Edits a freeform gradient directly on the canvas. `freeformTarget` takes a snapshot of the
 * object, its paint and its placement, which hit testing, pressing and drawing all work from. A
 * press goes through `freeformPartAt` to a point, a line or the object itself, and ends in
 * `dragPoint`, whose gesture writes each move into an open transaction until it is committed or
 * cancelled. Points are stored as fractions of the gradient's frame and converted to screen pixels
 * for hit tests and drawing. The selected index is shared through `gradientStopState`.
 */
import { clamp } from '../../base/numbers';
import {
  type FreeformPlace,
  freeformPlace,
  freeformPointAt,
  freeformPositionOf,
} from '../../core/bounds/freeform-frame';
import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { FreeformPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { DRAG_THRESHOLD, reachOf } from '../../editing/gestures/gesture';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { rgbToHex } from '../../engines/paint/color';
import {
  addFreeformPoint,
  insertFreeformPoint,
  isFreeformPaint,
  type PointEdit,
  removeFreeformPoint,
  updateFreeformPoint,
} from '../../engines/paint/freeform';
import { freeformColorAtPaint } from '../../engines/paint/freeform-color';
import { withoutSwatch } from '../../engines/paint/swatch-link';
import { gradientStopState, selectedStop } from '../focus/gradient-stop-state';
import { nearStretch } from './annotator';
import { disc, HIGHLIGHT, ring, strokeLine } from './draw-annotator';
import { changeEditedPaints, editedPaints } from './edited-paints';
import { type BeginChange, type GradientGesture, rememberGradientOf } from './gradient-gestures';
import { LINE_HIT_DISTANCE } from './gradient-parts';

/**
 * The selected object whose focused paint is a freeform gradient. `place` maps its points to the document.
 */
export interface FreeformTarget {
  node: Node;
  paint: FreeformPaint;
  /** Null for an object without an area. */
  place: FreeformPlace | null;
}

export type FreeformPart =
  { kind: 'point'; index: number } | { kind: 'segment'; line: number; k: number; t: number };

const POINT_HIT_RADIUS = 9;
const POINT_RADIUS = 7;
/**
 * Takes the place of a missing `place`, so that points can still be converted to screen positions.
 */
const UNIT_SQUARE = { matrix: IDENTITY_MATRIX as Matrix };

export function freeformTarget(editor: Editor): FreeformTarget | null {
  if (!editor.viewOptions.gradientAnnotator) return null;
  const {
    nodes: [node, ...others],
    paintOf,
  } = editedPaints(editor);
  const paint = node && paintOf(node);
  // With several edited objects there is no target, since the points on the canvas belong to one
  // paint.
  if (!isFreeformPaint(paint) || others.length) return null;
  return { node, paint, place: freeformPlace(editor.doc, node, paint) };
}

/** Returns the color point under the pointer, otherwise the position on a line. */
export function freeformPartAt(
  editor: Editor,
  target: FreeformTarget,
  event: ToolEvent,
): FreeformPart | null {
  const { paint } = target;
  const places = pointPlaces(editor, target);
  const pointer = { x: event.sx, y: event.sy };
  // Points are drawn in index order, so the last match is the one lying on top where points
  // overlap.
  const index = places.findLastIndex(
    at => Math.hypot(at.x - pointer.x, at.y - pointer.y) <= reachOf(event, POINT_HIT_RADIUS),
  );
  if (index >= 0) return { kind: 'point', index };
  for (const { line, k, a, b } of segmentsOf(paint)) {
    const { share, distance } = nearStretch(places[a], places[b], pointer);
    // The ends of a segment are excluded, so `t` lies strictly between two points and a new point
    // never starts on top of an old one.
    if (share > 0 && share < 1 && distance <= reachOf(event, LINE_HIT_DISTANCE))
      return { kind: 'segment', line, k, t: share };
  }
  return null;
}

/**
 * Starts dragging the pressed color point, or adds one on a pressed line or object. Returns false if the
 * press hits none of them, null if the document can't be changed.
 */
export function freeformDown(
  editor: Editor,
  target: FreeformTarget,
  event: ToolEvent,
  begin: BeginChange,
): GradientGesture | null | false {
  const part = freeformPartAt(editor, target, event);
  if (part?.kind === 'point') {
    const tx = begin('Move Color Point');
    // The point is selected even if no transaction could be started, so points can still be picked
    // when the document can't be changed.
    gradientStopState.setStop(part.index);
    return tx && dragPoint(editor, target, part.index, event, tx);
  }
  // Away from points and lines, a press counts only if the object has an area and is hit.
  if (!part && !(target.place && isOnTarget(editor, target.node, event))) return false;
  const added = part ? insertFreeformPoint(target.paint, part.line, part.k, part.t) : newPoint(target, event);
  // The transaction starts only once there is a point to add, so a failed insertion leaves none
  // open.
  const tx = added && begin('Add Color Point');
  if (!added || !tx) return null;
  setFreeform(editor, target.node, () => added.paint);
  gradientStopState.setStop(added.index);
  // `target.paint` is now out of date, but `dragPoint` uses only the node and the placement and
  // edits the current paint.
  return dragPoint(editor, target, added.index, null, tx);
}

/** Deletes the selected color point, unless it is the last one. */
export function deleteFreeformPoint(editor: Editor, { node, paint }: FreeformTarget): void {
  if (paint.points.length <= 1) return;
  // The index is read while the point still exists, and the selection moves to the one before it
  // afterwards.
  const index = selectedStop(paint.points);
  editor.doc.transact('Delete Color Point', () =>
    setFreeform(editor, node, current => removeFreeformPoint(current, index)),
  );
  gradientStopState.setStop(Math.max(0, index - 1));
  rememberGradientOf(editor, node);
}

/** Draws the color points, the lines between them and the spread of the selected point. */
export function drawFreeform(
  context: CanvasRenderingContext2D,
  editor: Editor,
  target: FreeformTarget,
  hovered: number | null,
): void {
  const { paint, place } = target;
  const places = pointPlaces(editor, target);
  const segments = segmentsOf(paint);
  context.lineCap = 'round';
  // All white lines are drawn before the first dark one. Otherwise the white edge of one segment
  // would cut into the dark core of its neighbor where they meet.
  for (const [color, width] of [
    ['#ffffff', 3],
    ['rgba(0, 0, 0, 0.75)', 1.5],
  ] as const)
    for (const { a, b } of segments) strokeLine(context, places[a], places[b], color, width);
  context.lineCap = 'butt';

  const selected = selectedStop(paint.points);
  paint.points.forEach(({ color, spread = 0 }, i) => {
    // Selection wins over hovering, so a selected point keeps its highlight under the pointer.
    const edge = i === selected ? HIGHLIGHT : i === hovered ? '#000000' : '#ffffff';
    disc(context, places[i], POINT_RADIUS, color, edge, i === selected ? 2.5 : 1.5);
    ring(context, places[i], POINT_RADIUS + 1.5, 'rgba(0, 0, 0, 0.6)', 0.75);
    if (i !== selected || !spread || !place) return;
    context.setLineDash([4, 3]);
    // The spread is scaled by the root of the squared matrix entries. A frame of 30 by 40 without
    // rotation gives 50, so a spread of 0.2 is drawn with a radius of 10, times the zoom.
    ring(
      context,
      places[i],
      spread * Math.hypot(...place.matrix.slice(0, 4)) * editor.view.zoom,
      '#000000',
      1,
    );
    context.setLineDash([]);
  });
}

function dragPoint(
  editor: Editor,
  { node, place }: FreeformTarget,
  index: number,
  /** Null for a point that this press has added. */
  press: ToolEvent | null,
  tx: Transaction,
): GradientGesture {
  // A point added by this press counts as moved, so a plain click commits it. A click on an
  // existing point stays unmoved and is cancelled in `end`.
  let moved = !press;
  return {
    move(event) {
      // Once the threshold is reached the flag stays set, so the point can be dragged back close
      // to where it was pressed.
      moved ||= !press || Math.hypot(event.sx - press.sx, event.sy - press.sy) >= DRAG_THRESHOLD;
      if (!place || !moved) return;
      const { u, v } = freeformPositionOf(place, event.x, event.y);
      // A position outside the frame is held at its edge: a `u` of 1.2 is stored as 1.
      setFreeform(editor, node, paint =>
        updateFreeformPoint(paint, index, { x: clamp(u, 0, 1), y: clamp(v, 0, 1) }),
      );
    },
    end() {
      if (moved) tx.commit();
      else tx.cancel();
      rememberGradientOf(editor, node);
    },
    cancel: () => tx.cancel(),
  };
}

/**
 * Adds a point with the color at its position. In lines mode it continues from the selected point, unless
 * Shift is pressed.
 */
function newPoint({ paint, place }: FreeformTarget, { x, y, shift }: ToolEvent): PointEdit | null {
  if (!place) return null;
  const { u, v } = freeformPositionOf(place, x, y);
  const color = rgbToHex(freeformColorAtPaint(paint, u, v, place.aspect));
  // Undefined means that the point continues from no other, which is also the case in a gradient
  // without points.
  const after = shift || !paint.points.length ? undefined : selectedStop(paint.points);
  return addFreeformPoint(paint, u, v, color, after);
}

/** Returns whether the press hits the object, one of its descendants or one of its ancestors. */
function isOnTarget(editor: Editor, node: Node, { x, y }: ToolEvent): boolean {
  const { doc } = editor;
  const hit = hitTestDocument(doc, x, y, hitTolerance(editor, 3), {
    filter: ({ id }) => editor.inIsolation(id),
  });
  return !!hit && (hit.id === node.id || doc.isAncestor(hit.id, node.id) || doc.isAncestor(node.id, hit.id));
}

function setFreeform(editor: Editor, { id }: Node, change: (paint: FreeformPaint) => FreeformPaint): void {
  // Null leaves the object as it is if its paint is no longer freeform. An edited paint loses its
  // link to a swatch.
  changeEditedPaints(editor, [id], paint => (isFreeformPaint(paint) ? withoutSwatch(change(paint)) : null));
}

function pointPlaces(editor: Editor, { paint, place }: FreeformTarget): Point[] {
  return paint.points.map(({ x, y }) => {
    const at = freeformPointAt(place ?? UNIT_SQUARE, x, y);
    return editor.view.toScreen(at.x, at.y);
  });
}

/** Returns the line segments of lines mode. `a` and `b` are indexes of points. */
function segmentsOf({
  mode,
  lines = [],
  points,
}: FreeformPaint): { line: number; k: number; a: number; b: number }[] {
  // Lines can remain stored in points mode, where they are neither drawn nor hit.
  if (mode !== 'lines') return [];
  return lines.flatMap((indexes, line) =>
    indexes.slice(1).flatMap((b, k) => {
      // `k` counts from the second entry of the line, so `indexes[k]` is the point before `b`. A
      // line of 4, 7, 2 gives the segments 4 to 7 and 7 to 2.
      const a = indexes[k];
      // Indexes without a point are dropped, so callers can look up both ends without a check.
      return points[a] && points[b] ? { line, k, a, b } : [];
    }),
  );
}
