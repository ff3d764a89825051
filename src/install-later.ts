/*
 * Holds the second group of feature installers and starts them together on request. The imports
 * are static, so loading this module also loads the modules of all listed features before the
 * first installer runs. A new feature therefore needs both an import and an entry in the list.
 * `Installer` is imported as a type only, which creates no dependency on `install-first.ts` at run
 * time.
 */
import { installAttributes } from './arrangement/attributes/install';
import { installActions } from './automation/actions/install';
import { installScripts } from './automation/scripts/install';
import { installVariables } from './automation/variables/install';
import { installBrushes } from './brushes/install';
import { installCollaboration } from './collab/install';
import { installVectorEffects } from './effects/install';
import { installAppearance } from './effects/install-appearance';
import { installVersions } from './files/versions/install';
import { installPixelEffects } from './filters/install';
import { installGenerative } from './generative/install';
import { installPhotoTools } from './generative/photos/install';
import type { Installer } from './install-first';
import { installDxf } from './io/dxf/install';
import { installTiff } from './io/pictures/install';
import { installPlacing } from './io/place/install';
import { installReadableFormats } from './io/readable-formats';
import { installLibraries } from './libraries/install';
import { installObjectsOnPath } from './live/along-path/install';
import { installBlends } from './live/blend/install';
import { installDimensions } from './live/dimension/install';
import { installEnvelopes } from './live/envelope/install';
import { installFlare } from './live/flare/install';
import { installGraphs } from './live/graph/install';
import { installInterlace } from './live/interlace/install';
import { installMesh } from './live/mesh-tools/install';
import { installMockups } from './live/mockup/install';
import { installPerspective } from './live/perspective/install';
import { installPaintRegions } from './live/regions/install';
import { installRepeat } from './live/repeat/install';
import { installThreeD } from './live/threed/install';
import { installImageTrace } from './live/trace/install';
import { installAssetExport } from './output/assets/install';
import { installSvgInteractivity } from './output/interactivity/install';
import { installOutputCommands } from './output/output-commands';
import { installOutputPresets } from './output/presets/install';
import { installSlices } from './output/web/slices/install';
import { installPatterns } from './paint/patterns/install';
import { installPictures } from './pictures/install';
import type { App } from './shell/app/app';
import { installSymbols } from './symbols/install';
import { installTypography } from './typography/install';

/**
 * The features that an empty document doesn't need. They are installed after the first canvas is shown and
 * aren't part of the start script.
 */
export const LATER_INSTALLERS: readonly Installer[] = [
  installTiff,
  installPlacing,
  installReadableFormats,
  installDxf,
  installAppearance,
  installBlends,
  installRepeat,
  installObjectsOnPath,
  installInterlace,
  installPerspective,
  installBrushes,
  installVectorEffects,
  installThreeD,
  installPixelEffects,
  installEnvelopes,
  installPatterns,
  installOutputCommands,
  installOutputPresets,
  installSlices,
  installTypography,
  installPaintRegions,
  installSymbols,
  installLibraries,
  installScripts,
  installVariables,
  installSvgInteractivity,
  installAssetExport,
  installMesh,
  installGraphs,
  installFlare,
  installDimensions,
  installImageTrace,
  installMockups,
  installPictures,
  installGenerative,
  installPhotoTools,
  installVersions,
  installAttributes,
  installCollaboration,
  installActions,
];

/**
 * Resolves once every returned promise has settled, with one result per installer in list order. A
 * rejected promise becomes an entry with the status `rejected`, so it neither rejects the whole
 * nor stops the wait for the others. A caller that wants to know about failures must look through
 * the results.
 */
export function installLater(app: App): Promise<unknown> {
  // `map` calls the installers in list order without waiting between them. Each runs up to its
  // first `await` before the next one starts, and the remaining asynchronous parts may finish in
  // any order. An installer can thus build on the synchronous work of an earlier entry, but not on
  // what that entry does after an `await`. Installers that return no promise count as fulfilled at
  // once.
  return Promise.allSettled(LATER_INSTALLERS.map(install => install(app)));
}
