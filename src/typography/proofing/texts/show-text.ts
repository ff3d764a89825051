import { applyMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { selectionRects } from '../../../engines/type/layout/caret';
import type { App } from '../../../shell/app/app';
import { topDialog } from '../../../shell/ui/top-dialog';
import { beginEditing } from '../../../type/editing/begin-editing';
import type { TextRange, TypeSession } from '../../../type/editing/type-session';
import { storyFrames } from '../../../type/stories/story-frames';

const MARGIN = 24;

/**
 * Opens a text with the Type tool, selects a range and scrolls to it if necessary. Returns false for texts
 * that can't be edited on the canvas.
 */
export function showInText(app: App, id: string, { start, end }: TextRange): boolean {
  const { editor } = app;
  const node = editor?.doc.get(id);
  if (!editor || node?.type !== 'text') return false;
  // A single unlocked frame is enough to edit the text of a thread.
  const frame = storyFrames(editor.doc, node).find(each => !editor.doc.isLocked(each.id));
  if (!frame) return false;
  if (app.toolId !== 'type') app.setTool('type');
  const session = beginEditing(app, editor, frame.id);
  if (!session) return false;
  session.setSelection(start, end);
  reveal(app, session);
  return true;
}

/** Scrolls only if the first selected line isn't visible. */
function reveal({ views }: App, { editor, node, layout, range }: TypeSession): void {
  const host = views.get(editor)?.host.getBoundingClientRect();
  const [line] = layout ? selectionRects(layout, range.start, range.end) : [];
  if (!host || !node || !line) return;
  const toScreen = multiplyMatrix(editor.view.matrix, node.transform);
  const points = line.map(({ x, y }) => applyMatrix(toScreen, x, y));
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  const free = freePart(host, topDialog()?.getBoundingClientRect());
  const isSeen = left >= free.x && right <= free.x + free.w && top >= free.y && bottom <= free.y + free.h;
  if (isSeen) return;
  const { panX, panY } = editor.view;
  // If the line is wider than the free area, its start is shown.
  editor.view.set({
    panX: panX + free.x + Math.max(MARGIN, (free.w - (right - left)) / 2) - left,
    panY: panY + free.y + Math.max(MARGIN, (free.h - (bottom - top)) / 2) - top,
  });
  editor.viewChanged();
}

/** Returns the largest part of the canvas that isn't covered by the dialog, in canvas coordinates. */
function freePart(host: DOMRect, dialog: DOMRect | undefined): Rect {
  const all = { x: 0, y: 0, w: host.width, h: host.height };
  if (!dialog) return all;
  const [left, top] = [dialog.left - host.left, dialog.top - host.top];
  const [right, bottom] = [left + dialog.width, top + dialog.height];
  if (left >= all.w || right <= 0 || top >= all.h || bottom <= 0) return all;
  const parts = [
    { ...all, w: Math.max(0, left) },
    { ...all, x: right, w: Math.max(0, all.w - right) },
    { ...all, h: Math.max(0, top) },
    { ...all, y: bottom, h: Math.max(0, all.h - bottom) },
  ];
  return parts.reduce((best, part) => (part.w * part.h > best.w * best.h ? part : best));
}
