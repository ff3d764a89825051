import { wholeTurn } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { cosDegrees, sinDegrees } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';

/** How far the pointer has to move before a press becomes a drag, in screen pixels. */
export const DRAG_THRESHOLD = 3;

/** What follows the pointer from a press to its end: one of the two last calls ends it. */
export interface Gesture {
  /** Objects are on their way: they may also be dropped onto a panel, which cancels the gesture. */
  readonly movesObjects?: boolean;
  move(event: ToolEvent): void;
  end(event: ToolEvent): void;
  /** Undoes what the gesture has changed. */
  cancel(): void;
  drawOverlay?(...overlay: Parameters<OverlayPainter>): void;
}

/** How far from a target the pointer may be: a finger covers more of the canvas than a mouse or pen points at. */
export function reachOf({ pointerType }: Pick<ToolEvent, 'pointerType'>, pixels: number): number {
  return pointerType === 'touch' ? 2.5 * pixels : pixels;
}

/** Whether a press has become a drag. */
export function isDragged({ view }: Editor, from: Point, to: Point, threshold = DRAG_THRESHOLD): boolean {
  return Math.hypot(to.x - from.x, to.y - from.y) * view.zoom >= threshold;
}

/** A displacement led along the nearest of eight directions, which the user's constrain angle turns. */
export function alongDirections(editor: Editor, dx: number, dy: number): Point {
  const base = -constrainAngle(editor);
  const direction = Math.round(((Math.atan2(dy, dx) * 180) / Math.PI - base) / 45) * 45 + base;
  const [cos, sin] = [cosDegrees(direction), sinDegrees(direction)];
  const length = dx * cos + dy * sin;
  return { x: length * cos, y: length * sin };
}

/** Shows beside the pointer how far something was moved. */
export function showDistance(editor: Editor, { sx, sy }: ToolEvent, dx: number, dy: number): void {
  const text = `dX: ${formatDocLength(editor, dx)}\ndY: ${formatDocLength(editor, dy)}`;
  editor.feedback = { sx, sy, text };
}

/** Takes measures and alignment guides of a gesture off the canvas. */
export function clearFeedback(editor: Editor | null): void {
  if (!editor) return;
  editor.feedback = null;
  editor.alignmentGuides = null;
  editor.emit('overlay');
}

/** An angle as the user sees it: counter-clockwise, from −180 up to 180, with one decimal at most. */
export function formatAngle(degrees: number): string {
  const seen = wholeTurn(180 - degrees);
  return `${Math.round((seen - 180) * 10) / 10 + 0}°`;
}
