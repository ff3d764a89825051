/*
 * Describes path commands as plain objects with a label, a condition for being enabled and a
 * function to run, while imported operations do the work. Average & Join is exported separately,
 * so code that goes through the list doesn't meet it.
 */
import { averageAndJoin } from '../../tools/operations/average-anchors';
import { joinPaths } from '../../tools/operations/join-paths';
import { reversePathDirection } from '../../tools/operations/reverse-paths';
import type { Command } from './command';
import { hasSelectedObjects, onEditor, selectionHas } from './conditions';

export const PATH_COMMANDS: readonly Command[] = [
  {
    id: 'path.join',
    label: 'Join',
    shortcut: 'Mod+J',
    enabled: hasSelectedObjects,
    run: onEditor(editor => joinPaths(editor)),
  },
  {
    id: 'path.average',
    label: 'Average...',
    shortcut: 'Alt+Mod+J',
    enabled: hasSelectedObjects,
    // Needs the app instead of the editor, because it opens a dialog.
    run: app => app.dialogs.average(),
  },
  {
    id: 'path.reverse',
    label: 'Reverse Path Direction',
    enabled: selectionHas(node => node.type === 'path' || node.type === 'compound'),
    run: onEditor(editor => reversePathDirection(editor)),
  },
];

export const AVERAGE_AND_JOIN: Command = {
  id: 'path.averageJoin',
  label: 'Average & Join',
  shortcut: 'Alt+Shift+Mod+J',
  enabled: hasSelectedObjects,
  run: onEditor(editor => averageAndJoin(editor)),
};
