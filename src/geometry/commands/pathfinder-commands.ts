/*
 * Builds the command entries for combining, cutting and trapping shapes, plus one for expanding
 * appearances. The entries for the single operations are generated from the table of kinds, so a
 * kind added there gets its command here too. Availability is computed from the current selection,
 * and the work is left to modules loaded on demand. Repeating depends on the operation remembered
 * on the app, which this code only reads.
 */
import { loadOnce } from '../../base/load-once';
import { cachedSelectedPathItems } from '../../editing/operations/engine-shapes';
import type { Command } from '../../shell/commands/command';
import { onEditor } from '../../shell/commands/conditions';
import { withGeometryBusy } from '../geometry-busy';
import { selectedCompoundShapes } from './compound-shape';
import { isSelectionExpandable } from './expandable';
import { PATHFINDER_KINDS, pathfinderEnabled, pathfinderEntry } from './pathfinder-kinds';

const pathfinder = loadOnce(() => import('./pathfinder'));
const compoundShapes = loadOnce(() => import('./edit-compound-shapes'));
const expanding = loadOnce(() => import('./expand-appearance'));
const options = loadOnce(() => import('./pathfinder-options'));
const trapping = loadOnce(() => import('./trap'));

/** The commands that combine and cut shapes. */
export const PATHFINDER_COMMANDS: readonly Command[] = [
  ...PATHFINDER_KINDS.map(
    ({ kind, label }): Command => ({
      id: `pathfinder.${kind}`,
      label,
      // A missing editor needs no check here, since the called function answers false for null.
      enabled: ({ editor }) => pathfinderEnabled(editor, kind),
      run: async app => (await pathfinder()).runPathfinder(app, kind),
    }),
  ),
  {
    id: 'path.repeatPathfinder',
    // A function instead of a fixed text, so the label follows the remembered operation: "Repeat
    // Unite" after unite, "Repeat Pathfinder" while there is none.
    label: ({ lastPathfinder }) =>
      `Repeat ${lastPathfinder ? pathfinderEntry(lastPathfinder).label : 'Pathfinder'}`,
    shortcut: 'Mod+4',
    // The remembered kind is tested against the present selection. With a single compound path
    // selected, divide can be repeated but trim cannot.
    enabled: ({ editor, lastPathfinder }) => lastPathfinder && pathfinderEnabled(editor, lastPathfinder),
    // The check is made here as well, so a run with nothing remembered ends without loading the
    // module.
    run: async app => app.lastPathfinder && (await pathfinder()).runPathfinder(app, app.lastPathfinder),
  },
  {
    id: 'pathfinder.options',
    label: 'Pathfinder Options...',
    run: async app => (await options()).pathfinderOptionsDialog(app),
  },
  {
    id: 'pathfinder.trap',
    label: 'Trap...',
    // Counts only items with a fill: of three paths with one filled, the count is 1 and the
    // command stays off.
    enabled: ({ editor }) => editor && cachedSelectedPathItems(editor).filter(({ fill }) => fill).length > 1,
    run: async app => (await trapping()).runTrapCommand(app),
  },
  {
    id: 'pathfinder.makeCompoundShape',
    label: 'Make Compound Shape',
    // Two selected objects are enough, and so is a single compound shape, which the first test
    // alone would turn down.
    enabled: ({ editor }) =>
      editor && (editor.topSelection().length > 1 || selectedCompoundShapes(editor).length > 0),
    run: onEditor(async (editor, _, argument) => {
      // The argument is optional. Without one the kind is undefined, and the cast checks nothing
      // at run time.
      const { kind } = (argument ?? {}) as { kind?: string };
      return (await compoundShapes()).makeCompoundShape(editor, kind);
    }),
  },
  {
    id: 'pathfinder.releaseCompoundShape',
    label: 'Release Compound Shape',
    enabled: ({ editor }) => selectedCompoundShapes(editor).length,
    run: onEditor(async editor => (await compoundShapes()).releaseCompoundShapes(editor)),
  },
  {
    id: 'pathfinder.expandCompoundShape',
    label: 'Expand Compound Shape',
    enabled: ({ editor }) => selectedCompoundShapes(editor).length,
    run: onEditor((editor, app) =>
      withGeometryBusy(app, 'Expand Compound Shape', async () =>
        (await compoundShapes()).expandCompoundShapes(editor),
      ),
    ),
  },
];

/** Converts live objects and effects to plain paths. */
export const EXPAND_APPEARANCE: Command = {
  id: 'object.expandAppearance',
  label: 'Expand Appearance',
  // The guard keeps the test from being called without an editor.
  enabled: ({ editor }) => editor && isSelectionExpandable(editor),
  run: onEditor((editor, app) =>
    withGeometryBusy(app, 'Expand Appearance', async () => (await expanding()).expandAppearance(editor)),
  ),
};
