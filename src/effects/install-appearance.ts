/*
 * Connects the appearance and graphic style features to the app: two panels, the effect commands,
 * three hooks and a menu source. Panel code is imported on demand, while the hooks are plugged in
 * at once.
 */
import { plug } from '../base/plug';
import { definitionKinds } from '../core/document/definitions';
import { paintStyleHooks } from '../editing/operations/paint-style-hooks';
import { keptPaints } from '../engines/paint/node-paints';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { APPEARANCE_ITEM } from './appearance/paint-routing';
import { installEffectCommands } from './effect-commands';
import { GRAPHIC_STYLE_PAINTS } from './styles/graphic-style-paints';
import { GRAPHIC_STYLE_KIND } from './styles/graphic-styles';
import type { GraphicStylesPanel } from './styles/graphic-styles-panel';
import { type GraphicStyleLibrary, graphicStyleLibraryMenu } from './styles/style-library-menu';

/** Installs the Appearance and Graphic Styles panels and the effect commands. */
export function installAppearance(app: App): void {
  app.registerPanel(
    lazyPanel(
      { id: 'appearance', title: 'Appearance', icon: 'sparkles', shortcut: 'Shift+F6' },
      async () => (await import('./appearance/appearance-panel')).AppearancePanel,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'graphicStyles', title: 'Graphic Styles', icon: 'graphic-styles', shortcut: 'Shift+F5' },
      async () => (await import('./styles/graphic-styles-panel')).GraphicStylesPanel,
    ),
  );
  // Effect types must be registered before this call. It goes through them once, so a type added
  // later gets no command here.
  installEffectCommands(app);
  // Hands the plugged hooks to the app as their owner.
  app.own(
    plug(keptPaints, GRAPHIC_STYLE_PAINTS),
    plug(definitionKinds, GRAPHIC_STYLE_KIND),
    plug(paintStyleHooks, APPEARANCE_ITEM),
  );
  // The menu is built when this function is called, not during installation.
  app.menuSources.set('graphicStyleLibraries', () => graphicStyleLibraryMenu(app, showStyleLibrary(app)));
}

/** Returns a function that opens a library of graphic styles next to their panel. */
function showStyleLibrary(app: App): (library: GraphicStyleLibrary) => Promise<void> {
  return async library => {
    app.openPanel('graphicStyles');
    // The panel's code may still be loading, so its methods can be used only after this wait.
    // Without such a panel, nothing is opened.
    const panel = (await app.dock.panels.get('graphicStyles')?.loaded()) as GraphicStylesPanel | undefined;
    panel?.openLibrary(library);
  };
}
