/*
 * Compares the function names of the installers with a fixed sequence, so moving an installer past
 * another listed one fails.
 */
import { expect, test } from 'vitest';
import { INSTALLERS } from './install';

/** The features whose place matters, first those that are there from the start; those that don't exist yet leave a gap. */
const ORDER = `
  installTools installLayers installHome installPreferences installIO installFiles installGeometryFeatures installPaintPanels
  installArrangeFeatures installTaskbar installReshapeTools installViewAndWindow installColorManagement installType
  installSelectCommands installLayerCommands installCornerWidgets installShapeWidgets
  installCustomToolbars installDrawModes installToolSettingsSection installShortcutSets
  installForeignFormats installRepeat installInterlace installPerspective installBrushes
  installImageTrace installVectorEffects installThreeD installPixelEffects installEnvelopes installPatterns
  installSlices installPaintRegions installSymbols installLibraries installScripts installVariables
  installSvgInteractivity installAssetExport installMesh installGraphs installFlare
  installDimensions installGenerative installPhotoTools installCollaboration
`
  .trim()
  .split(/\s+/);

test('features are installed in their order', () => {
  // A name that the list lacks is dropped here, so such an installer may stand anywhere.
  const names = INSTALLERS.map(install => install.name).filter(name => ORDER.includes(name));
  // With A, B and C listed and C, A installed, this expects A, C and fails. An installer that is
  // there twice fails too, as the list has its name once.
  expect(names).toEqual(ORDER.filter(name => names.includes(name)));
});
