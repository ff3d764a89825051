/*
 * Defines the artboard commands with their labels, their conditions and what they run. Labels and
 * conditions are evaluated from what is imported here directly, whereas the actions and dialogs
 * sit behind dynamic imports that are requested when a command first runs. That is why the run
 * functions are asynchronous. Most entries are made by `command`, which loads the actions and
 * passes them on with the editor.
 */
import { loadOnce } from '../../base/load-once';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor, selectionHas } from '../../shell/commands/conditions';
import { pickedArtboards } from './picked-artboards';
import { isPlainRectangle } from './plain-rectangle';

/**
 * Importing these modules statically as well would undo the split and load them at the start.
 */
const actions = loadOnce(() => import('./artboard-actions'));
const dialogs = loadOnce(() => import('./artboard-dialogs'));

/**
 * A type query only, which is erased when compiling and so doesn't load the module.
 */
type Actions = typeof import('./artboard-actions');

/**
 * Guards the delete commands, since a document has to keep one artboard.
 */
const hasSeveral = ({ editor }: App): boolean => !!editor && editor.doc.artboards.length > 1;

/** Returns a command label for one or several artboards. */
const onPicked =
  (verb: string) =>
  ({ editor }: App): string =>
    editor && pickedArtboards(editor).length > 1 ? `${verb} Artboards` : `${verb} Artboard`;

/** Runs Clear while the Artboard tool is active. */
export const clearArtboard = onEditor(async (editor, app) =>
  (await actions()).deleteActiveArtboard(editor, app),
);

function command(
  name: string,
  label: Command['label'],
  enabled: Command['enabled'],
  run: (actions: Actions, editor: Editor, app: App) => unknown,
): Command {
  // The name is put behind a shared prefix, so `moveUp` becomes `artboards.moveUp`. Code that runs
  // a command has to use the full id.
  return {
    id: `artboards.${name}`,
    label,
    enabled,
    run: onEditor(async (editor, app) => run(await actions(), editor, app)),
  };
}

export const ARTBOARD_COMMANDS: readonly Command[] = [
  {
    id: 'artboards.options',
    label: 'Artboard Options...',
    enabled: hasEditor,
    run: onEditor(async (editor, app, argument) => {
      // Callers may pass `{ index: 2 }` to open the dialog for a certain artboard. Without an
      // argument or an index, the active one is used.
      const { index = editor.activeArtboard } = (argument ?? {}) as { index?: number };
      return (await dialogs()).artboardOptionsDialog(app, index);
    }),
  },
  command('convert', 'Convert to Artboards', selectionHas(isPlainRectangle), (does, editor) =>
    does.convertSelection(editor),
  ),
  {
    id: 'artboards.rearrange',
    label: 'Rearrange All Artboards...',
    enabled: hasEditor,
    run: async app => (await dialogs()).rearrangeDialog(app),
  },
  command('fitArtwork', 'Fit to Artwork Bounds', hasEditor, (does, editor, app) =>
    does.fitToArtwork(editor, app),
  ),
  command('fitSelection', 'Fit to Selected Art', hasSelectedObjects, (does, editor) =>
    does.fitToSelection(editor),
  ),
  command('new', 'New Artboard', hasEditor, (does, editor) => does.newArtboard(editor)),
  command('duplicate', onPicked('Duplicate'), hasEditor, (does, editor) =>
    does.duplicatePickedArtboards(editor),
  ),
  command('delete', onPicked('Delete'), hasSeveral, (does, editor, app) =>
    does.deletePickedArtboards(editor, app),
  ),
  command('deleteEmpty', 'Delete Empty Artboards', hasSeveral, (does, editor, app) =>
    does.deleteEmptyArtboards(editor, app),
  ),
  command(
    'moveUp',
    'Move Up',
    ({ editor }) => editor && editor.activeArtboard > 0,
    (does, editor) => does.moveActiveArtboard(editor, -1),
  ),
  command(
    'moveDown',
    'Move Down',
    ({ editor }) => editor && editor.activeArtboard < editor.doc.artboards.length - 1,
    (does, editor) => does.moveActiveArtboard(editor, 1),
  ),
  command(
    'resetNames',
    'Reset Names',
    ({ editor }) => editor?.doc.artboards.some(({ name }, i) => name !== `Artboard ${i + 1}`),
    (does, editor) => does.resetArtboardNames(editor),
  ),
  command(
    'switchOrientation',
    'Switch Orientation',
    ({ editor }) => {
      // Switching a square would change nothing, so the command is disabled for it, as it is
      // without an editor or artboard.
      const board = editor?.artboard();
      return board && board.w !== board.h;
    },
    (does, editor) => does.switchOrientation(editor),
  ),
];
