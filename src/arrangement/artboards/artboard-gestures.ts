import { collectSubtree, transformSubtreePaints } from '../../core/bounds/transform-nodes';
import { companionsOf } from '../../core/document/artboard-companions';
import type { Transaction } from '../../core/document/history';
import type { Artboard, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import { boundingBoxHandles, type HandleName } from '../../core/render/bounding-box';
import { dragRect } from '../../editing/gestures/drag-rect';
import { type Gesture, isDragged, showDistance, showSize } from '../../editing/gestures/gesture';
import { clearMovedPicture, movesAsPicture, showMovedPicture } from '../../editing/gestures/moved-picture';
import { resizeRectByHandle } from '../../editing/gestures/resize-rect';
import { snapMove, snapPoint } from '../../editing/gestures/snap';
import type { SnapContext } from '../../editing/gestures/snap-points';
import { artboardArtwork } from './artboard-artwork';
import { addArtboard, artboardStep, duplicateArtboard, updateArtboard } from './artboard-list';
import { outlineRect } from './artboard-overlay';
import { artboardSnapContext } from './artboard-snap';

/** Starts a change. Returns null if the document can't be changed. */
export type OpenChange = <T>(begin: () => T) => T | null;

/** The minimum size of a new artboard in screen pixels. Anything smaller was an accidental drag. */
const LEAST_SIDE = 2;

/** Draws a new artboard. Shift draws a square, Alt draws from the center. */
export function drawArtboard(editor: Editor, press: ToolEvent, open: OpenChange): Gesture {
  const { doc, view } = editor;
  const snap = artboardSnapContext(editor, null);
  const from = snapPoint(editor, press.x, press.y, snap);
  let rect: Rect | null = null;
  return {
    move(event) {
      if (!rect && !isDragged(editor, press, event)) return;
      const to = snapped(editor, event, snap);
      rect = dragRect(from, to, event);
      showSize(editor, event, rect);
    },
    end() {
      if (!rect || Math.min(rect.w, rect.h) * view.zoom < LEAST_SIDE) return;
      const drawn = rect;
      const index = open(() => doc.transact('New Artboard', () => addArtboard(doc, drawn)));
      if (index !== null) editor.setActiveArtboard(index);
    },
    cancel() {},
    drawOverlay(context, _editor, colors) {
      if (rect) outlineRect(context, editor, rect, colors.selection, true);
    },
  };
}

/** Resizes an artboard by a handle. The artwork doesn't change. */
export function resizeArtboard(
  editor: Editor,
  press: ToolEvent,
  index: number,
  handle: HandleName,
  open: OpenChange,
): Gesture | null {
  const { doc } = editor;
  const step = open(() => doc.begin('Resize Artboard'));
  if (!step) return null;
  const board = doc.artboards[index];
  const { dx, dy } = boundingBoxHandles(editor, board)[handle];
  const snap = artboardSnapContext(editor, board.id);
  return {
    move(event) {
      // Keep the initial distance between pointer and handle, so that the edge doesn't jump.
      const pointer = { ...event, x: event.x - press.x + dx, y: event.y - press.y + dy };
      const rect = resizeRectByHandle(board, handle, snapped(editor, pointer, snap), event);
      updateArtboard(doc, index, rect);
      showSize(editor, event, doc.artboards[index]);
    },
    end: () => step.commit(),
    cancel: () => step.cancel(),
  };
}

/** Moves an artboard, or a copy with Alt. Its artwork moves too if the preference is on. */
export function moveArtboard(editor: Editor, press: ToolEvent, index: number, open: OpenChange): Gesture {
  const { doc } = editor;
  const board = doc.artboards[index];
  let drag: MovingArtboard | null = null;
  let moved = false;
  let by: Point = { x: 0, y: 0 };
  return {
    move(event) {
      if (!moved) {
        if (!isDragged(editor, press, event)) return;
        moved = true;
        drag = open(() => new MovingArtboard(editor, index, press.alt));
      }
      if (!drag) return;
      by = displacement(editor, board, event.x - press.x, event.y - press.y, event.shift ? null : drag.snap);
      drag.show(by.x, by.y);
      showDistance(editor, event, by.x, by.y);
    },
    end: () => drag?.end(by.x, by.y),
    cancel: () => drag?.cancel(),
  };
}

/** Returns the movement of the artboard. Without snapping it is limited to the longer direction. */
function displacement(
  editor: Editor,
  board: Artboard,
  dx: number,
  dy: number,
  snap: SnapContext | null,
): Point {
  editor.alignmentGuides = null;
  if (!snap) {
    const isAcross = Math.abs(dx) > Math.abs(dy);
    return artboardStep(editor.doc, board, isAcross ? dx : 0, isAcross ? 0 : dy);
  }
  const { lines, labels, ...moved } = snapMove(editor, board, dx, dy, snap);
  editor.alignmentGuides = { lines, labels };
  return artboardStep(editor.doc, board, moved.dx, moved.dy);
}

/**
 * An artboard that is being dragged with its artwork. All movements are relative to the start of the drag.
 */
class MovingArtboard {
  readonly snap: SnapContext;
  private readonly editor: Editor;
  private readonly step: Transaction;
  private readonly index: number;
  private readonly start: Artboard;
  private readonly artwork: ReadonlyMap<string, Node>;
  private readonly moveCompanions: ((dx: number, dy: number) => void) | null;
  /**
   * Whether to move an image of the artwork during the drag and change the objects only at the end. Faster
   * for many objects.
   */
  private readonly asPicture: boolean;
  /** The artboard to activate again if the drag is canceled. */
  private readonly from: number;

  constructor(editor: Editor, index: number, duplicate: boolean) {
    const { doc, prefs } = editor;
    const withArtwork = prefs.get('artboardMoveArtwork');
    this.editor = editor;
    this.from = this.index = index;
    this.step = doc.begin(duplicate ? 'Duplicate Artboard' : 'Move Artboard');
    let ids = withArtwork ? artboardArtwork(doc, index) : [];
    if (duplicate) {
      const copy = duplicateArtboard(doc, index, 0, 0, { withArtwork, artwork: ids });
      this.index = copy.index;
      ids = copy.artwork;
      editor.setActiveArtboard(copy.index);
    }
    this.start = doc.artboards[this.index];
    this.moveCompanions = withArtwork && !duplicate ? companionsOf(doc, index) : null;
    this.artwork = collectSubtree(doc, ids);
    const moved = ids.flatMap(id => doc.get(id) ?? []);
    this.asPicture = movesAsPicture(editor, moved, this.artwork);
    this.snap = artboardSnapContext(editor, this.start.id, this.artwork);
  }

  show(dx: number, dy: number): void {
    const { editor, start, artwork, index } = this;
    const matrix = translateMatrix(dx, dy);
    updateArtboard(editor.doc, index, { x: start.x + dx, y: start.y + dy });
    this.moveCompanions?.(dx, dy);
    if (this.asPicture) showMovedPicture(editor, artwork, matrix);
    else transformSubtreePaints(editor.doc, artwork, matrix, { withPage: true });
  }

  end(dx: number, dy: number): void {
    const { editor, artwork } = this;
    clearMovedPicture(editor, artwork);
    if (this.asPicture)
      transformSubtreePaints(editor.doc, artwork, translateMatrix(dx, dy), { withPage: true });
    this.step.commit();
  }

  cancel(): void {
    const { editor, artwork, from } = this;
    clearMovedPicture(editor, artwork);
    this.step.cancel();
    editor.setActiveArtboard(from);
  }
}

function snapped(editor: Editor, { x, y }: Point, snap: SnapContext): Point {
  const { lines, labels, ...point } = snapPoint(editor, x, y, snap);
  editor.alignmentGuides = { lines, labels };
  return point;
}
