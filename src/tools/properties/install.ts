import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';

const controlBar = loadOnce(() => import('./control-bar'));

/** Installs the Properties panel and the control bar. */
export function installProperties(app: App): unknown {
  app.registerPanel(
    lazyPanel(
      { id: 'properties', title: 'Properties', icon: 'sliders-horizontal', placement: 'dock' },
      async () => (await import('./properties-panel')).PropertiesPanel,
    ),
  );
  app.controlBarModule = controlBar;
  // Load the control bar immediately if it is visible. Adding it later would move the canvas.
  return app.prefs.get('controlBar') && controlBar();
}
