import { loadOnce } from '../../base/load-once';
import type { Editor } from '../../core/editor/editor';
import { isPlainGroup } from '../../core/live/live-kinds';
import { arrangeSelection, sendToCurrentLayer } from '../../editing/operations/arrange';
import {
  clipGroupPart,
  makeClippingMask,
  releaseClippingMask,
  selectClipGroupPart,
} from '../../editing/operations/clipping-mask';
import { makeCompoundPath, releaseCompoundPath } from '../../editing/operations/compound-path';
import { groupSelection, ungroupAll, ungroupSelection } from '../../editing/operations/grouping';
import {
  type Flag,
  hideSelection,
  lockOrHideArtworkAbove,
  lockOrHideOthers,
  lockSelection,
  showAll,
  unlockAll,
} from '../../editing/operations/lock-and-hide';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import {
  hasEditor,
  hasSelectedObjects,
  minTopSelection,
  onEditor,
  selectionHas,
} from '../../shell/commands/conditions';

const trimMarks = loadOnce(() => import('../../editing/operations/trim-marks'));

/** Creates a command that runs an operation on the active editor. */
function operation(
  id: string,
  label: string,
  shortcut: string | undefined,
  run: (editor: Editor, app: App) => unknown,
  enabled: Command['enabled'] = hasSelectedObjects,
): Command {
  return { id: `object.${id}`, label, shortcut, enabled, run: onEditor(run) };
}

const isOfType = (type: string) => selectionHas(node => node.type === type);

/** On many European keyboards, the key of the closing bracket types a plus. This key is next to it. */
const BESIDE_BRACKET = ['Mod+\\'];

export const OBJECT_COMMANDS: readonly Command[] = [
  operation('bringToFront', 'Bring to Front', 'Shift+Mod+]', editor => arrangeSelection(editor, 'front')),
  {
    ...operation('bringForward', 'Bring Forward', 'Mod+]', editor => arrangeSelection(editor, 'forward')),
    altShortcuts: BESIDE_BRACKET,
  },
  operation('sendBackward', 'Send Backward', 'Mod+[', editor => arrangeSelection(editor, 'backward')),
  operation('sendToBack', 'Send to Back', 'Shift+Mod+[', editor => arrangeSelection(editor, 'back')),
  operation('sendToLayer', 'Send to Current Layer', undefined, editor =>
    sendToCurrentLayer(editor, editor.activeLayerId),
  ),
  operation('group', 'Group', 'Mod+G', groupSelection),
  operation('ungroup', 'Ungroup', 'Shift+Mod+G', ungroupSelection, isOfType('group')),
  operation('ungroupAll', 'Ungroup All', 'Alt+Shift+G', ungroupAll, selectionHas(isPlainGroup)),
  operation('lock', 'Lock Selection', 'Mod+2', lockSelection),
  operation('unlockAll', 'Unlock All', 'Alt+Mod+2', unlockAll, hasEditor),
  operation('hide', 'Hide Selection', 'Mod+3', hideSelection),
  operation('showAll', 'Show All', 'Alt+Mod+3', showAll, hasEditor),
  operation('clipMake', 'Make', 'Mod+7', makeClippingMask, minTopSelection(2)),
  operation('clipRelease', 'Release', 'Alt+Mod+7', releaseClippingMask),
  operation('compoundMake', 'Make', 'Mod+8', makeCompoundPath),
  operation('compoundRelease', 'Release', 'Alt+Shift+Mod+8', releaseCompoundPath, isOfType('compound')),
  operation('lockOthers', 'Lock Others', 'Alt+Shift+Mod+2', editor => lockOrHideOthers(editor, 'locked')),
  operation('hideOthers', 'Hide Others', 'Alt+Shift+Mod+3', editor => lockOrHideOthers(editor, 'hidden')),
  artworkAbove('object.lockAbove', 'locked'),
  artworkAbove('object.hideAbove', 'hidden'),
  {
    id: 'object.clipEdit',
    label: ({ editor }) =>
      editor && clipGroupPart(editor)?.part === 'mask' ? 'Edit Clipping Path' : 'Edit Contents',
    enabled: ({ editor }) => editor && clipGroupPart(editor),
    run: onEditor(editor => selectClipGroupPart(editor)),
  },
  {
    id: 'object.trimMarks',
    label: 'Create Trim Marks',
    enabled: hasEditor,
    run: onEditor(async editor => (await trimMarks()).createTrimMarks(editor)),
  },
];

function artworkAbove(id: string, flag: Flag): Command {
  return {
    id,
    label: 'All Artwork Above',
    enabled: hasSelectedObjects,
    run: onEditor((editor, app) => {
      if (!lockOrHideArtworkAbove(editor, flag)) app.notify('No artwork above the selection overlaps it.');
    }),
  };
}
