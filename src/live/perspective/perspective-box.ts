/*
 * Finds the bounding box of selected perspective art, draws it with eight handles and scales the
 * art while one is dragged. The box stays a flat rectangle in plane coordinates. It is projected
 * to the screen only for drawing and hit tests, while pointer positions are unprojected onto the
 * plane. Hovering and drawing compute the box anew from the selection, but a drag keeps the box
 * and frame it began with, so its factors always refer to the same start.
 */
import { deepEqual } from '../../base/equal';
import { unionRect } from '../../core/bounds/rects';
import { collectSubtree, transformSubtreePaints } from '../../core/bounds/transform-nodes';
import type { Transaction } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { scaleMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import type { HandleName } from '../../core/render/bounding-box';
import { layerColorOf, polygon } from '../../core/render/selection-outlines';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import { preferredTransform } from '../../editing/gestures/preferred-transform';
import {
  attachmentArtBounds,
  attachmentFrame,
  isPerspectiveAttachment,
  type PerspectiveAttachment,
} from './perspective-group';
import { type PlaneFrame, projectPlanePoint, unprojectToPlane } from './plane-frame';

/** The bounding box of selected art on one plane. */
export interface PerspectiveBox {
  /** In plane coordinates. */
  box: Rect;
  frame: PlaneFrame;
  /**
   * Holds at least one group when it comes from `perspectiveBox`, so `drawPerspectiveBox` can read
   * the first one.
   */
  groups: PerspectiveAttachment[];
}

/** The handle positions as fractions of the box. */
const PLACES: Readonly<Record<HandleName, readonly [across: number, down: number]>> = {
  nw: [0, 0],
  n: [0.5, 0],
  ne: [1, 0],
  e: [1, 0.5],
  se: [1, 1],
  s: [0.5, 1],
  sw: [0, 1],
  w: [0, 0.5],
};

/** The minimum scale factor. Art scaled to zero couldn't be restored. */
const LEAST_FACTOR = 0.001;

/** Returns the bounding box of the selected perspective art, or null if it isn't all on the same plane. */
export function perspectiveBox(editor: Editor): PerspectiveBox | null {
  const { doc } = editor;
  // Selected nodes of other kinds are dropped here, so they neither enlarge the box nor prevent
  // it.
  const groups = editor
    .topSelection()
    .flatMap(id => doc.get(id) ?? [])
    .filter(isPerspectiveAttachment);
  const [first] = groups;
  if (!first || !groups.every(({ live }) => isSamePlane(live, first.live))) return null;
  const box = groups.reduce<Rect | null>(
    (union, group) => unionRect(union, attachmentArtBounds(doc, group)),
    null,
  );
  return box && { box, frame: attachmentFrame(doc, first), groups };
}

/**
 * One frame serves all groups only if equal plane coordinates mean the same page point in each.
 * The origin must therefore match too: groups attached before and after the grid's ground point
 * moved don't share a box.
 */
function isSamePlane(a: PerspectiveAttachment['live'], b: PerspectiveAttachment['live']): boolean {
  const isSameOffset = Math.abs((a.offset ?? 0) - (b.offset ?? 0)) < 1e-6;
  const isSameGrid = deepEqual(a.grid, b.grid) && deepEqual(a.page, b.page);
  return a.plane === b.plane && isSameOffset && a.ox === b.ox && a.oy === b.oy && isSameGrid;
}

/** Returns the handle of the visible bounding box at the pointer. */
export function boxHandleAt(editor: Editor, event: ToolEvent): HandleName | null {
  const box = shownBox(editor);
  // This test must come first, because in a small box the handle areas can cover the center.
  if (!box || isInMiddle(box, event)) return null;
  const reach = reachOf(event, 6);
  // Where handle areas overlap, the first name in `PLACES` wins, so `nw` goes before `n`.
  const names = Object.keys(PLACES) as HandleName[];
  return (
    names.find(name => {
      const { x, y } = onScreen(editor, box, name);
      return Math.abs(x - event.sx) <= reach && Math.abs(y - event.sy) <= reach;
    }) ?? null
  );
}

/**
 * Whether the pointer is near the center of the art. A drag there moves the art, even if handles are close.
 */
function isInMiddle({ box, frame }: PerspectiveBox, { x, y }: Point): boolean {
  const at = unprojectToPlane(frame, x, y);
  const middle = placeIn(box, 0.5, 0.5);
  // The middle is half the box in each direction: from 25 to 75 in a box 100 wide that starts at
  // 0. A box without width or height has no middle, so its handles stay within reach.
  return !!at && Math.abs(at.x - middle.x) < box.w / 4 && Math.abs(at.y - middle.y) < box.h / 4;
}

export function drawPerspectiveBox(context: CanvasRenderingContext2D, editor: Editor): void {
  const box = shownBox(editor);
  if (!box) return;
  const at = (name: HandleName) => onScreen(editor, box, name);
  context.strokeStyle = layerColorOf(editor, box.groups[0].id);
  context.fillStyle = '#ffffff';
  context.lineWidth = 1;
  context.beginPath();
  polygon(context, [at('nw'), at('ne'), at('se'), at('sw')]);
  context.stroke();
  context.beginPath();
  for (const name of Object.keys(PLACES) as HandleName[]) {
    const { x, y } = at(name);
    // Rounding and adding 0.5 puts the edges between whole coordinates, which keeps the one-unit
    // stroke sharp. For x = 100.2, the square runs from 97.5 to 103.5.
    context.rect(Math.round(x - 3.5) + 0.5, Math.round(y - 3.5) + 0.5, 6, 6);
  }
  context.fill();
  context.stroke();
}

/** Scales art on its plane. Alt scales from the center, Shift keeps the proportions. */
export function scaleOnPlane(
  editor: Editor,
  step: Transaction,
  { box, frame, groups }: PerspectiveBox,
  handle: HandleName,
): Gesture {
  const { doc } = editor;
  // Collected once, because the factors in `move` are relative to the start of the drag and must
  // not compound.
  const start = collectSubtree(
    doc,
    groups.flatMap(({ children }) => children),
  );
  const options = preferredTransform(
    editor,
    groups.map(({ id }) => id),
  );
  const [across, down] = PLACES[handle];
  const from = placeIn(box, across, down);
  return {
    move(event) {
      const to = unprojectToPlane(frame, event.x, event.y);
      // Without a point on the plane, the art keeps its last scale.
      if (!to) return;
      // The opposite handle stays in place: for `nw` that is `se`, for `n` it is `s`.
      const fixed = event.alt ? placeIn(box, 0.5, 0.5) : placeIn(box, 1 - across, 1 - down);
      // In a box from 0 to 100, dragging `e` to 150 gives 150 / 100 = 1.5. With Alt the fixed
      // point is 50, so the factor is 100 / 50 = 2.
      let sx = across === 0.5 ? 1 : factor(to.x - fixed.x, from.x - fixed.x);
      let sy = down === 0.5 ? 1 : factor(to.y - fixed.y, from.y - fixed.y);
      if (event.shift && handle.length === 2) {
        // Corner names have two letters. The larger factor applies to both axes, but each keeps
        // its sign: -1.5 and 1.2 become -1.5 and 1.5.
        const larger = Math.max(Math.abs(sx), Math.abs(sy));
        [sx, sy] = [sx < 0 ? -larger : larger, sy < 0 ? -larger : larger];
      } else if (event.shift) {
        // The other axis follows without the sign, so dragging an edge past the fixed point
        // mirrors only one axis.
        if (across === 0.5) sx = Math.abs(sy);
        else sy = Math.abs(sx);
      }
      // Comes after the Shift rules, so that copied factors are limited too.
      [sx, sy] = [atLeast(sx), atLeast(sy)];
      const matrix = scaleMatrix(sx, sy, fixed.x, fixed.y);
      transformSubtreePaints(doc, start, matrix, options);
      const length = (points: number) => formatDocLength(editor, points);
      const text = `W: ${length(box.w * Math.abs(sx))}\nH: ${length(box.h * Math.abs(sy))}`;
      editor.feedback = { sx: event.sx, sy: event.sy, text };
    },
    end: () => step.commit(),
    cancel: () => step.cancel(),
  };
}

/**
 * Drawing and hit tests both use this, so a hidden box has no active handles.
 */
function shownBox(editor: Editor): PerspectiveBox | null {
  return editor.viewOptions.boundingBox && !editor.textEdit ? perspectiveBox(editor) : null;
}

function onScreen({ view }: Editor, { box, frame }: PerspectiveBox, name: HandleName): Point {
  const flat = placeIn(box, ...PLACES[name]);
  const seen = projectPlanePoint(frame, flat.x, flat.y);
  return view.toScreen(seen.x, seen.y);
}

function placeIn({ x, y, w, h }: Rect, across: number, down: number): Point {
  return { x: x + across * w, y: y + down * h };
}

/**
 * A box without extent along an axis can't be scaled there, so the factor is 1 instead of a
 * division by zero.
 */
const factor = (now: number, before: number): number => (Math.abs(before) < 1e-9 ? 1 : now / before);

/**
 * Keeps the side of the fixed point: -0.0004 becomes -0.001, and 0 becomes 0.001.
 */
const atLeast = (scale: number): number =>
  Math.abs(scale) < LEAST_FACTOR ? (scale < 0 ? -LEAST_FACTOR : LEAST_FACTOR) : scale;
