import { isEqual } from '../../base/equal';
import { transformRectBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { ViewSnapshot } from '../../core/editor/view';
import type { App } from './app';
import { isCompactWindow } from './compact-window';

const MARGIN = 16;

/** Views that were moved, with how they were before and after. */
const moved = new WeakMap<Editor, { before: ViewSnapshot; after: ViewSnapshot }>();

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
  moveAbovePanels(editor, { panY: view.panY + bottom - (y + h) });
}

/** Moves the view for as long as the panels are open. */
export function moveAbovePanels(editor: Editor, to: Partial<ViewSnapshot>): void {
  const { view } = editor;
  const before = (isAsMoved(editor) && moved.get(editor)?.before) || view.snapshot();
  view.set(to);
  moved.set(editor, { before, after: view.snapshot() });
  editor.viewChanged();
}

/** Shows again what was in sight before the panels came, unless the view has been moved since. */
export function returnBelowPanels({ editor }: App): void {
  if (!editor || !isAsMoved(editor)) return;
  editor.view.set(moved.get(editor)!.before);
  moved.delete(editor);
  editor.viewChanged();
}

function isAsMoved(editor: Editor): boolean {
  const after = moved.get(editor)?.after;
  return !!after && isEqual(after, editor.view.snapshot());
}
