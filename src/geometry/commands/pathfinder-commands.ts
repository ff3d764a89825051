import { loadOnce } from '../../base/load-once';
import type { Command } from '../../shell/commands/command';
import { onEditor } from '../../shell/commands/conditions';
import { withGeometryBusy } from '../geometry-busy';
import { isSelectionExpandable } from './expandable';

const expanding = loadOnce(() => import('./expand-appearance'));

/** The commands that combine shapes, and Expand Appearance, by which live ones become plain. */
export const PATHFINDER_COMMANDS: readonly Command[] = [];

export const EXPAND_APPEARANCE: Command = {
  id: 'object.expandAppearance',
  label: 'Expand Appearance',
  enabled: ({ editor }) => editor && isSelectionExpandable(editor),
  run: onEditor((editor, app) =>
    withGeometryBusy(app, 'Expand Appearance', async () => (await expanding()).expandAppearance(editor)),
  ),
};
