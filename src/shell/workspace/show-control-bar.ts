import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';

/** The control bar below the menu bar. */
export interface ControlBar {
  readonly el: HTMLElement;
  readonly visible: boolean;
  refresh(): void;
  setVisible(visible: boolean): void;
}

declare module '../app/app' {
  interface AppExtras {
    /** Created when it is first shown. */
    controlBar?: ControlBar;
    /** Loads the module of the control bar. */
    controlBarModule?: () => Promise<{ createControlBar(app: App): ControlBar }>;
  }
}
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    controlBar: boolean;
  }
}
declarePreferences({ controlBar: false });

/** Shows or hides the control bar and stores the choice. */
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
