import { isEqual } from '../../base/equal';
import { transformRectBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { ViewSnapshot } from '../../core/editor/view';
import type { App } from './app';
import { isCompactWindow } from './compact-window';

const MARGIN = 16;

/** Views that were moved for the panels, with their state before and after. */
const moved = new WeakMap<Editor, { before: ViewSnapshot; after: ViewSnapshot }>();

/**
 * On phones, open panels cover the lower part of the canvas. Moves the view so that the selection is visible
 * above them.
 */
export function revealAbovePanels({ editor, views, dock }: App): void {
  const host = editor && views.get(editor)?.host;
  const bounds = host && isCompactWindow() && editor.selectionBounds(true);
  if (!bounds) return;
  const { view } = editor;
  const { y, h } = transformRectBounds(bounds, view.matrix);
  const free = dock.el.getBoundingClientRect().top - host.getBoundingClientRect().top;
  if (free <= 0 || y + h <= free) return;
  // Align the selection with the panels, because the task bar needs the space above. If it is higher than the
  // free area, show its middle.
  const bottom = h < free - MARGIN ? free - MARGIN : (free + h) / 2;
  moveAbovePanels(editor, { panY: view.panY + bottom - (y + h) });
}

/** Moves the view until the panels are closed. */
export function moveAbovePanels(editor: Editor, to: Partial<ViewSnapshot>): void {
  const { view } = editor;
  const before = (isAsMoved(editor) && moved.get(editor)?.before) || view.snapshot();
  view.set(to);
  moved.set(editor, { before, after: view.snapshot() });
  editor.viewChanged();
}

/** Restores the view from before the panels were opened, unless the user has moved it since. */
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
