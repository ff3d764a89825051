/*
 * Defines commands for undo, redo, duplication and isolation, with the clipboard commands placed
 * between them. Labels and enabled states are computed from the current editor at each call.
 * Isolation lives in two fields of the editor; commands that change them also fix the selection,
 * emit 'isolation' and invalidate the editor, in that order.
 */
import { copyInPlace } from '../../tools/operations/copy-in-place';
import type { App } from '../app/app';
import { CLIPBOARD_COMMANDS } from './clipboard-commands';
import type { Command } from './command';
import { hasSelectedObjects, onEditor } from './conditions';

export const EDIT_COMMANDS: readonly Command[] = [
  {
    id: 'edit.undo',
    // Without a step to name, the trim removes the space after the verb and leaves just "Undo".
    label: app => `Undo ${app.editor?.doc.undoLabel ?? ''}`.trim(),
    shortcut: 'Mod+Z',
    // During a drag it gives the drag up and undoes the step before it.
    enabled: app => !!app.editor && (app.editor.doc.undoStack.length > 0 || !!app.editor.doc.tx),
    run: app => {
      // The tool of the active input comes before the chosen tool. Cancelling has to come first,
      // so that the undo applies to the finished step before the drag.
      (app.input.active?.tool ?? app.tool)?.cancel();
      app.editor?.doc.undo();
    },
  },
  {
    id: 'edit.redo',
    label: app => `Redo ${app.editor?.doc.redoLabel ?? ''}`.trim(),
    shortcut: 'Shift+Mod+Z',
    altShortcuts: ['Mod+Y'],
    enabled: app => app.editor?.doc.canRedo,
    run: onEditor(editor => editor.doc.redo()),
  },
  ...CLIPBOARD_COMMANDS,
  {
    id: 'edit.duplicate',
    label: 'Duplicate',
    enabled: hasSelectedObjects,
    run: onEditor(editor =>
      editor.doc.transact('Duplicate', () => copyInPlace(editor, editor.topSelection())),
    ),
  },
  {
    id: 'object.isolate',
    // Says "Group" also when there is no candidate, so the disabled command has a stable label. It
    // looks only at the selection, not at an argument.
    label: app => {
      const id = isolationCandidate(app);
      const isGroup = !id || app.editor?.doc.get(id)?.type === 'group';
      return isGroup ? 'Isolate Selected Group' : 'Isolate Selected Object';
    },
    // The result is an id or null, and the id counts as enabled.
    enabled: (app, argument) => idOf(argument) ?? isolationCandidate(app),
    run: onEditor((editor, app, argument) => {
      // An id passed by the caller wins over the selection. The candidate is derived from the
      // selection, so this must happen before the selection is cleared.
      editor.isolation = idOf(argument) ?? isolationCandidate(app);
      editor.isolationLeaf = null;
      editor.clearSelection();
      editor.emit('isolation');
      editor.invalidate();
    }),
  },
  {
    id: 'object.exitIsolation',
    label: 'Exit Isolation Mode',
    enabled: app => app.editor?.isolation,
    run: onEditor(editor => {
      // Kept before the field is reset, because the object that was isolated becomes the
      // selection.
      const { isolation } = editor;
      editor.isolation = editor.isolationLeaf = null;
      editor.select(isolation ? [isolation] : []);
      editor.emit('isolation');
      editor.invalidate();
    }),
  },
];

/**
 * Accepts any argument: null, undefined or an object without an id gives undefined, and the caller
 * falls back to the selection.
 */
const idOf = (argument: unknown) => (argument as { id?: string } | null | undefined)?.id;

/** What Isolate would isolate: the first selected group, else the one selected object. */
export function isolationCandidate({ editor }: App): string | null {
  if (!editor) return null;
  // A group is found even among several selected nodes, so a group and two paths still give the
  // group.
  const group = editor.selectedNodes().find(node => node.type === 'group');
  if (group) return group.id;
  const [id, ...others] = editor.topSelection();
  // Without a group, exactly one object must be selected, and it can't be the one that is isolated
  // already.
  if (!id || others.length || id === editor.isolation) return null;
  return editor.doc.get(id)?.type === 'layer' ? null : id;
}
