import { installArrangeFeatures } from './arrangement/install';
import { artworkModule } from './base/artwork-modules';
import { installColorManagement, installPastePolicy } from './color/install';
import { installFiles } from './files/install';
import { installGeometryFeatures, installReshapeTools } from './geometry/install';
import { installIO } from './io/install';
import { installLayerCommands, installLayers } from './layers/install';
import { installPaintPanels } from './paint/install';
import { installPreferences } from './preferences/install';
import { installSelectCommands } from './selecting/install';
import type { App } from './shell/app/app';
import { installHome } from './shell/app/install';
import { installShortcutSets } from './shell/commands/install';
import { installCustomToolbars, installViewAndWindow } from './shell/workspace/install';
import { installTaskbar } from './taskbar/install';
import { installTools } from './tools/install';
import { installDrawModes } from './tools/modes/install';
import { installToolSettingsSection } from './tools/options/install';
import { installCornerWidgets, installShapeWidgets } from './tools/widgets/install';
import { installType } from './type/install';

/** Registers the record checks before any external data is read. */
artworkModule(async () => (await import('./record-checks')).registerRecordChecks());

/** Registers a feature's commands, tools, panels and hooks. The window waits for the returned promise. */
export type Installer = (app: App) => unknown;

/**
 * The features that are installed before the window is built: files, and everything needed to draw in a new
 * document. All others belong in `install-later.ts`.
 */
export const FIRST_INSTALLERS: readonly Installer[] = [
  installTools,
  installLayers,
  installHome,
  installPreferences,
  installPastePolicy,
  installIO,
  installFiles,
  installGeometryFeatures,
  installPaintPanels,
  installArrangeFeatures,
  installTaskbar,
  installReshapeTools,
  installViewAndWindow,
  installColorManagement,
  installType,
  installSelectCommands,
  installLayerCommands,
  installCornerWidgets,
  installShapeWidgets,
  installCustomToolbars,
  installDrawModes,
  installToolSettingsSection,
  installShortcutSets,
];

export function installFirst(app: App): Promise<unknown> {
  return Promise.allSettled(FIRST_INSTALLERS.map(install => install(app)));
}
