import { plug } from '../base/plug';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { extraSections } from '../shell/panels/properties-section';
import { PATH_COMMANDS } from './commands/path-commands';
import { EXPAND_APPEARANCE, PATHFINDER_COMMANDS } from './commands/pathfinder-commands';
import './effects/geometry-effects';
import { pathfinderSection } from './panel/pathfinder-section';

/** Installs all that works with the geometry engine: Pathfinder, live and at once, and the commands on paths. */
export function installGeometryFeatures(app: App): void {
  app.registerPanel(
    lazyPanel(
      { id: 'pathfinder', title: 'Pathfinder', icon: 'pathfinder-unite', shortcut: 'Shift+Mod+F9' },
      async () => (await import('./panel/pathfinder-panel')).PathfinderPanel,
    ),
  );
  app.own(plug(extraSections, pathfinderSection));
  app.commands.register([...PATHFINDER_COMMANDS, ...PATH_COMMANDS, EXPAND_APPEARANCE]);
}
