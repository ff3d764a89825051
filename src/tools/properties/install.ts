import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { extraSections } from '../../shell/panels/properties-section';
import { severalRectangles, severalRectanglesSection } from './several-rectangles';

const controlBar = loadOnce(() => import('./control-bar'));

/** Installs the Properties panel and the control bar, which show and change what is selected. */
export function installProperties(app: App): unknown {
  app.registerPanel(
    lazyPanel(
      { id: 'properties', title: 'Properties', icon: 'sliders-horizontal', placement: 'dock' },
      async () => (await import('./properties-panel')).PropertiesPanel,
    ),
  );
  app.own(
    plug(extraSections, {
      id: 'rectangles',
      title: 'Rectangle Properties',
      when: editor => severalRectangles(editor).length > 0,
      build: severalRectanglesSection,
    }),
  );
  app.controlBarModule = controlBar;
  // A bar that came later would move the canvas.
  return app.prefs.get('controlBar') && controlBar();
}
