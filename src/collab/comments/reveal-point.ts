import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import type { App } from '../../shell/app/app';
import { isCompactWindow } from '../../shell/app/compact-window';

/** The minimum distance between a visible point and the edge of the view, in screen pixels. */
const MARGIN = 40;

/** Centers the view on a document point unless it is well visible. On phones, panels cover a part. */
export function revealPoint(app: App, editor: Editor, { x, y }: Point): void {
  const { view } = editor;
  const { width, height } = view;
  const canvas = app.views.get(editor)?.host.getBoundingClientRect();
  const covered = canvas && app.dockOpen && isCompactWindow();
  const free = covered ? Math.min(height, app.dock.el.getBoundingClientRect().top - canvas.top) : height;
  const at = view.toScreen(x, y);
  const margin = Math.min(MARGIN, free / 4);
  const isInSight = at.x >= margin && at.x <= width - margin && at.y >= margin && at.y <= free - margin;
  if (isInSight) return;
  view.set({ panX: view.panX + width / 2 - at.x, panY: view.panY + free / 2 - at.y });
  editor.viewChanged();
}
