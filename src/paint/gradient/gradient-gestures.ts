import { clamp } from '../../base/numbers';
import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { constrainTo45 } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { type Gesture, isDragged } from '../../editing/gestures/gesture';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { isGradientPaint } from '../../engines/paint/gradient';
import { moveStop, removeStop, setGradientVector, setStopMidpoint } from '../../engines/paint/gradient-edits';
import { withoutSwatch } from '../../engines/paint/swatch-link';
import { gradientStopState, rememberGradient } from '../focus/gradient-stop-state';
import { type Annotator, aspectOf, gradientSpans, nearStretch, STOP_MARKER_OFFSET } from './annotator';
import { strokeLine } from './draw-annotator';
import { changeEditedPaints, editedPaintOf } from './edited-paints';
import type { GradientPart } from './gradient-parts';

/** A drag that can be completed without a final event, for example when the tool changes. */
export interface GradientGesture extends Gesture {
  end(): void;
}

/** Starts a transaction. Returns null if the document can't be changed. */
export type BeginChange = (label: string) => Transaction | null;

/** A part that can be dragged. The bar can't: pressing it adds a stop. */
export type DraggedPart = Exclude<GradientPart, { kind: 'bar' }>;

/** A stop is removed when it is dragged this many pixels beyond its usual distance from the bar. */
const STOP_DRAG_OFF_DISTANCE = 28;
const ASPECTS = [0.005, 327.67] as const;
/** The greatest focal offset, as a fraction of the radius. At 1 nothing would be painted. */
const MOST_FOCAL = 0.98;

const UNDO_TEXTS: Readonly<Record<DraggedPart['kind'], string>> = {
  origin: 'Move Gradient',
  end: 'Gradient',
  rotate: 'Rotate Gradient',
  stop: 'Move Gradient Stop',
  mid: 'Gradient Midpoint',
  aspect: 'Gradient Aspect Ratio',
  focal: 'Gradient Focal Point',
};

export function gradientUndoLabel(kind: DraggedPart['kind']): string {
  return UNDO_TEXTS[kind];
}

/**
 * Changes the gradients of the given nodes and removes their links to swatches. Skips nodes without a
 * gradient.
 */
export function updateGradients(
  editor: Editor,
  ids: Iterable<string>,
  change: (paint: GradientPaint) => GradientPaint,
): void {
  changeEditedPaints(editor, ids, paint => (isGradientPaint(paint) ? withoutSwatch(change(paint)) : null));
}

/** Deletes a gradient stop and selects the one before it. The last two stops can't be deleted. */
export function deleteGradientStop(editor: Editor, node: Node, index: number): void {
  const paint = editedPaintOf(editor, node);
  if (!isGradientPaint(paint) || paint.stops.length <= 2) return;
  editor.doc.transact('Delete Gradient Stop', () =>
    updateGradients(editor, [node.id], current => removeStop(current, index)),
  );
  gradientStopState.setStop(Math.max(0, index - 1));
  rememberGradientOf(editor, node);
}

/** Remembers a node's gradient as the default for the next object. */
export function rememberGradientOf(editor: Editor, node: Node | undefined): void {
  const paint = node && editedPaintOf(editor, node);
  if (isGradientPaint(paint) || isFreeformPaint(paint)) rememberGradient(editor, paint);
}

/** Drags one part of a gradient. With `copy`, drags a copy of the pressed stop. */
export function dragGradientPart(
  editor: Editor,
  annotator: Annotator,
  part: DraggedPart,
  press: ToolEvent,
  { tx, copy }: { tx: Transaction; copy: boolean },
): GradientGesture {
  const { node, start, end } = annotator;
  const { stops } = annotator.paint;
  const pressed = part.kind === 'stop' ? part.index : -1;
  const paint = copy ? { ...annotator.paint, stops: [...stops, { ...stops[pressed] }] } : annotator.paint;
  const stop = copy ? stops.length : pressed;
  const state = { stop: pressed, removing: false };
  const show = (next: GradientPaint): void => updateGradients(editor, [node.id], () => next);

  const moveTheStop = (event: ToolEvent): void => {
    const { share, distance } = nearStretch(start, end, { x: event.sx, y: event.sy });
    const removable = paint.stops.length > (copy ? 3 : 2);
    state.removing = removable && distance > STOP_DRAG_OFF_DISTANCE + STOP_MARKER_OFFSET;
    if (state.removing) {
      show(removeStop(paint, stop));
      return;
    }
    const moved = moveStop(paint, stop, share);
    state.stop = moved.index;
    gradientStopState.setStop(moved.index);
    show(moved.paint);
  };
  return {
    move(event) {
      if (part.kind === 'stop') moveTheStop(event);
      else
        show(draggedGradient({ ...annotator, paint }, part, press, event, isDragged(editor, press, event)));
    },
    end() {
      tx.commit();
      if (pressed >= 0) gradientStopState.setStop(state.removing ? Math.max(0, state.stop - 1) : state.stop);
      rememberGradientOf(editor, node);
    },
    cancel() {
      tx.cancel();
      if (pressed >= 0) gradientStopState.setStop(pressed);
    },
  };
}

