import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { reachOf } from '../../editing/gestures/gesture';
import {
  type Annotator,
  aspectHandlePosition,
  aspectOf,
  barPoint,
  focalHandlePosition,
  gradientSpans,
  nearStretch,
  stopMarkerPosition,
} from './annotator';

/** A part of the annotator that can be dragged. */
export type GradientPart =
  | { kind: 'stop' | 'mid'; index: number }
  | { kind: 'bar'; offset: number }
  | { kind: 'origin' | 'end' | 'rotate' | 'aspect' | 'focal' };

/** Hit distances in screen pixels. */
const MARKER_HIT_RADIUS = 7;
const HANDLE_HIT_RADIUS = 6;
const ROTATE_ZONE_RADIUS = 16;
export const LINE_HIT_DISTANCE = 4;
/**
 * Minimum lengths of the bar, in screen pixels, for hitting stops and midpoints. On a shorter bar they would
 * cover the ends.
 */
const SHORTEST_BAR = { stops: 12, midpoints: 20 };

/** Returns the part under the pointer. Smaller parts take precedence over those beneath them. */
export function gradientPartAt(editor: Editor, annotator: Annotator, event: ToolEvent): GradientPart | null {
  const { paint, start, end, length } = annotator;
  const pointer = { x: event.sx, y: event.sy };
  const isNear = (at: Point, radius: number): boolean =>
    Math.hypot(at.x - pointer.x, at.y - pointer.y) <= reachOf(event, radius);
  const radial = paint.type === 'radial';

  if (length > SHORTEST_BAR.stops) {
    const index = paint.stops.findLastIndex(stop =>
      isNear(stopMarkerPosition(annotator, stop.offset), MARKER_HIT_RADIUS),
    );
    if (index >= 0) return { kind: 'stop', index };
  }
  if (length > SHORTEST_BAR.midpoints) {
    const span = gradientSpans(paint).find(({ middle }) =>
      isNear(barPoint(annotator, middle), HANDLE_HIT_RADIUS),
    );
    if (span) return { kind: 'mid', index: span.index };
  }
  if (isNear(end, MARKER_HIT_RADIUS)) return { kind: 'end' };
  const focal = focalHandlePosition(editor, annotator);
  if (focal && isNear(focal, HANDLE_HIT_RADIUS)) return { kind: 'focal' };
  if (isNear(start, MARKER_HIT_RADIUS)) return { kind: radial && event.alt ? 'focal' : 'origin' };
  if (radial && isNear(aspectHandlePosition(editor, annotator), HANDLE_HIT_RADIUS)) return { kind: 'aspect' };
  if (isNear(end, ROTATE_ZONE_RADIUS)) return { kind: 'rotate' };
  const reach = reachOf(event, LINE_HIT_DISTANCE);
  if (radial && distanceToRing(annotator, pointer) <= reach) return { kind: 'rotate' };
  const { share, distance } = nearStretch(start, end, pointer);
  return share > 0 && share < 1 && distance <= reach ? { kind: 'bar', offset: share } : null;
}

/** Returns the radii of the ellipse around a radial gradient, along and across the bar. */
export function ringRadii({ paint, length }: Annotator): [along: number, across: number] {
  return [Math.max(length, 0.5), Math.max(length * aspectOf(paint), 0.5)];
}

/** Estimates the distance of a screen point to the ellipse. Accurate only near it. */
function distanceToRing(annotator: Annotator, at: Point): number {
  const { start, end, length } = annotator;
  const [along, across] = ringRadii(annotator);
  const [ux, uy] = length ? [(end.x - start.x) / length, (end.y - start.y) / length] : [1, 0];
  const [dx, dy] = [at.x - start.x, at.y - start.y];
  const x = (dx * ux + dy * uy) / along;
  const y = (dy * ux - dx * uy) / across;
  const slope = 2 * Math.hypot(x / along, y / across);
  return slope ? Math.abs(x * x + y * y - 1) / slope : Math.min(along, across);
}
