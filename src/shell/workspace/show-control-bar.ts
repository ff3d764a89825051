import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';

/** The bar below the menus. */
export interface ControlBar {
  readonly el: HTMLElement;
  readonly visible: boolean;
  refresh(): void;
  setVisible(visible: boolean): void;
}

declare module '../app/app' {
  interface AppExtras {
    /** Made when it is first shown. */
    controlBar?: ControlBar;
    /** The module that makes the bar, which isn't needed where it is hidden. */
    controlBarModule?: () => Promise<{ createControlBar(app: App): ControlBar }>;
  }
}
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The control bar is shown. */
    controlBar: boolean;
  }
}
declarePreferences({ controlBar: false });

/** Shows or hides the control bar, now and at the next start. */
export async function setControlBarVisible(app: App, visible: boolean): Promise<void> {
  app.prefs.set('controlBar', visible);
  if (visible && !app.controlBar) {
    const module = await app.controlBarModule?.();
    if (module && !app.controlBar) {
      app.controlBar = module.createControlBar(app);
      app.topbar.after(app.controlBar.el);
    }
  }
  app.controlBar?.setVisible(app.prefs.get('controlBar'));
}
