import { installArrangeFeatures } from './arrangement/install';
import { artworkModule } from './base/artwork-modules';
import { installBrushes } from './brushes/install';
import { installColorManagement, installPastePolicy } from './color/management/install';
import { installVectorEffects } from './effects/install';
import { installAppearance } from './effects/install-appearance';
import { installFiles } from './files/install';
import { installGeometryFeatures, installReshapeTools } from './geometry/install';
import { installForeignFormats } from './io/foreign/install';
import { installIO } from './io/install';
import { installLayerCommands, installLayers } from './layers/install';
import { installObjectsOnPath } from './live/along-path/install';
import { installBlends } from './live/blend/install';
import { installEnvelopes } from './live/envelope/install';
import { installInterlace } from './live/interlace/install';
import { installMesh } from './live/mesh-tools/install';
import { installPaintRegions } from './live/regions/install';
import { installRepeat } from './live/repeat/install';
import { installAssetExport } from './output/assets/install';
import { installOutputCommands } from './output/output-commands';
import { installOutputPresets } from './output/presets/install';
import { installSlices } from './output/web/slices/install';
import { installPaintPanels } from './paint/install';
import { installPatterns } from './paint/patterns/install';
import { installPreferences } from './preferences/install';
import { installSelectCommands } from './selecting/install';
import type { App } from './shell/app/app';
import { installHome } from './shell/app/install';
import { installShortcutSets } from './shell/commands/install';
import { installPanelPack } from './shell/panels/install';
import { installCustomToolbars, installViewAndWindow } from './shell/workspace/install';
import { installSymbols } from './symbols/install';
import { installTaskbar } from './taskbar/install';
import { installTools } from './tools/install';
import { installDrawModes } from './tools/modes/install';
import { installToolSettingsSection } from './tools/options/install';
import { installCornerWidgets, installShapeWidgets } from './tools/widgets/install';
import { installType } from './type/install';
import { installTypography } from './typography/install';

/** Nothing comes in from outside before all features can look at it. */
artworkModule(async () => (await import('./record-checks')).registerRecordChecks());

/** Registers one feature's commands, tools, panels and hooks. What it answers is waited for before the window is built. */
export type Installer = (app: App) => unknown;

/**
 * The features in the order in which they are installed. The order is behaviour: later ones wrap, replace or
 * read what earlier ones registered.
 */
export const INSTALLERS: readonly Installer[] = [
  installTools,
  installLayers,
  installHome,
  installPreferences,
  installPastePolicy,
  installIO,
  installFiles,
  installForeignFormats,
  installGeometryFeatures,
  installPaintPanels,
  installAppearance,
  installArrangeFeatures,
  installBlends,
  installTaskbar,
  installReshapeTools,
  installRepeat,
  installObjectsOnPath,
  installInterlace,
  installBrushes,
  installVectorEffects,
  installEnvelopes,
  installPatterns,
  installOutputCommands,
  installOutputPresets,
  installSlices,
  installViewAndWindow,
  installColorManagement,
  installType,
  installTypography,
  installPaintRegions,
  installSymbols,
  installPanelPack,
  installSelectCommands,
  installAssetExport,
  installLayerCommands,
  installMesh,
  installCornerWidgets,
  installShapeWidgets,
  installCustomToolbars,
  installDrawModes,
  installToolSettingsSection,
  installShortcutSets,
];

export function installFeatures(app: App): Promise<unknown> {
  return Promise.allSettled(INSTALLERS.map(install => install(app)));
}
