import { clamp } from '../../base/numbers';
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
  sortStops,
} from '../../engines/paint/gradient';
import { projectOnVector } from '../../engines/paint/gradient-edits';
import { strokeGradientMode } from '../../engines/paint/stroke-gradient';
import { editedPaintOf, editedPaints } from './edited-paints';

/** The ends of a gradient in document points: origin, or centre, and end. */
export interface GradientVector {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

/** A gradient as it is edited on the canvas: on its object, and its bar from `start` to `end` on screen. */
export interface Annotator {
  node: Node;
  paint: GradientPaint;
  vector: GradientVector;
  start: Point;
  end: Point;
  /** Of the bar, in screen pixels. */
  length: number;
}

/** How far from the bar the stops stand, in screen pixels. */
export const STOP_MARKER_OFFSET = 13;

/** Selected objects whose focused paint is a gradient that can be edited by hand; on strokes only an ordinary one. */
export function gradientTargets(editor: Editor): Node[] {
  const { nodes, paintOf } = editedPaints(editor);
  return nodes.filter(node => {
    const paint = paintOf(node);
    return isGradientPaint(paint) && (editor.focusPaint === 'fill' || strokeGradientMode(paint) === 'within');
  });
}

/** The gradient whose bar and handles are shown: there has to be exactly one. */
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

/** Where a gradient runs over its object, whether it has a place of its own or fits the object. */
function gradientVector(doc: DocumentView, node: Node, paint: GradientPaint): GradientVector {
  const bounds = sharedBounds(doc, node, 'geometric') ?? { x: 0, y: 0, w: 1, h: 1 };
  const { x1, y1, x2, y2 } = absoluteGradient(paint, bounds);
  return { x1: x1!, y1: y1!, x2: x2!, y2: y2! };
}

/** The screen point of a share of the bar. */
export function barPoint({ start, end }: Annotator, share: number): Point {
  return { x: start.x + (end.x - start.x) * share, y: start.y + (end.y - start.y) * share };
}

/** Where the marker of a stop stands: below the bar, or right of an upright one. */
export function stopMarker(annotator: Annotator, offset: number): Point {
  const { start, end, length } = annotator;
  const at = barPoint(annotator, offset);
  let [nx, ny] = [-(end.y - start.y) / (length || 1), (end.x - start.x) / (length || 1)];
  if (ny < -1e-9 || (Math.abs(ny) <= 1e-9 && nx < 0)) [nx, ny] = [-nx, -ny];
  return { x: at.x + nx * STOP_MARKER_OFFSET, y: at.y + ny * STOP_MARKER_OFFSET };
}

/** Two neighbouring stops and where on the bar the midpoint between them lies. */
export interface GradientSpan {
  /** Index of the first stop in the paint's list. */
  index: number;
  a: GradientStop;
  b: GradientStop;
  middle: number;
}

export function gradientSpans({ stops }: GradientPaint): GradientSpan[] {
  const sorted = sortStops(stops);
  return sorted.slice(1).map((b, i) => {
    const a = sorted[i];
    return { index: stops.indexOf(a), a, b, middle: a.offset + (b.offset - a.offset) * (a.midpoint ?? 0.5) };
  });
}

/** The handle that makes a radial gradient an ellipse. */
export function aspectHandle(editor: Editor, { paint, vector }: Annotator): Point {
  const aspect = aspectOf(paint);
  const { x1, y1, x2, y2 } = vector;
  return editor.view.toScreen(x1 - (y2 - y1) * aspect, y1 + (x2 - x1) * aspect);
}

/** The focal point of a radial gradient that has one. */
export function focalHandle(editor: Editor, { paint, vector }: Annotator): Point | null {
  if (paint.type !== 'radial' || !paint.focal) return null;
  const { x1, y1, x2, y2 } = vector;
  const geometry = { ...vector, r: Math.hypot(x2 - x1, y2 - y1) };
  const offset = radialFocalOffset({ ...paint, ...vector }, geometry);
  return editor.view.toScreen(x1 + offset.x, y1 + offset.y);
}

export function aspectOf(paint: GradientPaint): number {
  return (paint.type === 'radial' && paint.aspect) || 1;
}

/** How far along a stretch of the screen a point lies, and how far away from it. */
export function nearStretch(from: Point, to: Point, at: Point): { share: number; distance: number } {
  const share = projectOnVector({ x1: from.x, y1: from.y, x2: to.x, y2: to.y }, at.x, at.y);
  const near = clamp(share, 0, 1);
  const [x, y] = [from.x + (to.x - from.x) * near, from.y + (to.y - from.y) * near];
  return { share, distance: Math.hypot(at.x - x, at.y - y) };
}
