import { cachedSelectedPathItems } from '../../editing/operations/engine-shapes';
import type { App } from '../../shell/app/app';
import type { PropertiesSection } from '../../shell/panels/properties-section';
import { iconButton } from '../../shell/ui/small-controls';
import { SHAPE_MODES } from '../commands/pathfinder-kinds';
import { pathfinderButton, refreshPathfinderButtons, toolbarRow } from './pathfinder-buttons';

/** The Shape Modes in the Properties panel, shown if at least two paths are selected. */
export const pathfinderSection: PropertiesSection = {
  id: 'pathfinder',
  title: 'Pathfinder',
  when: editor => cachedSelectedPathItems(editor).length > 1,
  build(app: App) {
    const more = iconButton('ellipsis', 'More Pathfinder options', () => app.openPanel('pathfinder'));
    more.ariaHasPopup = 'dialog';
    const el = toolbarRow('Shape Modes', [...SHAPE_MODES.map(entry => pathfinderButton(app, entry)), more]);
    return { el, refresh: () => refreshPathfinderButtons(app, el) };
  },
};
