import type { Command } from './command';
import { onEditor } from './conditions';

export const HISTORY_COMMANDS: readonly Command[] = [
  {
    id: 'edit.undo',
    label: app => `Undo ${app.editor?.doc.undoLabel ?? ''}`.trim(),
    shortcut: 'Mod+Z',
    enabled: ({ editor, input }) =>
      !!editor && (editor.doc.undoStack.length > 0 || !!editor.doc.tx || !!input.active),
    // Undo first cancels unfinished work, such as a drag or stroke, and leaves the history alone.
    run({ editor, input, tool }) {
      if (input.active) return input.giveUp();
      if (tool?.takeBack?.()) return;
      tool?.cancel();
      editor?.doc.undo();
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
