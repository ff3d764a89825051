/*
 * Registers the Tabs panel, whose module is imported on demand.
 */
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';

// Added here because the panel's entry uses this icon before its module is loaded.
addIcons({ 'tab-left': [['path', { d: 'M10 5v14M6.5 15.5 10 19l3.5-3.5M10 5h9' }]] });

const TABS_PANEL = lazyPanel(
  { id: 'tabs', title: 'Tabs', icon: 'tab-left', shortcut: 'Shift+Mod+T' },
  async () => (await import('./tabs-panel')).TabsPanel,
);

export function installTabs(app: App): void {
  app.registerPanel(TABS_PANEL);
}
