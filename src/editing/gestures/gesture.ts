import { wholeTurn } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { cosDegrees, sinDegrees } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';

/** Distance at which a press becomes a drag, in screen pixels. */
export const DRAG_THRESHOLD = 3;

/** Handles the pointer from a press until `end` or `cancel`. */
export interface Gesture {
  /** True if objects are being moved. They can also be dropped onto a panel, which cancels the gesture. */
  readonly movesObjects?: boolean;
  move(event: ToolEvent): void;
  end(event: ToolEvent): void;
  /** Reverts all changes of the gesture. */
  cancel(): void;
  drawOverlay?(...overlay: Parameters<OverlayPainter>): void;
}

type Size = Pick<Rect, 'w' | 'h'>;

/** Returns the hit distance for a pointer type: fingers are less precise than a mouse or pen. */
export function reachOf({ pointerType }: Pick<ToolEvent, 'pointerType'>, pixels: number): number {
  return pointerType === 'touch' ? 2.5 * pixels : pixels;
}

/** Returns true if the pointer has moved far enough for a drag. */
export function isDragged({ view }: Editor, from: Point, to: Point, threshold = DRAG_THRESHOLD): boolean {
  return Math.hypot(to.x - from.x, to.y - from.y) * view.zoom >= threshold;
}

/** Constrains a displacement to the nearest of eight directions, relative to the user's constrain angle. */
export function alongDirections(editor: Editor, dx: number, dy: number): Point {
  const base = -constrainAngle(editor);
  const direction = Math.round(((Math.atan2(dy, dx) * 180) / Math.PI - base) / 45) * 45 + base;
  const [cos, sin] = [cosDegrees(direction), sinDegrees(direction)];
  const length = dx * cos + dy * sin;
  return { x: length * cos, y: length * sin };
}

/** Shows the distance of a move beside the pointer. */
export function showDistance(editor: Editor, { sx, sy }: ToolEvent, dx: number, dy: number): void {
  const text = `dX: ${formatDocLength(editor, dx)}\ndY: ${formatDocLength(editor, dy)}`;
  editor.feedback = { sx, sy, text };
}

/** Shows the size of an object beside the pointer. */
export function showSize(editor: Editor, { sx, sy }: ToolEvent, size: Size): void {
  editor.feedback = { sx, sy, text: sizeText(editor, size) };
}

export function sizeText(editor: Editor, { w, h }: Size): string {
  return `W: ${formatDocLength(editor, w)}\nH: ${formatDocLength(editor, h)}`;
}

/** Removes the measurements and alignment guides of a gesture from the canvas. */
export function clearFeedback(editor: Editor | null): void {
  if (!editor) return;
  editor.feedback = null;
  editor.alignmentGuides = null;
  editor.emit('overlay');
}

/**
 * Formats an angle as the interface shows it: counterclockwise, from −180° to 180°, with at most one decimal.
 */
export function formatAngle(degrees: number): string {
  const seen = wholeTurn(180 - degrees);
  return `${Math.round((seen - 180) * 10) / 10 + 0}°`;
}
