import { loadOnce } from '../../base/load-once';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';
import type { ControlBar } from './control-bar';

declare module '../app/app' {
  interface AppExtras {
    /** Made when it is first shown. */
    controlBar?: ControlBar;
  }
}
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The control bar is shown. */
    controlBar: boolean;
  }
}
declarePreferences({ controlBar: false });

/** The module of the bar; it isn't needed where the bar is hidden. */
export const controlBar = loadOnce(() => import('./control-bar'));

/** Shows or hides the control bar, now and at the next start. */
export async function setControlBarVisible(app: App, visible: boolean): Promise<void> {
  app.prefs.set('controlBar', visible);
  if (visible && !app.controlBar) {
    const { createControlBar } = await controlBar();
    if (!app.controlBar) {
      app.controlBar = createControlBar(app);
      app.topbar.after(app.controlBar.el);
    }
  }
  app.controlBar?.setVisible(app.prefs.get('controlBar'));
}
