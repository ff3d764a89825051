import { transformRectBounds } from '../../core/bounds/rects';
import type { App } from './app';
import { isCompactWindow } from './compact-window';

const MARGIN = 16;

/** On a phone the open panels cover the lower part of the canvas: the selection moves into the strip above them. */
export function revealAbovePanels({ editor, views, dock }: App): void {
  const host = editor && views.get(editor)?.host;
  const bounds = host && isCompactWindow() && editor.selectionBounds(true);
  if (!bounds) return;
  const { view } = editor;
  const { y, h } = transformRectBounds(bounds, view.matrix);
  const free = dock.el.getBoundingClientRect().top - host.getBoundingClientRect().top;
  if (free <= 0 || y + h <= free) return;
  // It stands at the panels, since the task bar lies above it. Of what is higher than the strip, the middle shows.
  const bottom = h < free - MARGIN ? free - MARGIN : (free + h) / 2;
  view.set({ panY: view.panY + bottom - (y + h) });
  editor.viewChanged();
}
