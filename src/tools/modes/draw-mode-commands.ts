/*
 * Builds one choice command per drawing mode and one that cycles through them. Both kinds end in
 * `choose`, which writes the mode and the target id to the active editor. `changed` is called
 * after that, because the interface reads the mode back from the editor.
 */
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { DRAW_MODES, type DrawMode, drawInsideCandidate, drawModeOf } from './draw-mode';

export const DRAW_MODE_LABELS: Readonly<Record<DrawMode, string>> = {
  normal: 'Draw Normal',
  behind: 'Draw Behind',
  inside: 'Draw Inside',
};

/** Returns the commands that select a drawing mode. `changed` is called to update the interface. */
export function drawModeCommands(changed: () => void): Command[] {
  const choose = (app: App, mode: DrawMode): void => {
    const { editor } = app;
    if (!editor) return;
    const path = mode === 'inside' ? drawInsideCandidate(editor) : null;
    if (mode === 'inside' && !path) {
      app.notify('Select one path or compound path to draw inside.');
      return;
    }
    editor.drawInsideId = path?.id ?? null;
    editor.drawMode = mode;
    changed();
    editor.emit('overlay');
    app.notify(DRAW_MODE_LABELS[mode], { polite: true });
  };
  // While inside is the chosen mode this stays enabled without a candidate; running it then just
  // notifies and keeps the old target.
  const canDrawInside = ({ editor }: App) =>
    !!editor && (!!drawInsideCandidate(editor) || editor.drawMode === 'inside');

  return [
    ...DRAW_MODES.map(
      (mode): Command => ({
        id: `view.drawMode.${mode}`,
        label: DRAW_MODE_LABELS[mode],
        enabled: mode === 'inside' ? canDrawInside : hasEditor,
        choice: true,
        checked: ({ editor }) => drawModeOf(editor) === mode,
        run: app => choose(app, mode),
      }),
    ),
    {
      id: 'view.drawMode.cycle',
      label: 'Cycle Drawing Modes',
      shortcut: 'Shift+D',
      enabled: hasEditor,
      run: app => {
        // Counts from the effective mode; from inside, (2 + 1) % 3 = 0 wraps to normal.
        const next = DRAW_MODES[(DRAW_MODES.indexOf(drawModeOf(app.editor)) + 1) % DRAW_MODES.length];
        // Without this skip `choose` would stop at its message and the cycle would stay on behind.
        choose(app, next === 'inside' && !drawInsideCandidate(app.editor!) ? 'normal' : next);
      },
    },
  ];
}
