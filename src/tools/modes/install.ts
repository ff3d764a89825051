/*
 * Connects the drawing modes to the app: a toolbar button with a menu, the commands, the hook that
 * places new artwork, and the canvas markers. `refresh` brings the button in line with the active
 * editor's effective mode, and runs after commands as well as on app events. The overlay painter
 * reads that same mode, so button and markers agree.
 */
import { plug } from '../../base/plug';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { inflateRect, transformRectBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { type OverlayPainter, overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import { icon } from '../../shell/ui/icons';
import { iconButton } from '../../shell/ui/small-controls';
import { DRAW_MODES, drawByMode, drawInsideTarget, drawModeOf } from './draw-mode';
import { DRAW_MODE_LABELS, drawModeCommands } from './draw-mode-commands';

/** The markers around the path for Draw Inside. */
const MARK = { color: '#4f80ff', margin: 4, length: 14 };

export function installDrawModes(app: App): void {
  const menu = DRAW_MODES.map(mode => `view.drawMode.${mode}`);
  const button = iconButton(
    'draw-normal',
    'Drawing Modes',
    () => app.showMenuAt(button, menu, 'Drawing Modes'),
    {
      className: 'tool-btn small draw-mode-btn',
    },
  );
  button.setAttribute('aria-haspopup', 'menu');
  let shown = '';
  const refresh = (): void => {
    const misc = app.root.querySelector('.toolbar-misc');
    // Comes before the early return, so a toolbar without the button gets it back even when the
    // mode is unchanged.
    if (misc && !misc.contains(button)) misc.prepend(button);
    const mode = drawModeOf(app.editor);
    if (mode === shown) return;
    shown = mode;
    const label = `Drawing Modes: ${DRAW_MODE_LABELS[mode]}`;
    button.replaceChildren(icon(`draw-${mode}`, 18));
    button.setAttribute('aria-label', label);
    button.dataset.tip = `${label} (Shift+D)`;
  };
  const follow = (editor: Editor | null): void => {
    // A hook that is already set stays, so activating an editor again changes nothing.
    if (editor) editor.drawTargetHook ??= drawByMode;
    refresh();
  };
  app.commands.register(drawModeCommands(refresh));
  app.on('active-editor', follow);
  app.on('chrome', refresh);
  // Covers an editor that is already active at installation.
  follow(app.editor);
  app.own(
    plug(overlayPainters, (context, editor, colors) => {
      // The effective mode is inside only while the target exists, which `markTarget` relies on.
      if (editor === app.editor && drawModeOf(editor) === 'inside') markTarget(context, editor, colors);
    }),
  );
}

/** Draws a bracket at each corner of the path for Draw Inside. */
const markTarget: OverlayPainter = (context, editor) => {
  const bounds = geometricBounds(editor.doc, drawInsideTarget(editor)!);
  if (!bounds) return;
  // The margin is added after the view transform, so zooming doesn't scale it.
  const { x, y, w, h } = inflateRect(transformRectBounds(bounds, editor.view.matrix), MARK.margin);
  // A third of each side at most keeps brackets apart: a width of 30 gives arms of 10 or less.
  const length = Math.min(MARK.length, w / 3, h / 3);
  context.strokeStyle = MARK.color;
  context.lineWidth = 1.5;
  context.setLineDash([3, 2]);
  context.beginPath();
  // Each row is a corner and the directions that lead inward from it.
  for (const [left, top, right, down] of [
    [x, y, 1, 1],
    [x + w, y, -1, 1],
    [x + w, y + h, -1, -1],
    [x, y + h, 1, -1],
  ]) {
    context.moveTo(left, top + down * length);
    context.lineTo(left, top);
    context.lineTo(left + right * length, top);
  }
  context.stroke();
};
