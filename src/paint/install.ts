/*
 * Connects the paint features to an app: the panels, the gradient tool, the color commands, the
 * swatch definition kind, the swatch library menu and the color picker. installPaintPanels does
 * this once, and most of what it sets up runs later through callbacks that the app calls. Panel
 * and tool classes sit behind dynamic imports, so importing this module doesn't bring in their
 * code. The imports without a name are there for what their modules do when they load.
 */
import { plug } from '../base/plug';
import { definitionKinds } from '../core/document/definitions';
import { declarePreferences } from '../core/document/preferences';
import { lazyTool } from '../editing/gestures/lazy-tool';
import { SWATCH_KIND } from '../engines/paint/swatch-definitions';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import type { PanelClass } from '../shell/panels/panel';
import { COLOR_MODE_COMMANDS, syncColorPanelMode } from './color/follow-color-mode';
import { registerPaintIcons } from './focus/paint-icons';
import { installRecentColors } from './focus/recent-colors';
import { installFreeformGradients } from './freeform/install-freeform-gradients';
import { swatchLibraryMenu } from './libraries/library-menu';
import type { SwatchLibrary } from './libraries/library-swatch';
import { openColorPicker } from './picker/open-color-picker';
import { installColorCommands } from './recolor/install-color-commands';
import { installStrokeGradient } from './strokes/install-stroke-gradient';
import { installStrokeShapes } from './strokes/install-stroke-shapes';
import { followSwatches } from './swatches/follow-swatches';
import type { SwatchesPanel } from './swatches/swatches-panel';
import './color/each-color';
import './gradient/each-gradient';
import './strokes/each-stroke';
import { installOpacityMasks } from './transparency/install-opacity-masks';
import { installTransparencyCommands } from './transparency/transparency-commands';

/**
 * Types the key for prefs.get, while declarePreferences below supplies its default at run time.
 * Both are needed for a new preference.
 */
declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** New artwork doesn't inherit effects or extra fills and strokes. */
    newArtBasic: boolean;
  }
}
// Runs when the module is imported, so the default exists before keepNewArtBasic reads it.
declarePreferences({ newArtBasic: true });

/**
 * Id, title, icon and shortcut are given here so that they are known without the panel's module.
 * Importing a panel class as a value at the top of this file would undo the deferred loading,
 * which is why SwatchesPanel is imported as a type only.
 */
const PANELS: readonly PanelClass[] = [
  lazyPanel(
    { id: 'color', title: 'Color', icon: 'palette', shortcut: 'F6' },
    async () => (await import('./color/color-panel')).ColorPanel,
  ),
  lazyPanel(
    { id: 'swatches', title: 'Swatches', icon: 'swatches' },
    async () => (await import('./swatches/swatches-panel')).SwatchesPanel,
  ),
  lazyPanel(
    { id: 'colorGuide', title: 'Color Guide', icon: 'panel-color-guide', shortcut: 'Shift+F3' },
    async () => (await import('./guide/color-guide-panel')).ColorGuidePanel,
  ),
  lazyPanel(
    { id: 'stroke', title: 'Stroke', icon: 'stroke-panel', shortcut: 'Mod+F10' },
    async () => (await import('./strokes/stroke-panel')).StrokePanel,
  ),
  lazyPanel(
    { id: 'gradient', title: 'Gradient', icon: 'paint-gradient', shortcut: 'Mod+F9' },
    async () => (await import('./gradient/gradient-panel')).GradientPanel,
  ),
  lazyPanel(
    { id: 'transparency', title: 'Transparency', icon: 'contrast', shortcut: 'Shift+Mod+F10' },
    async () => (await import('./transparency/transparency-panel')).TransparencyPanel,
  ),
];

/** Installs the panels, tools and commands for paints, and the renderers of special paints. */
export function installPaintPanels(app: App): void {
  registerPaintIcons();
  installStrokeShapes(app);
  for (const panel of PANELS) app.registerPanel(panel);
  app.registerTool(
    lazyTool(
      {
        id: 'gradient',
        label: 'Gradient Tool',
        shortcut: 'G',
        icon: 'tool-gradient',
        hint: 'Drag across an object to set its gradient | Drag stops on the bar, click the bar to add one, Alt-drag copies a stop, double-click edits it | Shift constrains to 45 degrees',
        cursor: 'var(--cursor-gradient)',
      },
      async () => (await import('./gradient/gradient-tool')).GradientTool,
    ),
  );
  installColorCommands(app);
  app.commands.register(COLOR_MODE_COMMANDS);
  installRecentColors(app);
  installFreeformGradients(app);
  installStrokeGradient();
  installOpacityMasks(app);
  installTransparencyCommands(app);
  // The registry of definition kinds is imported and not a part of the app, so the result of
  // plugging into it is handed to the app to own.
  app.own(plug(definitionKinds, SWATCH_KIND));
  // Passed as a function, so each call builds the menu anew and includes libraries that a feature
  // has added through extraSwatchLibraries since installation.
  app.menuSources.set('swatchLibraries', () => swatchLibraryMenu(app, showSwatchLibrary(app)));
  keepNewArtBasic(app);
  followSwatches(app);
  app.on('active-editor', () => syncColorPanelMode(app));
  app.openColorPicker = which => openColorPicker(app, which);
}

/** Returns a function that opens a swatch library next to the Swatches panel. */
function showSwatchLibrary(app: App): (library: SwatchLibrary) => Promise<void> {
  // Opens the panel first, then waits for its class, because openLibraryFromMenu exists only on
  // the loaded panel. If the dock has no such panel, the library is not opened and nothing is
  // thrown.
  return async library => {
    app.openPanel('swatches');
    const panel = (await app.dock.panels.get('swatches')?.loaded()) as SwatchesPanel | undefined;
    await panel?.openLibraryFromMenu(library);
  };
}

/** Copies the `newArtBasic` preference to every open editor. */
function keepNewArtBasic(app: App): void {
  // Assigns the same value to every editor, not just the active one, so running it repeatedly does
  // no harm.
  const tellEditors = (): void => {
    for (const editor of app.editors) editor.basicNewArt = app.prefs.get('newArtBasic');
  };
  // An editor opened after the last preference change gets the value through this event.
  app.on('active-editor', tellEditors);
  app.prefs.on('change', ({ key }) => key === 'newArtBasic' && tellEditors());
}
