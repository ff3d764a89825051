/*
 * Connects 3D objects to the app: icons, live kind, panel, export formats, commands, effect dialog
 * and object bar. The panel and the actions are imported dynamically, so installing doesn't load
 * their code. Commands and the dialog for a new effect both go through `applyKind`, which opens
 * the panel only if the effect was applied.
 */
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { EFFECT_TYPES } from '../../core/live/effect-types';
import { registerLiveKind } from '../../core/live/live-kinds';
import { effectTargets } from '../../effects/appearance/effect-places';
import '../../effects/effect-commands';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { addIcons } from '../../shell/ui/icons';
import { registerThreeDFormats } from './export/threed-formats';
import { canBeThreeD, isThreeDObject, type ThreeDEffect } from './threed-effect';
import { THREE_D_ICONS } from './threed-icons';
import { threeDKind } from './threed-kind';
import type { ThreeDPanel } from './threed-panel';
import { THREE_D_KINDS, type ThreeDKind } from './threed-presets';

const actions = loadOnce(() => import('./threed-actions'));

/** Installs 3D objects with their panel, commands and export formats. */
export function installThreeD(app: App): void {
  addIcons(THREE_D_ICONS);
  registerLiveKind('threeD', threeDKind);
  app.registerPanel(
    lazyPanel(
      { id: '3d', title: '3D and Materials', icon: 'three-d' },
      async () => (await import('./threed-panel')).ThreeDPanel,
    ),
  );
  registerThreeDFormats();
  app.commands.register(
    THREE_D_KINDS.map(({ id, label }) => ({
      id: `effect.3d.${id}`,
      label: `${label}...`,
      // Enabled as soon as one target can be 3D, even if others can't.
      enabled: ({ editor }: App) => !!editor && effectTargets(editor).some(canBeThreeD),
      run: () => applyKind(app, id),
    })),
  );
  // The entry for 'threeD' must exist before this runs, or the assignment throws. Without `edit` a
  // new effect is applied, as 'extrude' if the params name no kind.
  EFFECT_TYPES.get('threeD')!.openDialog = async (_, { params, edit }) => {
    if (!edit)
      return applyKind(app, (params?.kind as ThreeDKind) ?? 'extrude', params as Partial<ThreeDEffect>);
    // An object that is already part of the selection keeps the whole selection. Otherwise it is
    // selected alone, before the panel opens.
    if (app.editor && !app.editor.topSelection().includes(edit.id)) app.editor.select([edit.id]);
    await openThreeDPanel(app);
    return true;
  };
  app.own(plug(objectKinds, THREE_D_OBJECTS));
}

async function applyKind(app: App, kind: ThreeDKind, params?: Partial<ThreeDEffect>): Promise<boolean> {
  const isApplied = (await actions()).applyThreeDKind(app, kind, params);
  if (isApplied) await openThreeDPanel(app);
  return isApplied;
}

/**
 * Waits for the lazily loaded panel, since `showTab` needs the real instance. Without one, the tab
 * is left as it is.
 */
async function openThreeDPanel(app: App): Promise<void> {
  app.openPanel('3d');
  const panel = (await app.dock.panels.get('3d')?.loaded()) as ThreeDPanel | undefined;
  panel?.showTab('object');
}

const THREE_D_OBJECTS: ObjectKind = {
  is: isThreeDObject,
  bar: ({ cmdButton, lock }) => [
    cmdButton('panel.3d', '3D and Materials', 'three-d'),
    cmdButton('object.expandAppearance', 'Expand'),
    lock(),
  ],
};
