/*
 * Registers commands for ungrouping, locking or hiding, trim marks, clipping groups, smoothing and
 * alignment. Most take the current editor through onEditor and hand the work to an operation. Trim
 * marks and smoothing load their modules on demand. Two small factories build the commands that
 * differ only in a flag or a target.
 */
import { loadOnce } from '../../base/load-once';
import { isPlainGroup } from '../../core/live/live-kinds';
import { alignObjects } from '../../tools/operations/align-objects';
import { clipGroupPart, selectClipGroupPart } from '../../tools/operations/clipping-mask';
import { ungroupAll } from '../../tools/operations/grouping';
import { type Flag, lockOrHideArtworkAbove } from '../../tools/operations/lock-and-hide';
import { smoothablePaths } from '../../tools/operations/smoothable-paths';
import type { App } from '../app/app';
import { alignCommand } from './align-commands';
import { ALIGN_TO, type AlignTarget, alignTarget, setAlignTarget } from './align-target';
import type { Command } from './command';
import { hasEditor, hasSelectedObjects, minTopSelection, onEditor, selectionHas } from './conditions';

/**
 * The import sits in a function, so the module isn't fetched until the command first runs. The
 * command therefore finishes asynchronously.
 */
const trimMarks = loadOnce(() => import('../../tools/operations/trim-marks'));
const smoothing = loadOnce(() => import('../ui/smooth-dialog'));

/** Adds the commands of the Object menu that aren't among the core ones. */
export function installObjectCommands(app: App): void {
  app.commands.register([
    {
      id: 'object.ungroupAll',
      label: 'Ungroup All',
      shortcut: 'Alt+Shift+G',
      enabled: selectionHas(isPlainGroup),
      run: onEditor(editor => ungroupAll(editor)),
    },
    artworkAbove('object.lockAbove', 'locked'),
    artworkAbove('object.hideAbove', 'hidden'),
    {
      id: 'object.trimMarks',
      label: 'Create Trim Marks',
      enabled: hasEditor,
      run: onEditor(async editor => (await trimMarks()).createTrimMarks(editor)),
    },
    {
      id: 'object.clipEdit',
      // The label depends on the part that clipGroupPart reports: 'mask' gives "Edit Clipping
      // Path", while any other part, or none, gives "Edit Contents".
      label: ({ editor }) =>
        editor && clipGroupPart(editor)?.part === 'mask' ? 'Edit Clipping Path' : 'Edit Contents',
      enabled: ({ editor }) => editor && clipGroupPart(editor),
      run: onEditor(editor => selectClipGroupPart(editor)),
    },
    {
      id: 'path.smooth',
      label: 'Smooth...',
      // An empty list is truthy in JavaScript, so the length has to be compared.
      enabled: ({ editor }) => editor && smoothablePaths(editor).length > 0,
      // Uses the app given to installObjectCommands. The dialog gets the whole app, not just the
      // editor.
      run: async () => (await smoothing()).smoothDialog(app),
    },
    alignCommand(
      { id: 'align.center', label: 'Horizontal & Vertical Align Center', enabled: hasSelectedObjects },
      (editor, options) =>
        editor.doc.transact('Align', () => {
          // Centers on one axis, then on the other. The shared transaction makes both a single
          // 'Align' step, so one undo takes back the two moves.
          for (const edge of ['hcenter', 'vcenter'] as const) alignObjects(editor, edge, options);
        }),
    ),
    alignTo('selection', 'Align To Selection', hasEditor),
    alignTo('key', 'Align To Key Object', minTopSelection(2)),
    alignTo('artboard', 'Align To Artboard', hasEditor),
  ]);
}

/**
 * Builds the lock and hide variants, which share a label. Only the id and the flag tell them
 * apart, so the menu around them has to make clear which is which.
 */
function artworkAbove(id: string, flag: Flag): Command {
  return {
    id,
    label: 'All Artwork Above',
    enabled: hasSelectedObjects,
    run: onEditor((editor, app) => {
      // A falsy result means that nothing was changed, and the user is told why.
      if (!lockOrHideArtworkAbove(editor, flag)) app.notify('No artwork above the selection overlaps it.');
    }),
  };
}

/**
 * Builds one of the mutually exclusive align targets. Running it stores the target and moves
 * nothing; the align commands do that.
 */
function alignTo(target: AlignTarget, label: string, enabled: Command['enabled']): Command {
  // The id comes from the shared ALIGN_TO table, so a target needs an entry there.
  return {
    id: ALIGN_TO[target],
    label,
    enabled,
    choice: true,
    // Compares with the one current target, so choosing another moves the mark without any
    // clearing of the old one.
    checked: app => alignTarget(app) === target,
    run: app => setAlignTarget(app, target),
  };
}
