/*
 * Selects a misspelled or repeated word on the canvas and pans the view if the word can't be seen.
 * The word's outline is mapped from its text frame to the screen and compared with the canvas and
 * the dialog. All rectangles are relative to the top left corner of the canvas host. The zoom
 * stays as it is.
 */
import { rectsIntersect } from '../../../core/bounds/rects';
import type { Editor } from '../../../core/editor/editor';
import type { Rect } from '../../../core/geometry/types';
import type { App } from '../../../shell/app/app';
import { selectionRects } from '../../../type/engine/caret';
import { layoutText } from '../../../type/engine/layout';
import { storyFrames } from '../../../type/stories/story-frames';
import type { FoundIssue } from './spelling-walk';
import { mapPoints, textToScreen } from './underlines';

const MARGIN = 24;

/** Selects a word in its text, and moves the view when it is out of sight or below the dialog. */
export function showWord(app: App, { node, issue }: FoundIssue, dialog: HTMLElement | null): void {
  const { editor } = app;
  const host = editor && app.views.get(editor)?.host.getBoundingClientRect();
  if (!host) return;
  // The order matters: `editText` is looked up on the tool that is current after the switch, and
  // the selection is set only if a session for this very text is open by then.
  app.setTool('type');
  (app.tool as { editText?(id: string): void } | null)?.editText?.(node.id);
  if (app.typeSession?.id === node.id) app.typeSession.setSelection(issue.start, issue.end);

  const word = wordOnScreen(editor, { node, issue });
  if (!word) return;
  const canvas = { x: 0, y: 0, w: host.width, h: host.height };
  const covered = dialog?.getBoundingClientRect();
  // Client coordinates are shifted by the host's position to match those of the word.
  const cover = covered && {
    x: covered.x - host.x,
    y: covered.y - host.y,
    w: covered.width,
    h: covered.height,
  };
  const inSight = word.x >= 0 && word.y >= 0 && word.x + word.w <= canvas.w && word.y + word.h <= canvas.h;
  if (inSight && !(cover && rectsIntersect(word, cover))) return;
  const free = cover ? largestBeside(canvas, cover) : canvas;
  const { view } = editor;
  // Centers the word in the free area, but at least MARGIN from its left and top edges. With a
  // free width of 500 at x 0, a word 40 wide at x 900 moves by 230 - 900 = -670 and lands at 230.
  view.set({
    panX: view.panX + free.x + Math.max(MARGIN, (free.w - word.w) / 2) - word.x,
    panY: view.panY + free.y + Math.max(MARGIN, (free.h - word.h) / 2) - word.y,
  });
  editor.viewChanged();
}

/** The first piece of the word; nothing for one that no frame has room for. */
function wordOnScreen(editor: Editor, { node, issue }: FoundIssue): Rect | null {
  // A story can run through several frames. Those without a piece of the word give no outline and
  // are passed over.
  for (const frame of storyFrames(editor.doc, node)) {
    const [outline] = selectionRects(layoutText(frame), issue.start, issue.end);
    if (!outline) continue;
    const points = mapPoints(textToScreen(editor, frame), outline);
    // Takes the bounding box of the mapped corners, since the outline of a rotated frame isn't
    // upright on the screen.
    const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
    const [x, y] = [Math.min(...xs), Math.min(...ys)];
    return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y };
  }
  return null;
}

/** The largest part of an area that lies wholly beside what covers some of it. */
function largestBeside(area: Rect, cover: Rect): Rect {
  const [right, bottom] = [cover.x + cover.w, cover.y + cover.h];
  const sides: Rect[] = [
    { ...area, w: cover.x },
    { ...area, x: right, w: area.w - right },
    { ...area, h: cover.y },
    { ...area, y: bottom, h: area.h - bottom },
  ];
  // Sides are negative where the cover reaches past the area. Without the limit, two negative ones
  // would multiply to a positive size.
  const sizeOf = ({ w, h }: Rect) => Math.max(0, w) * Math.max(0, h);
  const largest = sides.reduce((best, side) => (sizeOf(side) > sizeOf(best) ? side : best));
  // If nothing is left free, the whole area is used and the word may end up below the cover.
  return sizeOf(largest) ? largest : area;
}
