import type { App } from '../shell/app/app';
import { PATH_COMMANDS } from './commands/path-commands';
import { EXPAND_APPEARANCE, PATHFINDER_COMMANDS } from './commands/pathfinder-commands';
import './effects/mix-effects';
import './effects/path-effects';
import './effects/pathfinder-effect';

/** Installs all that works with the geometry engine: Pathfinder, and the commands that reshape paths. */
export function installGeometryFeatures(app: App): void {
  app.commands.register([...PATHFINDER_COMMANDS, ...PATH_COMMANDS, EXPAND_APPEARANCE]);
}
