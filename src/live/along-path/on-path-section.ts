/*
 * Ties the on-path controls to the `live` record of the single selected on-path group. A change
 * from the controls is merged into that record, and `refresh` then reads the record back into the
 * controls and updates the buttons. Both directions look the group up anew and do nothing without
 * one.
 */
import { changeInStep } from '../../editing/operations/held-step';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { commandButtons } from '../live-section';
import { singleLiveGroup } from '../selected-live-groups';
import { onPathControls } from './on-path-controls';
import { isOnPath, onPathOptionsOf } from './on-path-options';

/** Creates the section of the Properties panel for selected objects on a path. */
export function onPathPropertiesSection(app: App): SectionContent {
  const controls = onPathControls(undefined, (change, isLive) => {
    const { editor } = app;
    const group = singleLiveGroup(editor, isOnPath);
    if (!editor || !group) return;
    // A live change passes a key made from the group's id, so changes to two groups never share a
    // key; other changes pass null.
    changeInStep(editor.doc, 'Objects on Path Options', isLive ? `oop-${group.id}` : null, () =>
      editor.doc.update(group.id, { live: { ...group.live, ...change } }),
    );
    refresh();
  });
  const buttons = commandButtons(app, {
    'objectsOnPath.edit': 'Edit Objects',
    'objectsOnPath.release': 'Release',
    'objectsOnPath.expand': 'Expand',
  });
  const refresh = (): void => {
    const { editor } = app;
    const group = singleLiveGroup(editor, isOnPath);
    if (!editor || !group) return;
    controls.setUnit(editor.doc.root.units);
    // Drops `kind` and `path` from the record and fills in missing options.
    controls.set(onPathOptionsOf(group.live));
    buttons.refresh();
  };
  return { el: buildElement('div.live-controls', controls.el, buttons.el), refresh };
}
