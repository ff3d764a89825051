import type { MenuSpec } from '../../shell/commands/menu-types';
import type { Panel } from '../../shell/panels/panel';

/** The preferences that show or hide the options of a panel. */
type OptionsKey = 'colorPanelOptions' | 'gradientOptions' | 'strokeOptions';

/** Shows or hides the elements of a panel with the class `panel-options`. */
export function showPanelOptions({ el, app }: Panel, key: OptionsKey): void {
  el.classList.toggle('options-hidden', !app.prefs.get(key));
}

/** Returns the menu entry that switches them. */
export function panelOptionsEntry(panel: Panel, key: OptionsKey): MenuSpec {
  const { prefs } = panel.app;
  const isShown = prefs.get(key);
  return {
    label: isShown ? 'Hide Options' : 'Show Options',
    run: () => {
      prefs.set(key, !isShown);
      showPanelOptions(panel, key);
    },
  };
}
