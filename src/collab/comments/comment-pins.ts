/*
 * Places, draws and hit-tests the numbered comment pins of an editor. Both drawing and hit-testing
 * compute the positions afresh from the listed threads and the current view, so no cached position
 * can go stale after a pan or zoom. Pins are painted in list order and searched from the end,
 * which makes the one painted last the one that is hit. The comment being drafted gets a dashed
 * pin above the others and can't be hit.
 */
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import type { CommentThread } from '../../engines/sharing/records';
import type { App } from '../../shell/app/app';
import { avatarColor } from '../avatars';
import type { ListedThread } from './comments-controller';

/** A pin on the canvas, in screen pixels. Its point is the lower left corner. */
export interface CommentPin extends ListedThread, Point {
  attached: boolean;
}

const RADIUS = 11;
const ACTIVE_RADIUS = 13;
/**
 * Larger than `RADIUS`, so a near miss still counts as a hit.
 */
const REACH = 14;
const FINGER_REACH = 22;
const RESOLVED = '#7a7a7a';

/** The color of a thread, on the canvas and in the list. */
export const pinColor = ({ resolved, author }: CommentThread): string =>
  resolved ? RESOLVED : avatarColor(author?.id);

/**
 * Yields no pins if the document has no comments or the app has no comment controller. Sizes are
 * added after the conversion to screen pixels, so pins keep their size at any zoom.
 */
function commentPinPositions({ comments }: App, editor: Editor): CommentPin[] {
  if (!editor.doc.comments || !comments) return [];
  return comments.listed(editor).map(listed => {
    const { x, y, attached } = comments.pin(listed.thread, editor);
    return { ...listed, ...editor.view.toScreen(x, y), attached };
  });
}

/** Returns the topmost pin under the pointer. */
export function hitCommentPin(
  app: App,
  editor: Editor,
  { sx, sy, pointerType }: Pick<ToolEvent, 'sx' | 'sy' | 'pointerType'>,
): CommentPin | undefined {
  // Distances run from the centre of the circle, not from the pin's point. A pin at (100, 200) has
  // its centre at (111, 189), so a mouse at (120, 180) is about 12.7 away and hits.
  const reach = pointerType === 'touch' ? FINGER_REACH : REACH;
  return commentPinPositions(app, editor).findLast(
    ({ x, y }) => Math.hypot(x + RADIUS - sx, y - RADIUS - sy) <= reach,
  );
}

export function drawCommentPins(context: CanvasRenderingContext2D, app: App, editor: Editor): void {
  const { comments } = app;
  if (!comments) return;
  const pins = commentPinPositions(app, editor);
  // The draft and the active thread belong to the app's current editor, so another editor shows
  // neither.
  const draft = editor === app.editor ? comments.draft : null;
  // This runs on every pointer move, and setting a font is the most expensive step.
  if (!pins.length && !draft) return;
  context.save();
  context.font = '700 11px Inter, system-ui, sans-serif';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (const { thread, number, x, y } of pins) {
    const isActive = editor === app.editor && thread.id === comments.active;
    const radius = isActive ? ACTIVE_RADIUS : RADIUS;
    context.beginPath();
    context.moveTo(x, y);
    context.arc(x + radius, y - radius, radius, Math.PI / 2, Math.PI / 2 + 2 * Math.PI);
    context.closePath();
    context.fillStyle = pinColor(thread);
    context.fill();
    context.strokeStyle = '#ffffff';
    context.lineWidth = isActive ? 2.5 : 1.5;
    context.stroke();
    context.fillStyle = '#ffffff';
    context.fillText(String(number), x + radius, y - radius + 0.5);
  }
  if (draft) drawDraftPin(context, app, editor, draft);
  // Also undoes the dashes that `drawDraftPin` sets, which would otherwise carry over to whatever
  // is drawn next.
  context.restore();
}

/**
 * Expects the caller to have checked `comments` and to save and restore the context. A draft has
 * an anchor but no thread yet, so the pin shows no number and takes its outline color from the
 * current author.
 */
function drawDraftPin(
  context: CanvasRenderingContext2D,
  { comments }: App,
  editor: Editor,
  draft: Pick<CommentThread, 'anchor'>,
): void {
  const place = comments!.pin(draft, editor);
  const { x, y } = editor.view.toScreen(place.x, place.y);
  context.beginPath();
  context.arc(x + RADIUS, y - RADIUS, RADIUS, 0, 2 * Math.PI);
  context.fillStyle = 'rgba(255, 255, 255, 0.9)';
  context.fill();
  context.setLineDash([3, 2]);
  context.lineWidth = 2;
  context.strokeStyle = avatarColor(comments!.author(editor).id);
  context.stroke();
}
