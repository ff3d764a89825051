import type { Preferences } from '../document/preferences';
import type { Point } from '../geometry/types';
import type { View } from './view';

const WHEEL_LINE = 16;

/** Converts window coordinates to canvas coordinates. */
type ToCanvas = (x: number, y: number) => Point;

/** Two fingers on the canvas, in window coordinates. */
interface Fingers {
  distance: number;
  center: Point;
}

/** The fingers and the view at the start of a two-finger gesture. */
export interface TwoFingerGesture extends Fingers {
  zoom: number;
  panX: number;
  panY: number;
}

/** Returns the first two pressed pointers, or null if there are fewer. */
function twoFingers(pointers: Iterable<Point>): Fingers | null {
  const [a, b] = pointers;
  if (!a || !b) return null;
  return {
    distance: Math.hypot(b.x - a.x, b.y - a.y) || 1,
    center: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 },
  };
}

export function beginTwoFingerGesture(view: View, pointers: Iterable<Point>): TwoFingerGesture | null {
  const fingers = twoFingers(pointers);
  return fingers && { ...fingers, zoom: view.zoom, panX: view.panX, panY: view.panY };
}

/**
 * Moves and zooms the view with two fingers, without rotating it. Returns false if there are fewer than two.
 */
export function followTwoFingers(
  view: View,
  gesture: TwoFingerGesture,
  pointers: Iterable<Point>,
  toCanvas: ToCanvas,
): boolean {
  const fingers = twoFingers(pointers);
  if (!fingers) return false;
  const { x, y } = fingers.center;
  view.set({
    zoom: gesture.zoom,
    panX: gesture.panX + x - gesture.center.x,
    panY: gesture.panY + y - gesture.center.y,
  });
  const at = toCanvas(x, y);
  view.zoomAt((gesture.zoom * fingers.distance) / gesture.distance, at.x, at.y);
  return true;
}

/** Moves the view by a turn of the wheel, or zooms it around the pointer. */
export function followWheel(view: View, event: WheelEvent, prefs: Preferences, toCanvas: ToCanvas): void {
  const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? WHEEL_LINE : 1;
  const dx = event.deltaX * unit;
  const dy = event.deltaY * unit;
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const zooms = prefs.get('zoomWithWheel') && !shiftKey ? !altKey && !metaKey : ctrlKey || metaKey || altKey;
  if (zooms) {
    // A pinch on a trackpad arrives as small wheel turns with Ctrl.
    const rate = ctrlKey && !metaKey && Math.abs(dy) < 50 ? 0.01 : 0.0025;
    const at = toCanvas(event.clientX, event.clientY);
    view.zoomAt(view.zoom * Math.exp(-dy * rate), at.x, at.y);
  } else if (shiftKey && !dx) view.set({ panX: view.panX - dy });
  else view.set({ panX: view.panX - dx, panY: view.panY - dy });
}
