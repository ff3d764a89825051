/*
 * Describes the slice commands as data, with conditions that decide when they are enabled and
 * handlers that load the real work on demand. Conditions run without the action code, so they use
 * just the selection and slice helpers imported here. A handler takes the current editor, waits
 * for its module and then calls the chosen function. Clearing with the Slice Selection tool goes
 * through the same handlers.
 */
import { loadOnce } from '../../../base/load-once';
import { plug } from '../../../base/plug';
import type { Editor } from '../../../core/editor/editor';
import type { App } from '../../../shell/app/app';
import type { Command } from '../../../shell/commands/command';
import { hasEditor, hasSelectedObjects } from '../../../shell/commands/conditions';
import { hideOrShow, toggle } from '../../../shell/views/view-commands';
import { clearings } from '../../../tools/commands/clearings';
import { hasTargetSlices, selectedSlices, sliceSelection } from './slice-selection';
import { docSlices, objectSlicesOf, slicesClipToArtboards } from './slices';

/**
 * A type import disappears when compiled, so naming the module here doesn't load it.
 */
type Actions = typeof import('./slice-actions');

/**
 * Both modules are shared by several commands, and loadOnce spares the later ones another load.
 */
const actions = loadOnce(() => import('./slice-actions'));
const saveForWeb = loadOnce(() => import('../save-for-web'));

/** Returns a command handler that loads the slice actions on first use. */
const act =
  (choose: (actions: Actions) => (editor: Editor, app: App) => unknown): Command['run'] =>
  async app => {
    // The editor is read before the wait. If the user switches documents during the first load,
    // the action still applies to the document in which the command was given. Without an editor
    // the handler does nothing.
    const { editor } = app;
    const action = choose(await actions());
    return editor && action(editor, app);
  };

export const SLICE_COMMANDS: readonly Command[] = [
  { id: 'slice.make', label: 'Make', enabled: hasSelectedObjects, run: act(a => a.makeSlices) },
  { id: 'slice.release', label: 'Release', enabled: hasTargetSlices, run: act(a => a.releaseSlices) },
  {
    id: 'slice.fromGuides',
    label: 'Create from Guides',
    // The count serves as the condition: 0 guides disables the command, and so does a missing
    // editor.
    enabled: ({ editor }) => editor?.doc.root.guides.length,
    run: act(a => a.createSlicesFromGuides),
  },
  {
    id: 'slice.fromSelection',
    label: 'Create from Selection',
    enabled: hasSelectedObjects,
    run: act(a => a.createSlicesFromSelection),
  },
  {
    id: 'slice.duplicate',
    label: 'Duplicate Slice',
    enabled: hasTargetSlices,
    run: act(a => a.duplicateSlices),
  },
  {
    id: 'slice.combine',
    label: 'Combine Slices',
    // Two is also the least number of parts that combineSlices merges.
    enabled: ({ editor }) => editor && sliceSelection(editor).size > 1,
    run: act(a => a.combineSlices),
  },
  {
    id: 'slice.divide',
    label: 'Divide Slices...',
    enabled: hasTargetSlices,
    run: act(a => (editor, app) => a.divideSlicesDialog(app, editor)),
  },
  {
    id: 'slice.deleteAll',
    label: 'Delete All',
    enabled: ({ editor }) => editor && docSlices(editor.doc).length,
    run: act(a => a.deleteAllSlices),
  },
  {
    id: 'slice.options',
    label: 'Slice Options...',
    // The dialog edits a single slice. That can be the one in the slice selection, or the one
    // slice linked to the selected objects, even when no slice is selected itself.
    enabled: ({ editor }) =>
      editor &&
      (sliceSelection(editor).size === 1 || objectSlicesOf(editor.doc, editor.topSelection()).length === 1),
    run: act(a => a.editSliceOptions),
  },
  {
    id: 'slice.clipToArtboard',
    label: 'Clip to Artboard',
    enabled: hasEditor,
    checked: ({ editor }) => !!editor && slicesClipToArtboards(editor.doc),
    run: act(a => a.toggleSliceClip),
  },
  toggle('view.slices', 'slices', hideOrShow('Slices')),
  toggle('view.lockSlices', 'lockSlices', 'Lock Slices'),
  {
    id: 'file.saveForWeb',
    label: 'Save for Web...',
    shortcut: 'Alt+Shift+Mod+S',
    enabled: hasEditor,
    run: async app => {
      // Taken before the import for the same reason as in act: the dialog belongs to the document
      // that was current when the command ran.
      const { editor } = app;
      const { saveForWebDialog } = await saveForWeb();
      return editor && saveForWebDialog(app, editor);
    },
  },
  {
    id: 'file.saveSlices',
    label: 'Save Selected Slices...',
    enabled: ({ editor }) => editor && sliceSelection(editor).size > 0,
    run: async app => {
      const { editor } = app;
      const { saveSelectedSlices } = await saveForWeb();
      return editor && saveSelectedSlices(app, editor);
    },
  },
];

/** Makes the Clear command delete the selected slices while the Slice Selection tool is active. */
export function clearSlices(app: App): void {
  // Returns the editor rather than true, so one function serves as the condition and as the check
  // before deleting. Locked slices, another tool or a selection without deletable slices give a
  // falsy result.
  const deletable = ({ editor, toolId }: App) =>
    toolId === 'slice-select' && editor && !editor.viewOptions.lockSlices && selectedSlices(editor).length > 0
      ? editor
      : null;
  app.own(
    plug(clearings, {
      of: 'slices',
      isChosen: deletable,
      // The condition is tested again here, so a call that didn't ask isChosen first can't delete
      // slices under another tool or while they are locked.
      clear: app => deletable(app) && act(a => a.deleteSelectedSlices)(app),
    }),
  );
}
