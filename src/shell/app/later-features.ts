import { artworkModule } from '../../base/artwork-modules';
import { untilIdle } from '../../base/time-slices';
import { registerPanelCommands } from '../commands/app-commands';
import type { App } from './app';
import { refreshMenuBar } from './chrome';
import { indexToolShortcuts } from './keyboard';

/**
 * Installs features right after the first canvas has been drawn, or when the page is idle, and adds their
 * panels, menus and shortcuts to the window. Opening files or menus and pressing unknown keys installs them
 * immediately.
 */
export function installAfterFirstCanvas(app: App, install: (app: App) => unknown): void {
  const later = artworkModule(async () => {
    const docked = app.panelClasses.length;
    await install(app);
    app.isComplete = true;
    if (app.ended.aborted) return;
    app.dock.add(app.panelClasses.slice(docked));
    registerPanelCommands(app);
    indexToolShortcuts(app);
    app.toolbar.rebuild();
    refreshMenuBar(app);
    app.emit('complete');
    app.refreshChrome();
  });
  app.isComplete = false;
  app.later = later;
  const begin = () => void app.commands.attempt(later);
  app.on('started', () => untilIdle(1000).then(begin));
  app.on('active-editor', editor => {
    // Background pages draw no frames and can wait.
    if (editor && !app.isComplete) requestAnimationFrame(() => setTimeout(begin));
  });
}
