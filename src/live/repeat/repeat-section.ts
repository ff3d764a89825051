import { changeInStep } from '../../editing/operations/held-step';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { commandButtons } from '../live-section';
import { singleLiveGroup } from '../selected-live-groups';
import { repeatControls } from './repeat-controls';
import { applyRepeatOptions, repeatOptionsOf } from './repeat-operations';
import { isRepeat } from './repeat-options';

/** Creates the section of the Properties panel for a selected repeat. */
export function repeatPropertiesSection(app: App): SectionContent {
  const controls = repeatControls({
    onChange(change, live) {
      const { editor } = app;
      const group = singleLiveGroup(editor, isRepeat);
      if (!editor || !group) return;
      changeInStep(editor.doc, 'Repeat Options', live ? `repeat-${group.id}` : null, () =>
        applyRepeatOptions(editor.doc, group.id, change),
      );
      refresh();
    },
  });
  const buttons = commandButtons(app, {
    'repeat.edit': 'Edit Source',
    'repeat.release': 'Release',
    'object.expand': 'Expand',
    'repeat.options': 'Options…',
  });
  const refresh = (): void => {
    const { editor } = app;
    const group = singleLiveGroup(editor, isRepeat);
    if (!editor || !group) return;
    controls.setUnit(editor.doc.root.units);
    controls.set(repeatOptionsOf(editor.doc, group));
    buttons.refresh();
  };
  return { el: buildElement('div.live-controls', controls.el, buttons.el), refresh };
}
