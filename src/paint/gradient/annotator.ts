import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { GradientPaint, GradientStop } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import {
  absoluteGradient,
  isGradientPaint,
  radialFocalOffset,
  sortedStops,
} from '../../engines/paint/gradient';
import { projectOnVector } from '../../engines/paint/gradient-edits';
import { strokeGradientMode } from '../../engines/paint/stroke-gradient';
import { pointSegmentDistance } from '../../geometry/tool-support';
import { editedPaintOf, editedPaints } from './edited-paints';

/** The start (or center) and end of a gradient in document coordinates. */
export interface GradientVector {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

/** A gradient that is being edited on the canvas. Its bar goes from `start` to `end`, in screen pixels. */
export interface Annotator {
  node: Node;
  paint: GradientPaint;
  vector: GradientVector;
  start: Point;
  end: Point;
  /** The length of the bar in screen pixels. */
  length: number;
}

/** Distance of the stop markers from the bar, in screen pixels. */
export const STOP_MARKER_OFFSET = 13;

/**
 * Returns the selected objects whose focused paint is an editable gradient. Gradients along or across a
 * stroke are excluded.
 */
export function gradientTargets(editor: Editor): Node[] {
  const { nodes, paintOf } = editedPaints(editor);
  return nodes.filter(node => {
    const paint = paintOf(node);
    return isGradientPaint(paint) && (editor.focusPaint === 'fill' || strokeGradientMode(paint) === 'within');
  });
}

/** Returns the annotator of the selected gradient, or null unless there is exactly one. */
export function shownAnnotator(editor: Editor): Annotator | null {
  if (!editor.viewOptions.gradientAnnotator) return null;
  const [node, ...others] = gradientTargets(editor);
  const paint = node && editedPaintOf(editor, node);
  if (!isGradientPaint(paint) || others.length) return null;
  const vector = gradientVector(editor.doc, node, paint);
  const start = editor.view.toScreen(vector.x1, vector.y1);
  const end = editor.view.toScreen(vector.x2, vector.y2);
  return { node, paint, vector, start, end, length: Math.hypot(end.x - start.x, end.y - start.y) };
}

/** Returns the vector of a gradient in document coordinates, also for one that fits its object. */
function gradientVector(doc: DocumentView, node: Node, paint: GradientPaint): GradientVector {
  const bounds = sharedBounds(doc, node, 'geometric') ?? { x: 0, y: 0, w: 1, h: 1 };
  const { x1, y1, x2, y2 } = absoluteGradient(paint, bounds);
  return { x1: x1!, y1: y1!, x2: x2!, y2: y2! };
}

/** Returns the screen point at a fraction of the bar's length. */
export function barPoint({ start, end }: Annotator, share: number): Point {
  return { x: start.x + (end.x - start.x) * share, y: start.y + (end.y - start.y) * share };
}

/** Returns the position of a stop's marker: below the bar, or to the right of a vertical one. */
export function stopMarkerPosition(annotator: Annotator, offset: number): Point {
  const { start, end, length } = annotator;
  const at = barPoint(annotator, offset);
  let [nx, ny] = [-(end.y - start.y) / (length || 1), (end.x - start.x) / (length || 1)];
  if (ny < -1e-9 || (Math.abs(ny) <= 1e-9 && nx < 0)) [nx, ny] = [-nx, -ny];
  return { x: at.x + nx * STOP_MARKER_OFFSET, y: at.y + ny * STOP_MARKER_OFFSET };
}

/** Two neighboring stops and the position of their midpoint on the bar. */
export interface GradientSpan {
  /** The index of stop `a` in the paint's list. */
  index: number;
  a: GradientStop;
  b: GradientStop;
  middle: number;
}

export function gradientSpans({ stops }: GradientPaint): GradientSpan[] {
  const sorted = sortedStops(stops);
  return sorted.slice(1).map((b, i) => {
    const a = sorted[i];
    return { index: stops.indexOf(a), a, b, middle: a.offset + (b.offset - a.offset) * (a.midpoint ?? 0.5) };
  });
}

/** Returns the position of the handle that sets the aspect ratio of a radial gradient. */
export function aspectHandlePosition(editor: Editor, { paint, vector }: Annotator): Point {
  const aspect = aspectOf(paint);
  const { x1, y1, x2, y2 } = vector;
  return editor.view.toScreen(x1 - (y2 - y1) * aspect, y1 + (x2 - x1) * aspect);
}

/** Returns the position of the focal point's handle, or null without a focal point. */
export function focalHandlePosition(editor: Editor, { paint, vector }: Annotator): Point | null {
  if (paint.type !== 'radial' || !paint.focal) return null;
  const { x1, y1, x2, y2 } = vector;
  const geometry = { ...vector, r: Math.hypot(x2 - x1, y2 - y1) };
  const offset = radialFocalOffset({ ...paint, ...vector }, geometry);
  return editor.view.toScreen(x1 + offset.x, y1 + offset.y);
}

export function aspectOf(paint: GradientPaint): number {
  return (paint.type === 'radial' && paint.aspect) || 1;
}

/** Projects a point on a line segment: returns the fraction along it and the distance to it. */
export function nearStretch(from: Point, to: Point, at: Point): { share: number; distance: number } {
  const share = projectOnVector({ x1: from.x, y1: from.y, x2: to.x, y2: to.y }, at.x, at.y);
  return { share, distance: pointSegmentDistance(at, from, to) };
}
