import { expect, test } from 'vitest';
import { INSTALLERS } from './install';

/** The features whose place matters; those that don't exist yet leave a gap, and others may stand anywhere. */
const ORDER = `
  installTools installLayers installHome installPreferences installIO installFiles installForeignFormats installGeometryFeatures installPaintPanels
  installArrangeFeatures installTaskbar installReshapeTools installRepeat installInterlace installPerspective installBrushes
  installImageTrace installVectorEffects installThreeD installPixelEffects installEnvelopes installPatterns
  installSlices installViewAndWindow installColorManagement initColorManagement installType
  installPaintRegions installSymbols installLibraries installScripts installVariables
  installSvgInteractivity installPanelPack installSelectCommands installAssetExport installLayerCommands installMesh installGraphs installFlare
  installDimensions installCornerWidgets installGenerative installPhotoTools installShapeWidgets
  installCustomToolbars installDrawModes installToolSettingsSection installCollaboration installShortcutSets
`
  .trim()
  .split(/\s+/);

test('features are installed in their order', () => {
  const names = INSTALLERS.map(install => install.name).filter(name => ORDER.includes(name));
  expect(names).toEqual(ORDER.filter(name => names.includes(name)));
});
