import type { Command } from './command';
import { onEditor } from './conditions';

export const HISTORY_COMMANDS: readonly Command[] = [
  {
    id: 'edit.undo',
    label: app => `Undo ${app.editor?.doc.undoLabel ?? ''}`.trim(),
    shortcut: 'Mod+Z',
    // During a drag it gives the drag up and undoes the step before it.
    enabled: app => !!app.editor && (app.editor.doc.undoStack.length > 0 || !!app.editor.doc.tx),
    run: app => {
      (app.input.active?.tool ?? app.tool)?.cancel();
      app.editor?.doc.undo();
    },
  },
  {
    id: 'edit.redo',
    label: app => `Redo ${app.editor?.doc.redoLabel ?? ''}`.trim(),
    shortcut: 'Shift+Mod+Z',
    enabled: app => app.editor?.doc.canRedo,
    run: onEditor(editor => editor.doc.redo()),
  },
];
