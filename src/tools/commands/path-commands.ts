import { loadOnce } from '../../base/load-once';
import { averageAndJoin } from '../../editing/operations/average-anchors';
import { joinPaths } from '../../editing/operations/join-paths';
import { reversePathDirection } from '../../editing/operations/reverse-paths';
import { smoothablePaths } from '../../editing/operations/smoothable-paths';
import type { Command } from '../../shell/commands/command';
import { hasSelectedObjects, onEditor, selectionHas } from '../../shell/commands/conditions';

const averaging = loadOnce(() => import('./average-dialog'));
const smoothing = loadOnce(() => import('./smooth-dialog'));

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
    run: async app => (await averaging()).averageDialog(app),
  },
  {
    id: 'path.reverse',
    label: 'Reverse Path Direction',
    enabled: selectionHas(node => node.type === 'path' || node.type === 'compound'),
    run: onEditor(editor => reversePathDirection(editor)),
  },
  {
    id: 'path.averageJoin',
    label: 'Average & Join',
    shortcut: 'Alt+Shift+Mod+J',
    enabled: hasSelectedObjects,
    run: onEditor(editor => averageAndJoin(editor)),
  },
  {
    id: 'path.smooth',
    label: 'Smooth...',
    enabled: ({ editor }) => editor && smoothablePaths(editor).length > 0,
    run: async app => (await smoothing()).smoothDialog(app),
  },
];
