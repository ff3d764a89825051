import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { onEditor } from '../../shell/commands/conditions';
import { editedPlaces } from '../../tools/commands/edited-places';
import {
  canMakeOpacityMask,
  isolate,
  type MaskFlag,
  maskEditedHere,
  maskEditGroup,
  opacityMaskFlagState,
  opacityMaskOwners,
} from './opacity-masks';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    newMasksClip: boolean;
    newMasksInvert: boolean;
  }
}
declarePreferences({ newMasksClip: true, newMasksInvert: false });

const changes = loadOnce(() => import('./change-opacity-masks'));

const hasMasks = ({ editor }: App) => !!editor && opacityMaskOwners(editor).length > 0;
const isEditing = ({ editor }: App) => !!editor && !!maskEditGroup(editor.doc);
const hasFlag = (flag: MaskFlag) => (app: App) =>
  !!app.editor && opacityMaskFlagState(app.editor, flag) === true;

/** A command that turns a mask option on, or off if all masks have it. */
function toggle(id: string, flag: MaskFlag, label: Command['label']): Command {
  return {
    id,
    label,
    enabled: hasMasks,
    run: onEditor(async (editor, app) => {
      const text = typeof label === 'string' ? label : label(app);
      const on = opacityMaskFlagState(editor, flag) !== true;
      (await changes()).setOpacityMaskFlag(editor, flag, on, text);
    }),
  };
}

const COMMANDS: readonly Command[] = [
  {
    id: 'transparency.makeMask',
    label: 'Make Opacity Mask',
    enabled: ({ editor }) => editor && canMakeOpacityMask(editor),
    run: onEditor(async (editor, { prefs }) => {
      const options = { clip: prefs.get('newMasksClip'), invert: prefs.get('newMasksInvert') };
      (await changes()).makeOpacityMask(editor, options);
    }),
  },
  {
    id: 'transparency.releaseMask',
    label: 'Release Opacity Mask',
    enabled: app => hasMasks(app) && !isEditing(app),
    run: onEditor(async editor => (await changes()).releaseOpacityMask(editor)),
  },
  {
    id: 'transparency.editMask',
    label: 'Edit Opacity Mask',
    enabled: app => hasMasks(app) && !isEditing(app),
    run: onEditor(async editor => (await changes()).editOpacityMask(editor)),
  },
  {
    id: 'transparency.stopEditingMask',
    label: 'Stop Editing Opacity Mask',
    enabled: isEditing,
    run: onEditor(async editor => (await changes()).finishMaskEditing(editor)),
  },
  toggle('transparency.toggleMask', 'disabled', app =>
    hasFlag('disabled')(app) ? 'Enable Opacity Mask' : 'Disable Opacity Mask',
  ),
  toggle('transparency.toggleMaskLink', 'unlinked', app =>
    hasFlag('unlinked')(app) ? 'Link Opacity Mask' : 'Unlink Opacity Mask',
  ),
  { ...toggle('transparency.maskClip', 'clip', 'Clip Opacity Mask'), checked: hasFlag('clip') },
  { ...toggle('transparency.maskInvert', 'invert', 'Invert Opacity Mask'), checked: hasFlag('invert') },
];

/** Registers the opacity mask commands. Leaving the isolated mask ends its editing. */
export function installTransparencyCommands(app: App): void {
  app.commands.register([...COMMANDS]);
  app.own(
    plug(editedPlaces, {
      is: 'mask',
      isOpen: ({ editor }) => editor && maskEditedHere(editor),
      async leave({ editor }, further) {
        const group = editor && maskEditedHere(editor);
        if (!group) return further();
        const { isolation, doc } = editor;
        if (isolation && isolation !== group.id && doc.has(isolation)) isolate(editor, group.id, []);
        else (await changes()).finishMaskEditing(editor);
      },
    }),
  );
}
