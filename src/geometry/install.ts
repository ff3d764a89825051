import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { extraSections } from '../shell/panels/properties-section';
import { addIcons } from '../shell/ui/icons';
import { selectedLiveGroups } from './commands/expandable';
import { PATH_COMMANDS } from './commands/path-commands';
import { EXPAND_APPEARANCE, PATHFINDER_COMMANDS } from './commands/pathfinder-commands';
import './effects/geometry-effects';
import { pathfinderSection } from './panel/pathfinder-section';
import './tools/cursors.css';
import { CUTTING_TOOLS } from './tools/cutting-tools';
import { RESHAPE_TOOLS } from './tools/reshape-tools';
import { RESHAPE_ICONS } from './tools/tool-icons';

const compounds = loadOnce(() => import('./commands/compound-of-live'));

/** Installs the Pathfinder and path features, which use the geometry engine. */
export function installGeometryFeatures(app: App): void {
  for (const tool of CUTTING_TOOLS) app.registerTool(tool);
  app.registerPanel(
    lazyPanel(
      { id: 'pathfinder', title: 'Pathfinder', icon: 'pathfinder-unite', shortcut: 'Shift+Mod+F9' },
      async () => (await import('./panel/pathfinder-panel')).PathfinderPanel,
    ),
  );
  app.own(plug(extraSections, pathfinderSection));
  app.commands.register([...PATHFINDER_COMMANDS, ...PATH_COMMANDS, EXPAND_APPEARANCE]);
  app.commands.wrap('object.compoundMake', ({ run }) => ({
    async run(_, argument) {
      const { editor } = app;
      const live = editor ? selectedLiveGroups(editor) : [];
      if (!live.length) return run(app, argument);
      await (await compounds()).makeCompoundOfLive(editor!, live);
    },
  }));
}

/** Installs the tools that distort and sketch shapes. */
export function installReshapeTools(app: App): void {
  addIcons(RESHAPE_ICONS);
  for (const tool of RESHAPE_TOOLS) app.registerTool(tool);
}
