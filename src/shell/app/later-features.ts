import { artworkModule } from '../../base/artwork-modules';
import { registerPanelCommands } from '../commands/app-commands';
import type { App } from './app';
import { refreshMenuBar } from './chrome';
import { indexToolShortcuts } from './keyboard';

/**
 * Installs features once the window has been drawn, and has it look as if they had been there from the start. Documents
 * from files, menus and unknown keys wait for them (`whenComplete`).
 */
export function installAfterFirstFrame(app: App, install: (app: App) => unknown): void {
  const later = artworkModule(async () => {
    const docked = app.panelClasses.length;
    await install(app);
    if (app.ended.aborted) return true;
    app.dock.add(app.panelClasses.slice(docked));
    registerPanelCommands(app);
    indexToolShortcuts(app);
    app.toolbar.rebuild();
    refreshMenuBar(app);
    app.refreshChrome();
    return true;
  });
  app.later = later;
  // Pages in the background draw no frames.
  const begin = () => void later().then(() => app.emit('complete'), tellFailure);
  const tellFailure = (error: Error) => app.notify(error.message, { error: true });
  if (document.hidden) setTimeout(begin);
  else requestAnimationFrame(() => setTimeout(begin));
}
