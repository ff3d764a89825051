import type { Editor } from '../../core/editor/editor';
import { copyInPlace } from '../../editing/gestures/copy-in-place';
import { clipboardStore } from '../../editing/operations/clipboard-hooks';
import { copySelection } from '../../editing/operations/copy-selection';
import { deleteSelection } from '../../editing/operations/delete-selection';
import { type PasteMode, pasteClipboard } from '../../editing/operations/paste-clipboard';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../../shell/commands/conditions';
import { clearings, clearingsInOrder } from './clearings';

const canPaste = (app: App) => hasEditor(app) && !!clipboardStore.data;

/** Copies or cuts the selection, then updates the system clipboard. */
const copy = (cut: boolean) => (editor: Editor, app: App) => {
  if (copySelection(editor, { cut })) return app.clipboardToSystem?.();
};

const paste = (id: string, label: string, shortcut: string, mode: PasteMode): Command => ({
  id: `edit.${id}`,
  label,
  shortcut,
  enabled: mode === 'center' ? hasEditor : canPaste,
  run: onEditor(editor => pasteClipboard(editor, mode)),
});

export const CLIPBOARD_COMMANDS: readonly Command[] = [
  { id: 'edit.cut', label: 'Cut', shortcut: 'Mod+X', enabled: hasSelectedObjects, run: onEditor(copy(true)) },
  {
    id: 'edit.copy',
    label: 'Copy',
    shortcut: 'Mod+C',
    enabled: hasSelectedObjects,
    run: onEditor(copy(false)),
  },
  paste('paste', 'Paste', 'Mod+V', 'center'),
  paste('pasteFront', 'Paste in Front', 'Mod+F', 'front'),
  paste('pasteBack', 'Paste in Back', 'Mod+B', 'back'),
  paste('pasteInPlace', 'Paste in Place', 'Shift+Mod+V', 'place'),
  paste('pasteAll', 'Paste on All Artboards', 'Alt+Shift+Mod+V', 'all'),
  {
    id: 'edit.clear',
    label: 'Clear',
    shortcut: 'Delete',
    altShortcuts: ['Backspace'],
    enabled: app => clearings.some(each => each.isChosen?.(app)) || hasSelectedObjects(app),
    run(app) {
      for (const { clear } of clearingsInOrder()) {
        const cleared = clear(app);
        if (cleared) return cleared;
      }
      return app.editor && deleteSelection(app.editor);
    },
  },
  {
    id: 'edit.duplicate',
    label: 'Duplicate',
    enabled: hasSelectedObjects,
    run: onEditor(editor =>
      editor.doc.transact('Duplicate', () => copyInPlace(editor, editor.topSelection())),
    ),
  },
];
