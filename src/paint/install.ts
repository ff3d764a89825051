import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { ColorPanel, followColorMode } from './color/color-panel';
import { registerPaintIcons } from './focus/paint-icons';
import { installRecentColors } from './focus/recent-colors';
import { installFreeformGradients } from './freeform/install-freeform-gradients';
import { GradientTool } from './gradient/gradient-tool';
import { openColorPicker } from './picker/open-color-picker';
import { installStrokeGradient } from './strokes/install-stroke-gradient';
import { installStrokeShapes } from './strokes/install-stroke-shapes';
import { StrokePanel } from './strokes/stroke-panel';
import { followSwatches } from './swatches/follow-swatches';
import { SwatchesPanel } from './swatches/swatches-panel';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** New artwork starts without effects and further fills and strokes; absent means so. */
    newArtBasic?: boolean;
  }
}

/** Installs the panels, the tool and the dialog that colour artwork, and what draws their paints. */
export function installPaintPanels(app: App): void {
  registerPaintIcons();
  installStrokeShapes(app);
  for (const panel of [ColorPanel, SwatchesPanel, StrokePanel]) app.registerPanel(panel);
  app.registerPanel(
    lazyPanel(
      { id: 'gradient', title: 'Gradient', icon: 'paint-gradient', shortcut: 'Mod+F9' },
      async () => (await import('./gradient/gradient-panel')).GradientPanel,
    ),
  );
  app.registerTool(GradientTool);
  installRecentColors(app);
  installFreeformGradients(app);
  installStrokeGradient();
  keepNewArtBasic(app);
  followSwatches(app);
  app.on('active-editor', () => followColorMode(app));
  app.openColorPicker = which => openColorPicker(app, which);
}

/** Tells every open editor whether new artwork takes effects and a stack of paints from the current style. */
function keepNewArtBasic(app: App): void {
  const tellEditors = (): void => {
    for (const editor of app.editors) editor.basicNewArt = app.prefs.get('newArtBasic') !== false;
  };
  app.on('active-editor', tellEditors);
  app.prefs.on('change', ({ key }) => key === 'newArtBasic' && tellEditors());
}