/** Returns the gradient after a part was dragged from `press` to the pointer. */
function draggedGradient(
  { paint, vector, start, end }: Annotator,
  part: DraggedPart,
  press: Point,
  event: ToolEvent,
  moved: boolean,
): GradientPaint {
  const { x1, y1, x2, y2 } = vector;
  const { x, y, shift } = event;
  const [dx, dy] = [x2 - x1, y2 - y1];
  const length = Math.hypot(dx, dy) || 1;
  switch (part.kind) {
    case 'origin': {
      const [mx, my] = [x - press.x, y - press.y];
      return setGradientVector(paint, x1 + mx, y1 + my, x2 + mx, y2 + my);
    }
    case 'end': {
      const to = shift ? constrainTo45(x1, y1, x, y) : { x, y };
      return setGradientVector(paint, x1, y1, to.x, to.y);
    }
    case 'rotate': {
      const swept = Math.atan2(y - y1, x - x1) - Math.atan2(press.y - y1, press.x - x1);
      const turned = Math.atan2(dy, dx) + swept;
      const angle = shift ? Math.round(turned / (Math.PI / 4)) * (Math.PI / 4) : turned;
      return setGradientVector(paint, x1, y1, x1 + Math.cos(angle) * length, y1 + Math.sin(angle) * length);
    }
    case 'mid': {
      const span = gradientSpans(paint).find(({ index }) => index === part.index);
      if (!span || span.b.offset - span.a.offset <= 1e-6) return paint;
      const { share } = nearStretch(start, end, { x: event.sx, y: event.sy });
      return setStopMidpoint(paint, part.index, (share - span.a.offset) / (span.b.offset - span.a.offset));
    }
    case 'aspect': {
      const across = Math.abs((x - x1) * -dy + (y - y1) * dx) / length;
      const aspect = clamp(across / length, ...ASPECTS);
      return { ...setGradientVector(paint, x1, y1, x2, y2), aspect } as GradientPaint;
    }
    case 'focal':
      return withFocalPoint(setGradientVector(paint, x1, y1, x2, y2), { x: x - x1, y: y - y1 }, moved);
    case 'stop':
      return paint;
  }
}

/** Sets the focal point of a radial gradient, relative to its center. Removes it if it is at the center. */
function withFocalPoint(paint: GradientPaint, at: Point, moved: boolean): GradientPaint {
  if (paint.type !== 'radial') return paint;
  const [dx, dy] = [paint.x2! - paint.x1!, paint.y2! - paint.y1!];
  const square = dx * dx + dy * dy || 1;
  const u = (at.x * dx + at.y * dy) / square;
  const v = (at.y * dx - at.x * dy) / (square * aspectOf(paint));
  const away = Math.hypot(u, v);
  const { focal, ...centred } = paint;
  if (away < 0.001 || (!moved && !focal)) return centred;
  const scale = Math.min(1, MOST_FOCAL / away);
  return { ...centred, focal: [u * scale, v * scale] };
}

/** Draws a new gradient vector across all given objects. A click changes nothing. */
export function dragNewVector(
  editor: Editor,
  nodes: readonly Node[],
  press: ToolEvent,
  begin: BeginChange,
): GradientGesture {
  const ids = nodes.map(({ id }) => id);
  let tx: Transaction | null = null;
  let end: Point | null = null;
  return {
    move(event) {
      if (!tx && (!nodes.length || !isDragged(editor, press, event))) return;
      tx ??= begin('Gradient');
      if (!tx) return;
      const to = event.shift ? constrainTo45(press.x, press.y, event.x, event.y) : { x: event.x, y: event.y };
      end = to;
      updateGradients(editor, ids, paint => setGradientVector(paint, press.x, press.y, to.x, to.y));
    },
    end() {
      tx?.commit();
      rememberGradientOf(editor, nodes[0]);
    },
    cancel: () => tx?.cancel(),
    drawOverlay(context) {
      if (end)
        strokeLine(
          context,
          editor.view.toScreen(press.x, press.y),
          editor.view.toScreen(end.x, end.y),
          '#000000',
          1,
        );
    },
  };
}
