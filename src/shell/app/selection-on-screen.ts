import type { Rect } from '../../core/geometry/types';
import type { App } from './app';

/**
 * Returns the visible part of the selection's bounding box in window coordinates, or null if none is visible.
 */
export function selectionOnScreen({ editor, views }: App): Rect | null {
  const host = editor && views.get(editor)?.host.getBoundingClientRect();
  const bounds = host && editor.selectionBounds(true);
  if (!bounds) return null;
  const { x, y, w, h } = bounds;
  const corners = [
    [x, y],
    [x + w, y],
    [x, y + h],
    [x + w, y + h],
  ].map(([left, top]) => editor.view.toScreen(left!, top!));
  const [xs, ys] = [corners.map(corner => corner.x), corners.map(corner => corner.y)];
  const left = Math.max(0, Math.min(...xs));
  const top = Math.max(0, Math.min(...ys));
  const width = Math.min(host.width, Math.max(...xs)) - left;
  const height = Math.min(host.height, Math.max(...ys)) - top;
  return width < 0 || height < 0 ? null : { x: host.left + left, y: host.top + top, w: width, h: height };
}
